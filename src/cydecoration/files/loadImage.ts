/** The decoded picture at an address of this page. Rejects when it is broken, or once the signal aborts. */
export function loadImage(url: string, signal: AbortSignal): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    const abort = () => {
      image.onload = null;
      image.onerror = null;
      image.src = '';
      reject(new Error('image decode aborted'));
    };
    const settle = (end: () => void) => () => {
      signal.removeEventListener('abort', abort);
      end();
    };
    image.onload = settle(() => resolve(image));
    image.onerror = settle(() => reject(new Error('invalid image data')));
    if (signal.aborted) {
      abort();
      return;
    }
    signal.addEventListener('abort', abort, { once: true });
    image.src = url;
  });
}
