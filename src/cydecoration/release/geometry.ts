import type { BubbleDecoration, SpriteSpec } from './types';

export interface Size {
  width: number;
  height: number;
}

export const hasSize = (one: Size | undefined, { width, height }: Size): boolean =>
  one?.width === width && one.height === height;

/** Size of the picture that holds all frames. */
export function atlasSize(sprite: SpriteSpec): Size {
  return {
    width: sprite.frame_width * sprite.columns,
    height: sprite.frame_height * Math.ceil(sprite.frame_count / sprite.columns),
  };
}

/** Place of a fixed decoration in a bubble of this size. */
export function decorationRect(
  { anchor, width, height, x, y }: BubbleDecoration,
  boxWidth: number,
  boxHeight: number,
  mirrored = false,
): { x: number; y: number; width: number; height: number } {
  const left = anchor.endsWith('right') ? boxWidth - width - x : x;
  return {
    x: mirrored ? boxWidth - width - left : left,
    y: anchor.startsWith('bottom') ? boxHeight - height - y : y,
    width,
    height,
  };
}
