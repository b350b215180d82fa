/*
 * Works out the coordinates of a trend chart with two metrics, amount and people, over a current
 * and a comparison range, and puts the same data into words. layOutTrend reads a value text from
 * each bucket, scales each metric over both ranges joined, and maps the resulting positions into
 * the frame. Positions run from 0 at the bottom to 1 at the top. A bucket without a position stays
 * a gap and isn't drawn as zero. trendDescription reads the buckets itself and needs no layout.
 */
import type { FinanceBucket } from '../core/records/finance';
import {
  type AxisTick,
  finiteNumberText,
  type SeriesValue,
  scaleSparseSeries,
  strictDecimalText,
} from './chartScale';

export type TrendRange = 'current' | 'comparison';
export type TrendMetric = 'amount' | 'people';

export interface TrendPoint {
  key: string;
  range: TrendRange;
  metric: TrendMetric;
  index: number;
  date: string;
  value: string;
  x: number;
  y: number;
  /** Without a neighbour there is no line that would show it. */
  isolated: boolean;
}

export interface TrendSeries {
  range: TrendRange;
  metric: TrendMetric;
  /** One entry a bucket. */
  points: (TrendPoint | undefined)[];
  /**
   * The height of the value zero on this metric's own scale; amount and people are scaled
   * separately.
   */
  zeroY: number;
}

/**
 * `left`, `right`, `top` and `bottom` are coordinates of the plot's edges, not margins.
 */
export interface ChartFrame {
  width: number;
  height: number;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/**
 * 600 by 300 gives a plot from x 76 to 524 and from y 28 to 268.
 */
export const frameOf = (width: number, height: number): ChartFrame => ({
  width,
  height,
  left: 76,
  right: width - 76,
  top: 28,
  bottom: height - 32,
});

/**
 * "2.0" passes and "2.5" doesn't: a label is turned down for a digit other than zero after the
 * point. Used for people, who can't be counted in fractions.
 */
const isWholeTick = ({ label }: AxisTick) => !/\.\d*[1-9]/.test(label);

/** Where everything stands: one scale for both ranges of a metric, and each range over the whole width. */
export function layOutTrend(buckets: FinanceBucket[], comparison: FinanceBucket[], frame: ChartFrame) {
  const ranges: [TrendRange, FinanceBucket[]][] = [
    ['current', buckets],
    ['comparison', comparison],
  ];
  const valuesOf: Record<TrendMetric, (bucket: FinanceBucket) => SeriesValue> = {
    amount: (bucket) => strictDecimalText(bucket.totals?.calculated),
    people: (bucket) => finiteNumberText(bucket.roster?.count),
  };
  // Current buckets first, then comparison: the offsets into `positions` below rely on this order.
  const all = [...buckets, ...comparison];
  const scales = {
    amount: scaleSparseSeries(all.map(valuesOf.amount)),
    people: scaleSparseSeries(all.map(valuesOf.people)),
  };
  // Between 76 and 524, three buckets stand at 76, 300 and 524, and a single one in the middle at
  // 300. Each range is spread by its own count, so ranges of different length both fill the width.
  const xOf = (index: number, count: number) =>
    count === 1
      ? (frame.left + frame.right) / 2
      : frame.left + (index / Math.max(1, count - 1)) * (frame.right - frame.left);
  // Turned round, as y grows downwards: between 28 and 268, position 0 gives 268, 0.5 gives 148
  // and 1 gives 28.
  const yOf = (position: number) => frame.bottom - position * (frame.bottom - frame.top);

  const series = ranges.flatMap(([range, list]) =>
    (['amount', 'people'] as const).map((metric): TrendSeries => {
      const scale = scales[metric];
      // With 7 current buckets, the first comparison bucket has position 7 of the joined list.
      const offset = range === 'current' ? 0 : buckets.length;
      // Without the length check, the last current point would take the first comparison point for
      // its neighbour.
      const isThere = (index: number) => scale.positions[offset + index] !== undefined && index < list.length;
      const points = list.map((bucket, index): TrendPoint | undefined => {
        const position = scale.positions[offset + index];
        // Keeps the entry, so that an index in `points` still matches the bucket's.
        if (position === undefined) return undefined;
        return {
          key: `${range}-${metric}-${index}`,
          range,
          metric,
          index,
          date: bucket.start_date,
          value: valuesOf[metric](bucket)!,
          x: xOf(index, list.length),
          y: yOf(position),
          isolated: !(index > 0 && isThere(index - 1)) && !isThere(index + 1),
        };
      });
      return { range, metric, points, zeroY: yOf(scale.zeroPosition) };
    }),
  );

  // The axis shows the current dates; those of the comparison appear only when there are no
  // current buckets.
  const labelled = buckets.length > 0 ? buckets : comparison;
  // 30 buckets give a step of 4: indexes 0, 4 and so on to 28 are labelled, and 29 as the last
  // one.
  const step = Math.max(1, Math.ceil(labelled.length / 8));
  const dates = labelled.flatMap((bucket, index) =>
    index % step === 0 || index === labelled.length - 1
      ? [{ x: xOf(index, labelled.length), text: bucket.start_date.slice(-5).replace('-', '.'), index }]
      : [],
  );
  const ticks = (metric: TrendMetric) =>
    scales[metric].available
      ? scales[metric].axisTicks.map((tick) => ({ ...tick, y: yOf(tick.position) }))
      : [];
  const amountTicks = ticks('amount');
  // With fewer than two amount ticks the grid falls back to even fifths, so the chart isn't left
  // without lines.
  const lines =
    amountTicks.length >= 2 ? amountTicks.map((tick) => tick.position) : [0, 0.2, 0.4, 0.6, 0.8, 1];
  return {
    series,
    dates,
    lastIndex: labelled.length - 1,
    amountTicks,
    peopleTicks: ticks('people').filter(isWholeTick),
    grid: lines.map((position) => ({ y: yOf(position), isBoundary: position === 0 || position === 1 })),
  };
}

/** The whole chart in words. */
export function trendDescription(buckets: FinanceBucket[], comparison: FinanceBucket[]): string {
  const describe = (name: string, list: FinanceBucket[]) =>
    list.map((bucket) => {
      const amount = strictDecimalText(bucket.totals?.calculated);
      const people = finiteNumberText(bucket.roster?.count);
      // The values are texts, so "0" counts as present: a calculated zero is read out as an
      // amount, not as missing.
      return `${name} ${bucket.start_date}：${amount ? `${amount}元` : '金额未计算'}，${people ? `${people}人` : '人数不可用'}`;
    });
  return [...describe('当前', buckets), ...describe('对比', comparison)].join('；') || '当前范围暂无趋势数据';
}
