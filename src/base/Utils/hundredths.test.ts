/*
 * Checks the reading of decimal texts into whole hundredths, the writing back, and the subtraction
 * that builds on the reading.
 */
import { expect, test } from 'vitest';
import { formatHundredths, parseHundredths, remainingHundredths } from './hundredths';

// '12.3' has its fraction padded to '30', which makes 1200 + 30. Zero is null because its sum
// falls through `|| null`.
test.each<[unknown, number | null]>([
  [' 3 ', 300],
  ['3.5', 350],
  ['12.3', 1230],
  ['0.01', 1],
  ['99999999.99', 9999999999],
  [7, 700],
  ...['0', '0.0', '007', '1.234', '-1', '', '1.', '.5', '123456789', null].map((text): [unknown, null] => [
    text,
    null,
  ]),
])('%j is %j hundredths', (text, hundredths) => {
  expect(parseHundredths(text)).toBe(hundredths);
});

// Parts of a hundredth are cut off, not rounded: 12.9 becomes 12, then '0.12'.
test.each([
  [0, '0'],
  [7, '0.07'],
  [70, '0.7'],
  [700, '7'],
  [125, '1.25'],
  [12.9, '0.12'],
  [-5, '0'],
  [9999999999, '99999999.99'],
])('%j hundredths are written %s', (hundredths, text) => {
  expect(formatHundredths(hundredths)).toBe(text);
});

test('what is left of a task', () => {
  expect(remainingHundredths('5', '1.25')).toBe(375);
  expect(remainingHundredths('5', '7.5')).toBe(0);
  expect(remainingHundredths('5', undefined)).toBe(500);
});
