/** The drawing as a file to upload. */
export function canvasToPNG(canvas: HTMLCanvasElement, name: string): Promise<File> {
  return new Promise((resolve, reject) => {
    canvas.toBlob((blob) => {
      if (blob) resolve(new File([blob], name, { type: 'image/png' }));
      else reject(new Error('图片处理失败'));
    }, 'image/png');
  });
}
