/** Rejects unless the browser can show the file as a picture, be it only a part of it. */
export async function expectPicture(file: Blob): Promise<void> {
  const image = new Image();
  const address = URL.createObjectURL(file);
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve;
      image.onerror = () => reject(new Error('The browser can’t show this picture'));
      image.src = address;
    });
  } finally {
    URL.revokeObjectURL(address);
  }
}
