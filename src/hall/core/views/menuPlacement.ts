/*
 * Works out where a menu stands beside its anchor and how wide it is. The wished width comes
 * first, is held within the window, and only then goes to `beside`, since the place depends on the
 * size. With `fitContent` the place is returned as `beside` gave it; otherwise the width is added.
 */
import { type Box, beside, MARGIN, type Place, type Size } from '../../../base/Components/Layer/beside';

export interface MenuPlacementOptions {
  align: 'start' | 'end';
  preferredPlacement: 'top' | 'bottom';
  gap: number;
  crossOffset: number;
  width: number;
  widthOffset: number;
  matchAnchorWidth: boolean;
  /** Its content decides the width. */
  fitContent: boolean;
}

/** Beside the anchor, and as wide as the options want it. */
export function placeMenu(
  anchor: Box,
  menu: Size,
  view: Size,
  options: Partial<MenuPlacementOptions>,
): Place {
  const { preferredPlacement = 'bottom', crossOffset, fitContent, ...more } = options;
  // The cap is applied last, so it wins over any wish: a menu is never wider than the window less
  // a margin on both sides.
  const width = Math.min(Math.max(0, wishedWidth(anchor, menu, options)), view.width - 2 * MARGIN);
  const stand = beside({ side: preferredPlacement, shift: crossOffset, ...more });
  const place = stand(anchor, { width, height: menu.height }, view);
  return fitContent ? place : { ...place, width };
}

function wishedWidth(anchor: Box, menu: Size, options: Partial<MenuPlacementOptions>): number {
  const { width, fitContent, matchAnchorWidth, widthOffset = 0 } = options;
  const anchorWidth = anchor.right - anchor.left;
  // `||` rather than `??`: a menu that measures 0 falls back to `width`, then to the anchor.
  if (fitContent) return menu.width || width || anchorWidth;
  // A given width, even 0, beats the anchor's. `widthOffset` counts only with `matchAnchorWidth`:
  // an anchor from 50 to 130 and an offset of 20 give 100.
  if (width !== undefined) return width;
  return matchAnchorWidth ? anchorWidth + widthOffset : menu.width || anchorWidth;
}
