/*
 * Checks exact arithmetic on decimal texts: reading them into sign, digits and scale, calculating
 * with the digits, and writing them out again. Small cases are built from ordinary numbers, while
 * long ones repeat digits far beyond what a floating-point number keeps exactly.
 */
import { expect, test } from 'vitest';
import {
  addDigitStrings,
  compareDecimals,
  compareDigitStrings,
  decimalRatio,
  divideDigitsHalfUp,
  formatDecimalText,
  formatScaledDecimal,
  multiplyDigitsByInt,
  parseDecimalString,
  subtractDecimals,
  subtractDigitStrings,
  trimDecimalZeros,
} from './decimals';

/**
 * Zero gets no sign here, as SignedDigits demands. Meant for whole numbers small enough that
 * String writes them without an exponent.
 */
const signed = (value: number) => ({ negative: value < 0, digits: String(Math.abs(value)) });

// ' 007.500 ' loses its outer zeros and leaves 75 at scale 1. The last entry of the inner list is
// a full-width digit, which \d doesn't match.
test.each<[string, boolean, string, number]>([
  [' 007.500 ', false, '75', 1],
  ['-0.00', false, '0', 0],
  ['+12', false, '12', 0],
  ['1200', false, '1200', 0],
  ['-0.050', true, '5', 2],
  ...['', 'abc', '1.', '.5', '1e5', '1,000', '--1', '-000', '１'].map(
    (text): [string, boolean, string, number] => [text, false, '0', 0],
  ),
])('%j is read as decimal', (text, negative, digits, scale) => {
  expect(parseDecimalString(text)).toEqual({ negative, digits, scale });
});

test('digit strings of any length keep every digit', () => {
  const long = '9'.repeat(40);
  expect(addDigitStrings(long, '1')).toBe(`1${'0'.repeat(40)}`);
  expect(subtractDigitStrings(`1${'0'.repeat(40)}`, '1')).toBe(long);
  expect(multiplyDigitsByInt('25', 40)).toBe('1000');
  expect(compareDigitStrings('9', '10')).toBe(-1);
  // Adding half the divisor before the division rounds halves up: 7 by 2 is (14 + 2) / 4 = 4, and
  // 1 by 3 is (2 + 3) / 6, cut to 0.
  const halves = [
    ['7', 2],
    ['5', 3],
    ['4', 3],
    ['1', 2],
    ['1', 3],
  ] as const;
  expect(halves.map(([digits, by]) => divideDigitsHalfUp(digits, by))).toEqual(['4', '2', '1', '1', '0']);
});

test.each([
  [-150, -125, -1, -25],
  [-3, 5, -1, -8],
  [3, 5, -1, -2],
  [-3, -5, 1, 2],
  [4, 4, 0, 0],
])('%i against %i', (x, y, order, difference) => {
  expect(compareDecimals(signed(x), signed(y))).toBe(order);
  expect(subtractDecimals(signed(x), signed(y))).toEqual(signed(difference));
});

test.each([
  ['5', false, 2, '0.05'],
  ['12345', true, 2, '-123.45'],
  ['0', true, 3, '0.000'],
  ['120', false, 0, '120'],
])('%s, negative %s, at scale %i is written %s', (digits, negative, scale, text) => {
  // '5' at scale 2 is first padded to '005', so that a digit stands before the point.
  expect(formatScaledDecimal({ negative, digits }, scale)).toBe(text);
});

test('a ratio is a position from 0 to 1', () => {
  expect(decimalRatio('1', '3')).toBeCloseTo(0.3333, 4);
  expect(decimalRatio('5', '5')).toBe(1);
  expect(decimalRatio('0', '5')).toBe(0);
  expect(decimalRatio('9', '5')).toBe(1);
  // Only 15 digits of each are divided; the 5 and 10 left over give the factor 10 to the power of
  // -5.
  expect(decimalRatio('12345678901234567890', '5'.repeat(25))).toBeCloseTo((1.2345 / 5.5555) * 1e-5, 9);
});

test.each([
  ['12.500', '12.5'],
  ['3.000', '3'],
  ['100.0', '100'],
  ['-0.10', '-0.1'],
  ['100', '100'],
  ['+1.0', '+1.0'],
])('%s is trimmed to %s', (text, trimmed) => {
  // '100' keeps its zeros for want of a point, and '+1.0' stays because the pattern takes no plus.
  expect(trimDecimalZeros(text)).toBe(trimmed);
});

test.each([
  ['007.10', '7.1'],
  ['-0.00', '0'],
  ['+5', '5'],
  ['1000', '1,000'],
  ['-1234567.5', '-1,234,567.5'],
  ['-123456', '-123,456'],
  ['0.12345', '0.12345'],
  [' 1e5 ', '1e5'],
])('%j is shown as %s', (text, shown) => {
  // '1e5' is no plain decimal, so it is only trimmed of spaces.
  expect(formatDecimalText(text)).toBe(shown);
});

test('an amount can be shown without its sign', () => {
  expect(formatDecimalText('-3.50', { absolute: true })).toBe('3.5');
});
