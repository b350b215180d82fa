export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export type Region = Point & Size;

const within = (value: number, end: number) => Math.min(Math.max(value, 0), end);

/**
 * The region after the pointer took hold of its sides ("n", "se" ...) and stands at a point. Sides may pass each
 * other. A fresh region is one without size, held at "se".
 */
export function resize(region: Region, sides: string, pointer: Point, bounds: Size): Region {
  const x = within(pointer.x, bounds.width);
  const y = within(pointer.y, bounds.height);
  const left = sides.includes('w') ? x : region.x;
  const right = sides.includes('e') ? x : region.x + region.width;
  const top = sides.includes('n') ? y : region.y;
  const bottom = sides.includes('s') ? y : region.y + region.height;
  return {
    x: Math.min(left, right),
    y: Math.min(top, bottom),
    width: Math.abs(right - left),
    height: Math.abs(bottom - top),
  };
}

/** The region moved as a whole, as far as the bounds let it. */
export function move(region: Region, by: Point, bounds: Size): Region {
  return {
    ...region,
    x: within(region.x + by.x, bounds.width - region.width),
    y: within(region.y + by.y, bounds.height - region.height),
  };
}

/** The same region in the pixels of the still, which can have more of them than the screen has points. */
export function inPicture(region: Region, bounds: Size, picture: Size): Region {
  const across = picture.width / bounds.width;
  const down = picture.height / bounds.height;
  const x = Math.round(region.x * across);
  const y = Math.round(region.y * down);
  return {
    x,
    y,
    width: Math.round((region.x + region.width) * across) - x,
    height: Math.round((region.y + region.height) * down) - y,
  };
}

/** Where the bar stands: below the region, above it where there is no room, else inside at its foot. */
export function barPlace(region: Region, bar: Size, bounds: Size, gap = 8): Point {
  const below = region.y + region.height + gap;
  const above = region.y - gap - bar.height;
  const inside = region.y + region.height - gap - bar.height;
  const y = below + bar.height <= bounds.height ? below : above >= 0 ? above : inside;
  return { x: within(region.x + region.width - bar.width, bounds.width - bar.width), y };
}
