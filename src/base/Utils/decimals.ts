/**
 * Exact arithmetic on decimal texts of any length, for amounts that must never pass through a floating-point
 * number. A digit string has no leading zeros, or is "0". Two signed values are only ever combined at one scale.
 */

export interface SignedDigits {
  /** Never true of zero. */
  negative: boolean;
  digits: string;
}

/** Its value is `digits` with a point before the last `scale` ones. */
export interface ParsedDecimal extends SignedDigits {
  scale: number;
}

/** Anything but a plain decimal counts as zero. */
export function parseDecimalString(text: string): ParsedDecimal {
  const [, sign = '', whole = '0', decimals = ''] = /^\s*([+-]?)(\d+)(?:\.(\d+))?\s*$/.exec(text) ?? [];
  const fraction = decimals.replace(/0+$/, '');
  const digits = stripLeadingZeros(whole + fraction);
  return { negative: sign === '-' && digits !== '0', digits, scale: fraction.length };
}

export function stripLeadingZeros(digits: string): string {
  return digits.replace(/^0+(?=\d)/, '') || '0';
}

export function compareDigitStrings(a: string, b: string): -1 | 0 | 1 {
  if (a === b) return 0;
  return a.length < b.length || (a.length === b.length && a < b) ? -1 : 1;
}

export function addDigitStrings(a: string, b: string): string {
  return String(BigInt(a) + BigInt(b));
}

/** `a` is at least `b`. */
export function subtractDigitStrings(a: string, b: string): string {
  return String(BigInt(a) - BigInt(b));
}

export function multiplyDigitsByInt(digits: string, factor: number): string {
  return String(BigInt(digits) * BigInt(factor));
}

export function divideDigitsHalfUp(digits: string, divisor: number): string {
  const by = BigInt(divisor);
  return String((2n * BigInt(digits) + by) / (2n * by));
}

export function compareDecimals(x: SignedDigits, y: SignedDigits): -1 | 0 | 1 {
  if (x.negative !== y.negative) return x.negative ? -1 : 1;
  return x.negative ? compareDigitStrings(y.digits, x.digits) : compareDigitStrings(x.digits, y.digits);
}

export function subtractDecimals(x: SignedDigits, y: SignedDigits): SignedDigits {
  const difference = signed(x) - signed(y);
  return { negative: difference < 0n, digits: String(difference < 0n ? -difference : difference) };
}

export function formatScaledDecimal({ negative, digits }: SignedDigits, scale: number): string {
  const padded = digits.padStart(scale + 1, '0');
  const point = padded.length - scale;
  const sign = negative && digits !== '0' ? '-' : '';
  return sign + padded.slice(0, point) + (scale > 0 ? `.${padded.slice(point)}` : '');
}

/** a ÷ b as a position from 0 to 1. The first 15 digits of each are all that a position can show. */
export function decimalRatio(a: string, b: string): number {
  if (a === '0' || b === '0') return 0;
  const rest = (digits: string) => Math.max(0, digits.length - 15);
  const ratio = (Number(a.slice(0, 15)) / Number(b.slice(0, 15))) * 10 ** Math.min(0, rest(a) - rest(b));
  return Math.min(1, ratio);
}

export function trimDecimalZeros(text: string): string {
  return /^-?\d+\.\d+$/.test(text) ? text.replace(/\.?0+$/, '') : text;
}

/** With thousands separators, and without a "+", trailing zeros or a sign on zero. Other texts stay. */
export function formatDecimalText(text: string, { absolute = false } = {}): string {
  const trimmed = text.trim();
  if (!/^[+-]?\d+(\.\d+)?$/.test(trimmed)) return trimmed;
  const { negative, digits, scale } = parseDecimalString(trimmed);
  const [whole, fraction] = formatScaledDecimal({ negative: negative && !absolute, digits }, scale).split(
    '.',
  );
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ',');
  return fraction ? `${grouped}.${fraction}` : grouped;
}

function signed({ negative, digits }: SignedDigits): bigint {
  return negative ? -BigInt(digits) : BigInt(digits);
}
