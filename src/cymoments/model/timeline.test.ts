/*
 * Checks how a first page that is read again joins a longer list, with single letters as moment
 * numbers.
 */
import { expect, it } from 'vitest';
import type { MomentRecord } from './records';
import { renewTimeline, type Timeline } from './timeline';

const timeline = (numbers: string, pageIndex: number, hasMore: boolean): Timeline => ({
  items: [...numbers].map((momentNo) => ({ momentNo }) as MomentRecord),
  pageIndex,
  hasMore,
});

// For 'xab' the last letter b is found in 'abcdef', so cdef is kept behind the page; for 'xyz' the
// z isn't found, and the page replaces the list.
it.each<[string, string, boolean, string, number]>([
  ['a new moment comes in, and older pages stay', 'xab', true, 'xabcdef', 2],
  ['a deleted one goes', 'acd', true, 'acdef', 2],
  ['a short first page is all there is', 'ab', false, 'ab', 1],
  ['with more news than a page, the list starts again', 'xyz', true, 'xyz', 1],
])('%s', (_, first, isFull, numbers, pageIndex) => {
  const renewed = renewTimeline(timeline('abcdef', 2, false), timeline(first, 1, isFull));
  expect(renewed.items.map(({ momentNo }) => momentNo).join('')).toBe(numbers);
  expect(renewed.pageIndex).toBe(pageIndex);
});
