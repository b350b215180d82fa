/*
 * Checks the layout with plain numbers: the drawn place, the compact fallback, and the cases
 * without any layout.
 */
import { expect, test } from 'vitest';
import { guideLayout } from './guideLayout';

/**
 * The middle is 1134 + 17 = 1151 and 24 + 17 = 41, exactly as drawn, so the callout lands on the
 * drawn corner.
 */
const button = { left: 1134, top: 24, width: 34, height: 34 };
const window = { width: 1440, height: 900 };

test('a callout stands under its button as it was drawn, where there is room', () => {
  const layout = { centerX: 1151, centerY: 41, left: 980, top: 48, width: 416, height: 286, compact: false };
  expect(guideLayout(button, 1151, window)).toEqual(layout);
});

// Near the right edge the middle is 967; 967 - 208 = 759 is pulled back to 1000 - 416 - 8 = 576.
test.each([
  ['near the right edge', { ...button, left: 950 }, { width: 1000, height: 900 }, { left: 576, top: 86 }],
  ['in a low window', button, { width: 1440, height: 320 }, { left: 943, top: 86 }],
  [
    'in a window narrower than itself',
    { ...button, left: 100 },
    { width: 300, height: 900 },
    { left: 8, width: 284 },
  ],
])('%s it is compact', (_where, box, size, place) => {
  expect(guideLayout(box, 1151, size)).toMatchObject({ compact: true, height: 180, ...place });
});

// 1420 + 34 = 1454 exceeds the width of 1440.
test.each([
  ['beyond the edge', { ...button, left: 1420 }],
  ['above the window', { ...button, top: -1 }],
  ['without a size', { ...button, width: 0 }],
])('a button %s has none', (_where, box) => {
  expect(guideLayout(box, 1151, window)).toBeUndefined();
});
