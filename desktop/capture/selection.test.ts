/*
 * Pins the arithmetic of selecting part of a screen: plain regions and points go in, and results
 * are compared whole, within bounds of 1000 by 600.
 */
import { expect, test } from 'vitest';
import { barPlace, inPicture, move, type Point, type Region, resize } from './selection.ts';

const bounds = { width: 1000, height: 600 };
const region = (x: number, y: number, width: number, height: number): Region => ({ x, y, width, height });

test.each<[string, Region, string, Point, Region]>([
  ['a fresh region', region(100, 100, 0, 0), 'se', { x: 300, y: 250 }, region(100, 100, 200, 150)],
  ['drawn backwards', region(100, 100, 0, 0), 'se', { x: 40, y: 30 }, region(40, 30, 60, 70)],
  ['past the screen', region(900, 500, 0, 0), 'se', { x: 1200, y: 700 }, region(900, 500, 100, 100)],
  ['one side', region(100, 100, 200, 150), 'n', { x: 5, y: 50 }, region(100, 50, 200, 200)],
  [
    'a corner past its opposite',
    region(100, 100, 200, 150),
    'nw',
    { x: 400, y: 300 },
    region(300, 250, 100, 50),
  ],
])('resize: %s', (_name, before, sides, pointer, after) => {
  expect(resize(before, sides, pointer, bounds)).toEqual(after);
});

test('a moved region keeps its size at the edges', () => {
  expect(move(region(100, 100, 200, 150), { x: -500, y: 900 }, bounds)).toEqual(region(0, 450, 200, 150));
});

test('pixels of the still: neighbouring regions share their border', () => {
  const still = { width: 1500, height: 900 };
  // The still has 1.5 pixels to a point. Both edges are rounded and the width is their difference:
  // 1.5 and 3 become 2 and 3, then 3 and 4.5 become 3 and 5. Rounding the first width itself would
  // give 2 and overlap the neighbour.
  expect(inPicture(region(1, 0, 1, 600), bounds, still)).toEqual(region(2, 0, 1, 900));
  expect(inPicture(region(2, 0, 1, 600), bounds, still)).toEqual(region(3, 0, 2, 900));
});

// In the second case 590 + 8 + 40 exceeds 600, so the bar goes to 300 - 8 - 40 = 252.
test.each([
  ['below', region(300, 100, 400, 200), { x: 500, y: 308 }],
  ['above', region(300, 300, 400, 290), { x: 500, y: 252 }],
  ['inside', region(0, 0, 1000, 600), { x: 800, y: 552 }],
  ['not past the left edge', region(0, 100, 50, 50), { x: 0, y: 158 }],
])('the bar stands %s', (_name, around, place) => {
  expect(barPlace(around, { width: 200, height: 40 }, bounds)).toEqual(place);
});
