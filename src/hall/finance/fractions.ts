/** An exact number. `d` is above 0 and the two share no divisor, so equal values look the same. */
export interface Fraction {
  readonly n: bigint;
  readonly d: bigint;
}

export const ZERO: Fraction = { n: 0n, d: 1n };

const abs = (value: bigint) => (value < 0n ? -value : value);

function greatestCommonDivisor(a: bigint, b: bigint): bigint {
  while (b !== 0n) [a, b] = [b, a % b];
  return a;
}

export function fraction(n: bigint, d = 1n): Fraction {
  if (n === 0n) return ZERO;
  const divisor = greatestCommonDivisor(abs(n), abs(d)) * (d < 0n ? -1n : 1n);
  return { n: n / divisor, d: d / divisor };
}

/** Of a text that was checked to be a decimal: an optional sign, digits, and optionally a point with digits. */
export function fractionOf(decimal: string): Fraction {
  const [whole, decimals = ''] = decimal.trim().replace(/^[+-]/, '').split('.');
  const size = BigInt(whole + decimals);
  return fraction(decimal.trim().startsWith('-') ? -size : size, 10n ** BigInt(decimals.length));
}

export const add = (a: Fraction, b: Fraction) => fraction(a.n * b.d + b.n * a.d, a.d * b.d);
export const subtract = (a: Fraction, b: Fraction) => fraction(a.n * b.d - b.n * a.d, a.d * b.d);
export const multiply = (a: Fraction, b: Fraction) => fraction(a.n * b.n, a.d * b.d);
/** `b` isn't 0. */
export const divide = (a: Fraction, b: Fraction) => fraction(a.n * b.d, a.d * b.n);
export const negate = (a: Fraction): Fraction => ({ n: -a.n, d: a.d });

/** Below 0, 0 or above 0, as a sorting function wants it. */
export function compare(a: Fraction, b: Fraction): number {
  const difference = a.n * b.d - b.n * a.d;
  return difference < 0n ? -1 : difference > 0n ? 1 : 0;
}

/** The whole part, towards minus infinity. */
export function floor(value: Fraction): bigint {
  const quotient = value.n / value.d;
  return value.n < 0n && quotient * value.d !== value.n ? quotient - 1n : quotient;
}

/** In units of the last of so many decimals, halves away from zero. */
export function roundTo(value: Fraction, decimals: number): bigint {
  const rounded = (abs(value.n) * 2n * 10n ** BigInt(decimals) + value.d) / (value.d * 2n);
  return value.n < 0n ? -rounded : rounded;
}

export const hundredthsOf = (value: Fraction) => roundTo(value, 2);

/** With exactly so many decimals, and no sign for zero. */
export function decimalText(value: Fraction, decimals: number): string {
  const rounded = roundTo(value, decimals);
  const digits = abs(rounded)
    .toString()
    .padStart(decimals + 1, '0');
  const point = digits.length - decimals;
  return `${rounded < 0n ? '-' : ''}${digits.slice(0, point)}${decimals > 0 ? `.${digits.slice(point)}` : ''}`;
}

/** An amount of money as it travels. */
export const amountText = (value: Fraction) => decimalText(value, 2);
