/**
 * The `ref` of a picture that may be large: browsers go on loading one that has left the page, and on a slow line what is
 * asked for next would wait for it.
 */
export function stopWhenGone(image: HTMLImageElement): () => void {
  return () =>
    queueMicrotask(() => {
      // React also lets go of what it merely hides.
      if (!image.isConnected && !image.complete) image.removeAttribute('src');
    });
}
