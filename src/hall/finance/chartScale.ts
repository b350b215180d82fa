/*
 * Turns decimal texts into positions between 0 and 1, axis ticks and SVG paths. Values are brought
 * to one common scale as digit strings, compared and subtracted there, and become ordinary numbers
 * only when divided by the range. The sparse variant drops the gaps, scales the rest and puts the
 * gaps back. Its positions can then be split into runs, with a curve drawn through the points of a
 * run.
 */
import {
  addDigitStrings,
  compareDecimals,
  compareDigitStrings,
  decimalRatio,
  divideDigitsHalfUp,
  formatScaledDecimal,
  multiplyDigitsByInt,
  parseDecimalString,
  type SignedDigits,
  subtractDecimals,
} from '../../base/Utils/decimals';

/** Amounts stay exact up to the position that they get on an axis, which always holds zero. */

export interface AxisTick {
  /** From 0, the lower end of the axis, to 1. */
  position: number;
  label: string;
}

export interface DecimalScale {
  /**
   * In the order of the values given, which the sparse variant relies on.
   */
  positions: number[];
  zeroPosition: number;
  min: string;
  max: string;
  /**
   * False when there are no values or when they are all zero; the axis then has a single tick.
   */
  hasRange: boolean;
  axisTicks: AxisTick[];
}

/** Absent where a bucket has no value: the line breaks there. */
export type SeriesValue = string | undefined;

export interface SparseScale extends Omit<DecimalScale, 'positions'> {
  positions: (number | undefined)[];
  available: boolean;
}

/**
 * Six intervals make seven ticks, both ends included.
 */
const MAX_INTERVALS = 6;
const zero: SignedDigits = { negative: false, digits: '0' };
/**
 * Appending zeros raises the scale without changing the value: 3 with no decimals becomes 30 with
 * one. Zero stays a single digit, because the range is tested against '0'.
 */
const shift = ({ negative, digits }: SignedDigits, zeros: number): SignedDigits => ({
  negative,
  digits: digits === '0' ? digits : digits + '0'.repeat(zeros),
});

export function buildDecimalScale(values: string[]): DecimalScale {
  const parsed = values.map(parseDecimalString);
  // The leading 0 keeps this finite for an empty list, where a bare maximum would be minus
  // infinity.
  const scale = Math.max(0, ...parsed.map((value) => value.scale));
  const scaled = parsed.map((value) => shift(value, scale - value.scale));
  // Starting both ends at zero is what keeps zero on the axis: -40 and -10 give an axis from -40
  // to 0.
  let min = zero;
  let max = zero;
  for (const value of scaled) {
    if (compareDecimals(value, min) < 0) min = value;
    if (compareDecimals(value, max) > 0) max = value;
  }
  const range = subtractDecimals(max, min);
  // For 12.5, -3 and 0 the scale is 1, the range is 155 and zero lies at 30/155, about 0.1935.
  const positionOf = (value: SignedDigits) => decimalRatio(subtractDecimals(value, min).digits, range.digits);
  return {
    positions: scaled.map(positionOf),
    zeroPosition: positionOf(zero),
    min: formatScaledDecimal(min, scale),
    max: formatScaledDecimal(max, scale),
    hasRange: range.digits !== '0',
    axisTicks: buildAxisTicks(min, max, range, scale, range.digits !== '0'),
  };
}

/** Whether exact labels stay short enough to stand beside the axis. */
export const fitsExactAxis = ({ digits }: SignedDigits, scale: number) =>
  Math.max(1, digits.length - scale) <= 12 && scale <= 4;

/** No finer than hundredths. */
export function axisIntervalCount(rangeDigits: string, scale: number): number {
  // Counts the hundredths in the range, cutting off finer digits: 500 at scale 4 is 0.0500, so 5.
  // A range below one hundredth gives 0, which is raised to one interval, leaving no inner ticks.
  const hundredths =
    scale <= 2 ? rangeDigits + '0'.repeat(2 - scale) : rangeDigits.slice(0, 2 - scale) || '0';
  return compareDigitStrings(hundredths, String(MAX_INTERVALS)) > 0
    ? MAX_INTERVALS
    : Math.max(1, Number(hundredths));
}

export function buildAxisTicks(
  min: SignedDigits,
  max: SignedDigits,
  range: SignedDigits,
  scale: number,
  hasRange: boolean,
): AxisTick[] {
  const lowest = { position: 0, label: formatScaledDecimal(min, scale) };
  if (!hasRange) return [lowest];
  const highest = { position: 1, label: formatScaledDecimal(max, scale) };
  if (!fitsExactAxis(min, scale) || !fitsExactAxis(max, scale)) {
    const quarters = [0.25, 0.5, 0.75].map((position) => ({ position, label: `${position * 100}%` }));
    return [lowest, ...quarters, highest];
  }
  const count = axisIntervalCount(range.digits, scale);
  const labelScale = Math.max(scale, 2);
  // Inner labels need at least two decimals, so the lower end and the range move to that scale
  // together.
  const [low, span] = [min, range].map((value) => shift(value, labelScale - scale));
  const inner = Array.from({ length: count - 1 }, (_, index) => {
    // The position is taken from the rounded step, so a tick stands exactly where its label says.
    // From -3 to 12.5 the span is 1550 and the first of six steps is 258: label -0.42, position
    // 258/1550.
    const step = divideDigitsHalfUp(multiplyDigitsByInt(span.digits, index + 1), count);
    // Digit strings carry no sign, so a negative lower end is added by subtracting its size: 258 -
    // 300 = -42.
    const value = low.negative
      ? subtractDecimals({ negative: false, digits: step }, { negative: false, digits: low.digits })
      : { negative: false, digits: addDigitStrings(low.digits, step) };
    return { position: decimalRatio(step, span.digits), label: formatScaledDecimal(value, labelScale) };
  });
  return [lowest, ...inner, highest];
}

export function strictDecimalText(value: unknown): SeriesValue {
  const text = typeof value === 'string' ? value.trim() : '';
  return /^[+-]?\d+(\.\d+)?$/.test(text) ? text : undefined;
}

export const finiteNumberText = (value: unknown): SeriesValue =>
  typeof value === 'number' && Number.isFinite(value) ? String(value) : undefined;

export function scaleSparseSeries(values: SeriesValue[]): SparseScale {
  const scale = buildDecimalScale(values.filter((value) => value !== undefined));
  // Walks the compact positions while the full list is mapped. `available` reads it afterwards, so
  // it has to stay below `positions`.
  let next = 0;
  return {
    ...scale,
    positions: values.map((value) => (value === undefined ? undefined : scale.positions[next++])),
    available: next > 0,
  };
}

export function splitPresentRuns<Point>(points: (Point | undefined)[]): Point[][] {
  const runs: Point[][] = [];
  let run: Point[] = [];
  // The extra undefined closes a run that reaches the last point. Neighbouring gaps add nothing,
  // since empty runs are skipped.
  for (const point of [...points, undefined]) {
    if (point !== undefined) run.push(point);
    else if (run.length > 0) {
      runs.push(run);
      run = [];
    }
  }
  return runs;
}

/** Leaves and enters each point horizontally. */
export function smoothCurvePath(points: { x: number; y: number }[]): string {
  return points
    .map(({ x, y }, index) => {
      if (index === 0) return `M${x} ${y}`;
      const before = points[index - 1];
      // Control points lie a third of the way across at the height of their own end, which makes
      // the tangents flat. From (0, 10) to (30, 40) they are (10, 10) and (20, 40).
      const third = (x - before.x) / 3;
      return `C${before.x + third} ${before.y} ${x - third} ${y} ${x} ${y}`;
    })
    .join(' ');
}

export const chartRangeLabel = (range: string) => (range === 'comparison' ? '对比' : '当前');
export const chartMetricLabel = (metric: string) => (metric === 'amount' ? '金额' : '有效排档人数');
export const chartMetricUnit = (metric: string) => (metric === 'amount' ? '元' : '人');
