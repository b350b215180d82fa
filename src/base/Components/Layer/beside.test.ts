/*
 * Checks the numbers that beside returns for a fixed layer and window, without any DOM. Each row
 * of the table gives an anchor, the wanted options and the expected corner and side.
 */
import { expect, test } from 'vitest';
import { type Beside, beside } from './beside';

const view = { width: 1000, height: 600 };
const layer = { width: 200, height: 100 };
const at = (left: number, top: number) => ({ left, top, right: left + 80, bottom: top + 30 });

// With the default gap of 6, an anchor at top 200 ends at 230, so the layer below starts at 236.
// At top 500 it would end at 636, past 592, and flips to 500 - 6 - 100 = 394.
test.each<
  [name: string, anchor: ReturnType<typeof at>, wanted: Beside, left: number, top: number, side: string]
>([
  ['below, left edges in line', at(300, 200), { side: 'bottom' }, 300, 236, 'bottom'],
  [
    'below, right edges in line, moved',
    at(300, 200),
    { side: 'bottom', align: 'end', shift: 4 },
    184,
    236,
    'bottom',
  ],
  ['above, middles in line', at(300, 200), { side: 'top', align: 'center' }, 240, 94, 'top'],
  ['above where below has no room', at(300, 500), { side: 'bottom' }, 300, 394, 'top'],
  ['below where above has no room', at(300, 50), { side: 'top', gap: 2 }, 300, 82, 'bottom'],
  ['to the right, feet in line', at(10, 550), { side: 'right', align: 'end', gap: 12 }, 102, 480, 'right'],
  ['to the left where the right has no room', at(900, 200), { side: 'right' }, 694, 200, 'left'],
  ['kept inside the window', at(950, 200), { side: 'bottom' }, 792, 236, 'bottom'],
  ['kept inside the other edge', at(0, 200), { side: 'top', align: 'end' }, 8, 94, 'top'],
])('%s', (_, anchor, wanted, left, top, side) => {
  expect(beside(wanted)(anchor, layer, view)).toEqual({ left, top, side });
});

test('a layer that fits nowhere stays on the wanted side and starts inside the window', () => {
  // Above it would start at -706, below it would end at 1136: neither fits, so the side stays and
  // -706 is raised to the margin.
  const tall = { width: 200, height: 900 };
  expect(beside({ side: 'top' })(at(300, 200), tall, view)).toEqual({ left: 300, top: 8, side: 'top' });
});
