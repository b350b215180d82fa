const MARGIN = 8;
const GAP = 7;
const WIDTH = 287;

export interface PopoverPosition {
  left: number;
  top: number;
  width: number;
  maxHeight: number;
  above: boolean;
}

/** Under the anchor, in line with its right edge; above it where there is more room; never close to the window's edge. */
export function userLabelsPopoverPosition(
  anchor: Pick<DOMRect, 'top' | 'right' | 'bottom'>,
  viewportWidth: number,
  viewportHeight: number,
  maximumHeight = 294,
): PopoverPosition {
  const width = Math.min(WIDTH, Math.max(0, viewportWidth - 2 * MARGIN));
  const maxHeight = Math.min(maximumHeight, Math.max(0, viewportHeight - 2 * MARGIN));
  const roomBelow = viewportHeight - anchor.bottom - GAP;
  const above = roomBelow < maxHeight && anchor.top > roomBelow;
  const top = above ? anchor.top - maxHeight - GAP : anchor.bottom + GAP;
  return {
    left: Math.max(MARGIN, Math.min(anchor.right - width, viewportWidth - width - MARGIN)),
    top: Math.max(MARGIN, Math.min(top, viewportHeight - maxHeight - MARGIN)),
    width,
    maxHeight,
    above,
  };
}
