export type Side = 'top' | 'bottom' | 'left' | 'right';

export interface Size {
  width: number;
  height: number;
}

/** Of an element on screen. */
export type Box = Pick<DOMRect, Side>;

/** Where a layer goes, in pixels of the window. */
export interface Place {
  left: number;
  top?: number;
  /** Instead of `top`, for a layer whose foot stays when its content grows. */
  bottom?: number;
  width?: number;
  maxHeight?: number;
  /** Where it ended up, for its styling (`data-placement`). */
  side?: Side;
  /** Where it grows from. */
  transformOrigin?: string;
}

/** Finds the place; all it may go by is given. */
export type Placing = (anchor: Box, layer: Size, view: Size) => Place;

export interface Beside {
  side: Side;
  /** Which edges are in line with the anchor's: the upper or left ones, or the others; or the middles. */
  align?: 'start' | 'center' | 'end';
  gap?: number;
  /** Moves it along the anchor. */
  shift?: number;
}

/** No layer comes closer than this to the window's edge. */
export const MARGIN = 8;

const opposite = { top: 'bottom', bottom: 'top', left: 'right', right: 'left' } as const;

/** Beside the anchor: on the wanted side, unless it only fits on the other one, and always inside the window. */
export function beside({ side, align = 'start', gap = 6, shift = 0 }: Beside): Placing {
  return (anchor, layer, view) => {
    const starts = {
      top: anchor.top - gap - layer.height,
      bottom: anchor.bottom + gap,
      left: anchor.left - gap - layer.width,
      right: anchor.right + gap,
    };
    const isUpright = side === 'top' || side === 'bottom';
    const [length, room] = isUpright ? [layer.height, view.height] : [layer.width, view.width];
    const fits = (one: Side) => starts[one] >= MARGIN && starts[one] + length <= room - MARGIN;
    const chosen = !fits(side) && fits(opposite[side]) ? opposite[side] : side;
    const [start, end] = isUpright
      ? [anchor.left, anchor.right - layer.width]
      : [anchor.top, anchor.bottom - layer.height];
    const along = { start, center: (start + end) / 2, end };
    const [left, top] = isUpright
      ? [along[align] + shift, starts[chosen]]
      : [starts[chosen], along[align] + shift];
    return {
      left: inside(left, layer.width, view.width),
      top: inside(top, layer.height, view.height),
      side: chosen,
    };
  };
}

function inside(start: number, length: number, room: number): number {
  return Math.max(MARGIN, Math.min(start, room - length - MARGIN));
}
