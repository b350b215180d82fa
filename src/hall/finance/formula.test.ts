/*
 * Fixes what the formula reader accepts, which message it gives for a refusal, and what a parsed
 * tree evaluates to. Syntax cases run both as main item and as add-on, because the flag may only
 * affect bounds on constants.
 */
import { describe, expect, test } from 'vitest';
import { evaluateFormula, parseFormula, validateFormula } from './formula';
import { amountText, fractionOf } from './fractions';

const grammar = '公式必须是完整的四则表达式，例如 X*8 或 B/2';
const zero = '公式不能以恒等于 0 的常量表达式为除数';
const digits = '公式中的数字最多 36 位，且小数最多 12 位';
/**
 * X inside n brackets is read at level n + 1, so 23 pairs reach the limit of 24 and one more
 * exceeds it.
 */
const nested = (levels: number) => `${'('.repeat(levels)}X${')'.repeat(levels)}`;

describe('what a formula may look like', () => {
  test.each([
    ...['X*8', 'B/2', '(X+h)*2', '-X', 'X*-2', '  X + 1  ', 'X/(h-h)', nested(23)].map((text) => [text, '']),
    ...['X**2', '2X', '2 (X)', 'X h', 'X\t+1', '', 'X+', '(X', 'X)', '1.', '.5', '1.2.3', nested(24)].map(
      (text) => [text, text === '' ? '公式长度必须为 1 到 128 个字符' : grammar],
    ),
    ['X/0', zero],
    ['X/(2-2)', zero],
    // Faults are told in reading order, so the missing bracket isn't reached.
    ['(X/0', zero],
    ['X*0.1234567890123', digits],
    [`X*${'1'.repeat(37)}`, digits],
    [`X${' '.repeat(128)}`, '公式长度必须为 1 到 128 个字符'],
  ])('%s', (text, message) => {
    expect(validateFormula(text, true)).toBe(message);
    expect(validateFormula(text, false)).toBe(message);
  });

  // Bounds apply after rounding to hundredths: .994 still fits, .995 rounds up past the maximum.
  // Three 36-digit factors need about 359 bits, above the limit of 256.
  test.each([
    ['0-1', '主项纯常量公式的最终金额不能为负数'],
    ['1/3*3', ''],
    ['9999999999999999.99', ''],
    ['9999999999999999.994', ''],
    ['9999999999999999.995', '主项纯常量公式的最终金额不能超过 9999999999999999.99 元'],
    [`${'9'.repeat(36)}*${'9'.repeat(36)}*${'9'.repeat(36)}`, '主项纯常量公式超出计算精度限制，请简化公式'],
  ])('a constant amount, %s', (text, message) => {
    expect(validateFormula(text, true)).toBe(message);
    expect(validateFormula(text, false)).toBe('');
  });
});

test.each([
  ['X*8', '96.00'],
  ['X-1-1', '10.00'],
  ['X/h/2', '1.50'],
  ['-(X+h)*0.1', '-1.60'],
  ['X/(h-4)', undefined],
  ['B/2', undefined],
  ['1/3', '0.33'],
  ['0-0.005', '-0.01'],
  [`X*${'9'.repeat(36)}*${'9'.repeat(36)}*${'9'.repeat(36)}`, undefined],
])('%s for X = 12 and h = 4 is %s', (text, amount) => {
  // Read as an add-on, since a main item would refuse the negative constant 0-0.005 before it
  // could be evaluated.
  const parsed = parseFormula(text, false);
  if ('error' in parsed) throw new Error(parsed.error);
  const value = evaluateFormula(parsed.formula, { X: fractionOf('12'), h: fractionOf('4') });
  expect(value && amountText(value)).toBe(amount);
});
