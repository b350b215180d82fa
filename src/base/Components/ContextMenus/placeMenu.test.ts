/*
 * Runs placeMenu with one menu and one window, for a pointer with room on both sides, on one and
 * on neither.
 */
import { expect, test } from 'vitest';
import { placeMenu } from './placeMenu';

const menu = { width: 120, height: 200 };
const screen = { width: 1000, height: 700 };

// At x 880, 1000 - 880 = 120 isn't more than the width 120, so left is 880 - 120 = 760.
test.each([
  ['in the middle', { x: 300, y: 200 }, { left: 305, top: 200, transformOrigin: '-3px top' }],
  ['near the right edge', { x: 880, y: 200 }, { left: 760, top: 200, transformOrigin: '-3px top' }],
  ['near the bottom', { x: 300, y: 500 }, { left: 305, top: 300, transformOrigin: '-3px bottom' }],
  ['in the corner', { x: 990, y: 690 }, { left: 870, top: 490, transformOrigin: '-3px bottom' }],
])('%s the menu stays inside the window', (_, pointer, place) => {
  expect(placeMenu(pointer, menu, screen)).toEqual(place);
});
