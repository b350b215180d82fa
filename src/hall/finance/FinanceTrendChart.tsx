/*
 * Draws amounts and head counts as an SVG and lays a button over each point. Both take their
 * coordinates from the same layout, which is computed from the buckets and the measured frame.
 * Pointer and keyboard write the key of a point into state, and the active point found by it
 * decides the guide line, the large dot and the tooltip.
 */
import { type KeyboardEvent, memo, useDeferredValue, useEffect, useRef, useState } from 'react';
import { formatDecimalText } from '../../base/Utils/decimals';
import type { FinanceBucket } from '../core/records/finance';
import {
  chartMetricLabel,
  chartMetricUnit,
  chartRangeLabel,
  smoothCurvePath,
  splitPresentRuns,
} from './chartScale';
import {
  type ChartFrame,
  frameOf,
  layOutTrend,
  type TrendPoint,
  type TrendSeries,
  trendDescription,
} from './trendChart';
import './financeTrendChart.css';

interface FinanceTrendChartProps {
  buckets: FinanceBucket[];
  /**
   * Its presence alone brings the legend entries and the note, even if its buckets are empty.
   */
  comparison?: { buckets: FinanceBucket[] };
  showLegend?: boolean;
}

let financeTrendChartCounter = 0;

/**
 * Money and people over time. Each point can be reached with the pointer and with the keyboard. A year has hundreds of
 * them, so it's drawn anew for other data only.
 */
export const FinanceTrendChart = memo(function FinanceTrendChart({
  buckets,
  comparison,
  showLegend = true,
}: FinanceTrendChartProps) {
  // The number keeps ids apart when several charts stand on one page. Gradients, tooltip and help
  // text are all referred to by id, so a shared one would point into another chart.
  const [id] = useState(() => `zr-finance-trend-${++financeTrendChartCounter}`);
  const plot = useRef<HTMLDivElement>(null);
  const frame = useFrame(plot);
  // Keys are kept instead of points, because each layout makes its points anew. After a resize the
  // same key finds the point at its new place.
  const [hovered, setHovered] = useState('');
  const [focused, setFocused] = useState('');
  // Hundreds of buttons come once the lines are painted.
  const isPainted = useDeferredValue(true, false);
  const compared = comparison?.buckets ?? [];
  const chart = layOutTrend(buckets, compared, frame);
  // A bucket without a value leaves undefined in its series; from here on just real points count.
  const points = chart.series.flatMap((series) => series.points.filter((point) => point !== undefined));
  // The pointer goes before the keyboard. An empty key means none, and a key that is no longer in
  // the data finds nothing, so the tooltip disappears.
  const active = points.find((point) => point.key === (hovered || focused));
  // The Tab key stops once at each line, the arrow keys go along it.
  const stops = chart.series.map(
    ({ points }) => points.find((point) => point?.key === focused) ?? points.find(Boolean),
  );

  const onKeyDown = (event: KeyboardEvent, point: TrendPoint) => {
    if (event.key === 'Escape') {
      // The button keeps the browser's focus, only the tooltip goes. A click on it brings the
      // tooltip back, which is why the buttons set the focused key on click, too.
      setHovered('');
      setFocused('');
      return;
    }
    // Arrow keys stay within one metric of one range. Missing values were filtered out before, so
    // a step goes over gaps.
    const line = points.filter(({ range, metric }) => range === point.range && metric === point.metric);
    const at = line.indexOf(point);
    // At either end the arrow yields the point itself, so the key still counts as handled and
    // doesn't scroll the page. Other keys yield undefined and are left to the browser.
    const next = {
      ArrowRight: line[at + 1] ?? point,
      ArrowLeft: line[at - 1] ?? point,
      Home: line[0],
      End: line.at(-1),
    }[event.key];
    if (!next) return;
    event.preventDefault();
    // A point under a resting pointer would otherwise keep the tooltip, as hovering goes before
    // focus.
    setHovered('');
    // The state isn't set here: moving the real focus fires the target's onFocus, which stores its
    // key.
    plot.current?.querySelector<HTMLElement>(`[data-point="${next.key}"]`)?.focus();
  };

  return (
    <fieldset
      className="zr-finance-trend"
      aria-label="人民币趋势数据"
      aria-describedby={`${id}-help${comparison ? ` ${id}-note` : ''}`}
    >
      <p id={`${id}-help`} className="zr-visually-hidden">
        聚焦数据点查看日期和值，左右方向键切换同一序列数据点，Home 和 End 跳到首尾，Escape 关闭提示。
      </p>
      {showLegend && (
        <p className="zr-finance-trend-legend">
          <span>金额（元）</span>
          <span>排档人数（人）</span>
          {comparison && <span>紫色金额 · 虚线对比</span>}
          {comparison && <span>橙色人数 · 虚线对比</span>}
        </p>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: leaving the chart only takes the tooltip away */}
      <div ref={plot} className="zr-finance-trend-plot" onMouseLeave={() => setHovered('')}>
        <svg
          role="img"
          aria-label="已计算人民币金额与有效排档人数趋势图"
          viewBox={`0 0 ${frame.width} ${frame.height}`}
          preserveAspectRatio="xMinYMin meet"
        >
          <title>{trendDescription(buckets, compared)}</title>
          <defs>
            {(['amount', 'people'] as const).map((metric) => (
              <linearGradient key={metric} id={`${id}-${metric}`} x1="0" y1="0" x2="0" y2="1">
                <stop offset="0" className={`is-${metric}`} stopOpacity="0.2" />
                <stop offset="1" className={`is-${metric}`} stopOpacity="0" />
              </linearGradient>
            ))}
          </defs>
          <Axes chart={chart} frame={frame} />
          {chart.series.map((series) => (
            <Series key={`${series.range}-${series.metric}`} series={series} id={id} active={active} />
          ))}
        </svg>
        {isPainted && (
          <div>
            {points.map((point) => (
              <button
                key={point.key}
                type="button"
                data-point={point.key}
                tabIndex={stops.includes(point) ? 0 : -1}
                className="zr-finance-trend-point"
                style={{
                  left: `${(point.x / frame.width) * 100}%`,
                  top: `${(point.y / frame.height) * 100}%`,
                }}
                aria-label={`${chartRangeLabel(point.range)} ${point.date}，${chartMetricLabel(point.metric)} ${formatDecimalText(point.value)} ${chartMetricUnit(point.metric)}`}
                aria-describedby={point === active ? `${id}-tooltip` : undefined}
                onMouseEnter={() => setHovered(point.key)}
                onMouseLeave={() => setHovered('')}
                onFocus={() => setFocused(point.key)}
                onClick={() => setFocused(point.key)}
                onBlur={() => setFocused('')}
                onKeyDown={(event) => onKeyDown(event, point)}
              />
            ))}
          </div>
        )}
        {active && <Tooltip id={`${id}-tooltip`} point={active} points={points} frame={frame} />}
        {points.length === 0 && <p className="zr-finance-trend-empty">当前范围暂无可用趋势数据</p>}
      </div>
      {comparison && (
        <p id={`${id}-note`} className="zr-finance-trend-note">
          横轴按各自范围内相对位置；点提示显示实际日期
        </p>
      )}
    </fieldset>
  );
});

function useFrame(plot: React.RefObject<HTMLDivElement | null>): ChartFrame {
  // Used for the first drawing, before the element can be measured.
  const [size, setSize] = useState({ width: 1248, height: 302 });
  useEffect(() => {
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = plot.current!;
      // An element that isn't displayed measures 0, and the layout divides by the frame's size;
      // the last usable size is kept.
      if (width <= 0 || height <= 0) return;
      // Returning the same object tells React that nothing changed, so an equal measurement
      // doesn't lay out the chart again.
      setSize((last) => (last.width === width && last.height === height ? last : { width, height }));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(plot.current!);
    return () => observer.disconnect();
  }, [plot]);
  return frameOf(size.width, size.height);
}

function Axes({ chart, frame }: { chart: ReturnType<typeof layOutTrend>; frame: ChartFrame }) {
  const { left, right, top, bottom, height } = frame;
  // The first label begins at its line and the last one ends there, so that neither sticks out at
  // the sides. A single date would be both and is centred below instead.
  const anchorOf = (index: number) => (index === 0 ? 'start' : index === chart.lastIndex ? 'end' : 'middle');
  return (
    <g className="zr-finance-trend-axes">
      {chart.grid.map(({ y, isBoundary }) => (
        <line key={y} className={isBoundary ? 'is-boundary' : undefined} x1={left} x2={right} y1={y} y2={y} />
      ))}
      {chart.dates.map(({ x, text, index }) => (
        <g key={index}>
          <line x1={x} x2={x} y1={top} y2={bottom} />
          <text x={x} y={height - 8} textAnchor={chart.lastIndex === 0 ? 'middle' : anchorOf(index)}>
            {text}
          </text>
        </g>
      ))}
      <text x={left - 10} y={16} textAnchor="end">
        元
      </text>
      <text x={right + 10} y={16}>
        人
      </text>
      {chart.amountTicks.map(({ y, label }) => (
        <text key={label} x={left - 10} y={y + 4} textAnchor="end">
          {formatDecimalText(label)}
        </text>
      ))}
      {chart.peopleTicks.map(({ y, label }) => (
        <text key={label} x={right + 10} y={y + 4}>
          {formatDecimalText(label)}
        </text>
      ))}
    </g>
  );
}

function Series({ series, id, active }: { series: TrendSeries; id: string; active?: TrendPoint }) {
  const { range, metric, points, zeroY } = series;
  // A missing value ends a run, so neither line nor area bridges the gap. Areas are filled for the
  // current range only, and only from two points on.
  const runs = splitPresentRuns(points);
  // An isolated point has no line to either side and would hardly be noticed as a small dot.
  const isLarge = (point: TrendPoint) => point === active || point.isolated;
  const shown = runs.flat();
  // All small dots go into one path of zero-length strokes instead of an element each. Points at
  // 10,20 and 30,40 give "M10 20h0M30 40h0". Large points are left out, as they get circles.
  const dots = shown.flatMap((point) => (isLarge(point) ? [] : `M${point.x} ${point.y}h0`)).join('');
  return (
    <g className={`zr-finance-trend-series is-${metric} is-${range}`}>
      {range === 'current' &&
        runs
          .filter((run) => run.length > 1)
          .map((run) => (
            <path
              key={run[0].key}
              fill={`url(#${id}-${metric})`}
              d={`${smoothCurvePath(run)} L${run.at(-1)!.x} ${zeroY} L${run[0].x} ${zeroY} Z`}
            />
          ))}
      <path className="is-line" d={runs.map(smoothCurvePath).join(' ')} />
      {active && points.includes(active) && (
        <line className="is-guide" x1={active.x} x2={active.x} y1={active.y} y2={zeroY} />
      )}
      <g className="is-dots">
        <path d={dots} />
        <path d={dots} />
        {shown.filter(isLarge).map((point) => (
          <circle key={point.key} cx={point.x} cy={point.y} r={point === active ? 6 : 5} />
        ))}
      </g>
    </g>
  );
}

interface TooltipProps {
  id: string;
  point: TrendPoint;
  points: TrendPoint[];
  frame: ChartFrame;
}

function Tooltip({ id, point, points, frame }: TooltipProps) {
  const other = point.metric === 'amount' ? 'people' : 'amount';
  // Looks for the other metric of the same bucket by building its key, so the pattern must match
  // the keys made in the layout. No match means that this value is missing, and a word takes its
  // place.
  const beside = points.find((candidate) => candidate.key === `${point.range}-${other}-${point.index}`);
  const missing = other === 'amount' ? '未计算' : '不可用';
  // Near the sides the tooltip is aligned to the edge of its point. In a frame 1248 wide that is
  // below 312 and above 936; between them it is centred.
  const align = point.x < 0.25 * frame.width ? 'start' : point.x > 0.75 * frame.width ? 'end' : 'middle';
  // Less than 86 units from the top there is little room above the point, so the tooltip goes
  // below it.
  const side = point.y < 86 ? 'below' : 'above';
  return (
    <div
      id={id}
      role="tooltip"
      className={`zr-finance-trend-tooltip is-${align} is-${side}`}
      style={{ left: `${(point.x / frame.width) * 100}%`, top: `${(point.y / frame.height) * 100}%` }}
    >
      <span>{`${chartRangeLabel(point.range)} ${point.date}`}</span>
      <strong>{`${chartMetricLabel(point.metric)} ${formatDecimalText(point.value)} ${chartMetricUnit(point.metric)}`}</strong>
      <span>
        {chartMetricLabel(other)}{' '}
        {beside ? `${formatDecimalText(beside.value)} ${chartMetricUnit(other)}` : missing}
      </span>
    </div>
  );
}
