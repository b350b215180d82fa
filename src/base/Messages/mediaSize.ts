export interface Size {
  width: number;
  height: number;
}

/** The size that a picture or video is drawn at: shrunk by its longer side, never enlarged. */
export function fitSize(width: number, height: number, maxWidth: number, maxHeight: number): Size {
  // Sizes are what the sender wrote: nothing negative or infinite may reach the layout.
  if (!(width > 0 && height > 0 && width < Infinity && height < Infinity)) return { width: 0, height: 0 };
  if (width >= height && width > maxWidth) return { width: maxWidth, height: (height * maxWidth) / width };
  if (width < height && height > maxHeight) return { width: (width * maxHeight) / height, height: maxHeight };
  return { width, height };
}

/** As `fitSize`; a picture that came without its size gets a box that it can be seen in. */
export function boxSize(width: number, height: number, max: number): Size {
  const size = fitSize(width, height, max, max);
  return size.width > 0 ? size : { width: UNKNOWN_SIDE, height: UNKNOWN_SIDE };
}

const UNKNOWN_SIDE = 150;
