/*
 * Turns a bubble layout into inline styles for the bubble and for the wrapper whose padding leaves
 * room for art beyond its edges. Both paddings swap left and right when the layout is mirrored.
 */
import type { CSSProperties } from 'react';
import type { Box, BubbleLayout } from '../release/types';

/**
 * CSS order is top, right, bottom, left. A box of 4, 10, 6, 20 gives "4px 10px 6px 20px", and
 * mirrored "4px 20px 6px 10px".
 */
const spacing = ({ top, right, bottom, left }: Box, mirrored: boolean) =>
  `${top}px ${mirrored ? left : right}px ${bottom}px ${mirrored ? right : left}px`;

export const isMirrored = ({ direction }: BubbleLayout, outgoing: boolean) =>
  outgoing && direction === 'mirror';

/** What a layout makes of the bubble, and of the box that gives its art room. Colours follow the theme. */
export function bubbleLayoutStyle(
  layout: BubbleLayout,
  outgoing: boolean,
): { bubble: CSSProperties; wrapper: CSSProperties } {
  const mirrored = isMirrored(layout, outgoing);
  // The cast is needed because CSSProperties doesn't know custom properties.
  const colours = {
    '--zr-bubble-text-light': layout.text_light,
    '--zr-bubble-text-dark': layout.text_dark,
    '--zr-bubble-background-light': layout.background_light,
    '--zr-bubble-background-dark': layout.background_dark,
  } as CSSProperties;
  return {
    bubble: {
      boxSizing: 'border-box',
      minWidth: layout.min_width,
      minHeight: layout.min_height,
      padding: spacing(layout.padding, mirrored),
      overflow: 'visible',
      background: 'var(--zr-bubble-background)',
      color: 'var(--zr-bubble-text)',
      ...colours,
    },
    wrapper: { boxSizing: 'border-box', maxWidth: '100%', padding: spacing(layout.outset, mirrored) },
  };
}
