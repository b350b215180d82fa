const MARGIN = 20;

/** The drawn code on white with a margin all round, without which cameras don't find it. */
export function qrcodeImage(code: HTMLCanvasElement): HTMLCanvasElement {
  const image = document.createElement('canvas');
  image.width = code.width + 2 * MARGIN;
  image.height = code.height + 2 * MARGIN;
  const context = image.getContext('2d');
  if (!context) throw new Error('The code could not be drawn');
  context.fillStyle = '#fff';
  context.fillRect(0, 0, image.width, image.height);
  context.drawImage(code, MARGIN, MARGIN);
  return image;
}
