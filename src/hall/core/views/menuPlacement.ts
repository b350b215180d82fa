export interface Size {
  width: number;
  height: number;
}

/** The edges of an element in the window. */
export type Box = Pick<DOMRect, 'top' | 'bottom' | 'left' | 'right'>;

export interface MenuPlacementOptions {
  align: 'start' | 'end';
  preferredPlacement: 'top' | 'bottom';
  gap: number;
  crossOffset: number;
  width?: number;
  widthOffset: number;
  matchAnchorWidth: boolean;
  fitContent: boolean;
}

export interface MenuPlacement {
  top: number;
  left: number;
  width: number;
  placement: 'top' | 'bottom';
}

/** Free space kept to the window's edges. */
const EDGE = 8;

/** Beside the anchor, on the other side when only that has room, and always inside the window. */
export function placeMenu(
  anchor: Box,
  menu: Size,
  viewport: Size,
  options: MenuPlacementOptions,
): MenuPlacement {
  const width = Math.min(Math.max(0, wishedWidth(anchor, menu, options)), viewport.width - 2 * EDGE);
  const above = anchor.top - options.gap - menu.height;
  const below = anchor.bottom + options.gap;
  const fits = { top: above >= EDGE, bottom: below + menu.height <= viewport.height - EDGE };
  const other = options.preferredPlacement === 'top' ? 'bottom' : 'top';
  const placement = !fits[options.preferredPlacement] && fits[other] ? other : options.preferredPlacement;
  const left = options.align === 'end' ? anchor.right - width : anchor.left;
  return {
    top: clamped(placement === 'top' ? above : below, viewport.height - menu.height - EDGE),
    left: clamped(left + options.crossOffset, viewport.width - width - EDGE),
    width,
    placement,
  };
}

function wishedWidth(anchor: Box, menu: Size, options: MenuPlacementOptions): number {
  const { width, fitContent, matchAnchorWidth, widthOffset } = options;
  const anchorWidth = anchor.right - anchor.left;
  if (fitContent) return menu.width || width || anchorWidth;
  if (width !== undefined) return width;
  return matchAnchorWidth ? anchorWidth + widthOffset : menu.width || anchorWidth;
}

function clamped(value: number, most: number): number {
  return Math.min(Math.max(value, EDGE), Math.max(EDGE, most));
}

/** Whether something that scrolls or cuts off its content has moved the anchor out of sight. */
export function isClippedAway(anchor: HTMLElement): boolean {
  const box = anchor.getBoundingClientRect();
  for (let holder = anchor.parentElement; holder && holder !== document.body; holder = holder.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(holder);
    const band = holder.getBoundingClientRect();
    if (clips(overflowY) && (box.bottom <= band.top || box.top >= band.bottom)) return true;
    if (clips(overflowX) && (box.right <= band.left || box.left >= band.right)) return true;
  }
  return false;
}

function clips(overflow: string): boolean {
  return ['auto', 'clip', 'hidden', 'scroll'].includes(overflow);
}
