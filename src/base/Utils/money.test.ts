/*
 * Pins the rules for sums of money held as texts. Reading and showing share one table, because a
 * text that can't be computed with must still be shown. The later tests go through the same
 * reading into hundredths and back to two decimals.
 */
import { expect, test } from 'vitest';
import {
  displayAmount,
  formatMoneyHundredths,
  isPositiveMoney,
  parseMoneyHundredths,
  subtractMoney,
  validateCustomRechargeAmount,
} from './money';

// The limit of 13 digits counts after leading zeros are dropped, so the row with 16 digits before
// its point still passes.
test.each([
  [' 12.05 ', 1205, '12.05'],
  ['-0.5', -50, '-0.5'],
  ['+3.00', 300, '3'],
  ['010.50', 1050, '10.5'],
  ['0009999999999999.99', 999999999999999, '9999999999999.99'],
  ['12345678901234', undefined, '12345678901234'],
  ['1.234', undefined, '1.234'],
  ['--', undefined, '--'],
  ['', undefined, ''],
])('%j is %j hundredths, shown as %j', (text, hundredths, shown) => {
  expect(parseMoneyHundredths(text)).toBe(hundredths);
  expect(displayAmount(text)).toBe(shown);
});

test('sums are written with two decimals', () => {
  expect([1205, 0, -5].map(formatMoneyHundredths)).toEqual(['12.05', '0.00', '-0.05']);
  // Computed as 30 - 10 hundredths; plain decimals would give 0.19999999999999998.
  expect(subtractMoney('0.3', '0.1')).toBe('0.20');
  expect(subtractMoney('1', 'x')).toBeUndefined();
  expect(['0.01', '0.00', '-1', ''].map(isPositiveMoney)).toEqual([true, false, false, false]);
});

// '+5' reads as a sum elsewhere, but a typed amount must begin with a digit. The 14 digits fail as
// 'format', not 'above_max', since they never become a number to compare.
test.each([
  ['  ', { reason: 'empty' }],
  ['+5', { reason: 'format' }],
  ['5.', { reason: 'format' }],
  ['12345678901234', { reason: 'format' }],
  ['0.99', { reason: 'below_min' }],
  ['5000.01', { reason: 'above_max' }],
  [' 1 ', { amount: '1.00' }],
  ['5000', { amount: '5000.00' }],
])('the typed amount %j', (typed, outcome) => {
  expect(validateCustomRechargeAmount(typed, '1', '5000.00')).toEqual(outcome);
});
