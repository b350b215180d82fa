/*
 * Runs each odd value through six readers at once, so that a row shows where their rules part,
 * then checks that the record readers drop lists, null and texts.
 */
import { expect, test } from 'vitest';
import {
  countOf,
  flagOf,
  numberOrNone,
  onlyText,
  payloadText,
  recordOf,
  recordsOf,
  textOf,
} from './jsonValues';

/**
 * The order here is the order of the columns below, since `Object.values` keeps it.
 */
const rules = { onlyText, textOf, payloadText, numberOrNone, countOf, flagOf };

// Only `payloadText` empties a 0, and only `countOf` lifts -1 to 0 and cuts 2.5 to 2.
test.each<[value: unknown, ...read: unknown[]]>([
  [' 甲 ', '甲', ' 甲 ', ' 甲 ', undefined, 0, false],
  ['1', '1', '1', '1', 1, 1, true],
  [' ', '', ' ', ' ', undefined, 0, false],
  [0, '', '0', '', 0, 0, false],
  [2.5, '', '2.5', '2.5', 2.5, 2, false],
  [-1, '', '-1', '-1', -1, 0, false],
  [Number.NaN, '', '', '', undefined, 0, false],
  [true, '', '', '', undefined, 0, true],
  [null, '', '', '', undefined, 0, false],
  [{ a: 1 }, '', '', '', undefined, 0, false],
  [['1'], '', '', '', undefined, 0, false],
])('%j', (value, ...read) => {
  expect(Object.values(rules).map((rule) => rule(value))).toEqual(read);
});

test('records are neither lists nor nothing', () => {
  expect([[], null, 'a'].map(recordOf)).toEqual([{}, {}, {}]);
  expect(recordsOf([{ a: 1 }, null, [], 'a', { b: 2 }])).toEqual([{ a: 1 }, { b: 2 }]);
  expect(recordsOf({ 0: {} })).toEqual([]);
});
