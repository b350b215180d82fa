/*
 * Shows the overview of the hall: a switch for the period and a strip of cards that can be
 * scrolled sideways. The switch hands a new range to the view model, whose answer comes back as
 * cards. A hook measures the strip after scrolling, resizing and new content, and the arrows are
 * enabled by what it finds.
 */
import { Segmented } from 'antd';
import { useCallback, useEffect, useRef, useState } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { IconButton } from '../../../base/Components/Look/IconButton';
import type { PeriodPreset } from '../../../base/Utils/calendar';
import { formatDecimalText } from '../../../base/Utils/decimals';
import type { DataCenterStatisticCard } from '../../core/records/dataCenter';
import { changeArrow, changeText, DATA_CENTER_PERIOD_PRESETS, overviewCards } from '../metrics';
import { type DataCenterVM, presetRange } from './DataCenterVM';
import './overview.css';

/**
 * Yesterday isn't offered here. If the view model's range is yesterday's or a custom one, its
 * value matches none of these options.
 */
const presets = DATA_CENTER_PERIOD_PRESETS.filter(([preset]) => preset !== 'yesterday').map(
  ([value, label]) => ({ value, label }),
);

export function Overview({ vm }: { vm: DataCenterVM }) {
  const strip = useRef<HTMLDivElement>(null);
  const cards = overviewCards(vm.overview, vm.definitions, vm.overviewRead.loading);
  // Another hall, new definitions or a new overview bring the strip back to its start.
  const way = useScrollable(strip, [vm.group.group_no, vm.definitions, vm.overview]);
  const scroll = (direction: number) => {
    // One click moves by one card and 14 pixels more. Without any card the width is taken as 301,
    // which makes 315.
    const width = strip.current!.firstElementChild?.getBoundingClientRect().width ?? 301;
    strip.current!.scrollBy({ left: direction * (width + 14), behavior: 'smooth' });
  };
  return (
    <section className="zr-hall-overview">
      <div className="zr-hall-overview-head">
        <h2>概览</h2>
        <Segmented<PeriodPreset | 'custom'>
          aria-label="概览时间"
          value={vm.preset}
          options={presets}
          onChange={(preset) => vm.applyRange(presetRange(preset as PeriodPreset, vm.today))}
        />
        {vm.scope === 'all' && (
          <span className="zr-hall-overview-arrows">
            <IconButton
              small
              icon="left"
              label="向左滑动概览"
              disabled={!way.left}
              onClick={() => scroll(-1)}
            />
            <IconButton
              small
              icon="right"
              label="向右滑动概览"
              disabled={!way.right}
              onClick={() => scroll(1)}
            />
          </span>
        )}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a strip inside the section */}
      <div
        ref={strip}
        className="zr-hall-overview-strip"
        role="region"
        aria-label="概览统计卡"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move it
        tabIndex={0}
      >
        {cards.map(({ key, name, hint, card }) => (
          <article key={key}>
            <h3 title={hint}>{name}</h3>
            <Figure text={card ? formatDecimalText(card.current_value) : '--'} />
            <Change card={card} fallback={fallbackOf(vm)} />
            {card && <Bars card={card} />}
          </article>
        ))}
      </div>
    </section>
  );
}

const Figure = ({ text }: { text: string }) => <strong title={text}>{text}</strong>;

/**
 * Loading is asked first, so an error from an earlier attempt isn't shown during the next one.
 */
const fallbackOf = ({ overviewRead }: DataCenterVM) =>
  overviewRead.loading ? '数据加载中' : overviewRead.error ? '概览加载失败' : '较昨日 --';

function Change({ card, fallback }: { card?: DataCenterStatisticCard; fallback: string }) {
  if (!card) return <p>{fallback}</p>;
  const arrow = changeArrow(card);
  return (
    <p>
      {changeText(card)}
      {arrow && (
        <span className={`is-${card.change_direction}`}>
          <Icon name={arrow} size={12} />
        </span>
      )}
    </p>
  );
}

const HIGHEST = 40;

/** Yesterday beside today; without a comparison today alone. */
function Bars({ card: { comparable, change_percent, change_direction } }: { card: DataCenterStatisticCard }) {
  // The sign comes from the direction alone, whatever sign the percentage has. 25 with "down"
  // gives -0.25, so today is 0.75 of yesterday.
  const change = (Math.abs(Number(change_percent ?? 0)) / 100) * (change_direction === 'down' ? -1 : 1);
  // A fall of more than 100 percent would give a negative height, so it ends at 0.
  const today = Math.max(0, 1 + change);
  // The taller bar gets 40 pixels. For a rise of 25 percent yesterday is 1 / 1.25 * 40 = 32 and
  // today 40; for a fall of 25 percent they are 40 and 30. At least 4 pixels remain, so a bar for
  // 0 can still be seen.
  const height = (part: number) => ({ height: Math.max(4, (part / Math.max(1, today)) * HIGHEST) });
  return (
    <span className="zr-hall-overview-bars" aria-hidden="true">
      {comparable && change_percent && <i style={height(1)} />}
      <b style={height(today)} />
    </span>
  );
}

/** Which ways a strip can still move. It begins at its start again whenever something else is on it. */
function useScrollable(strip: React.RefObject<HTMLDivElement | null>, content: unknown[]) {
  const [way, setWay] = useState({ left: false, right: false });
  const measure = useCallback(() => {
    const { scrollLeft, scrollWidth, clientWidth } = strip.current!;
    // One pixel of tolerance, as scroll positions can be fractions. With 1000 pixels of content in
    // 400, the right arrow goes off at 599 instead of 600.
    setWay({ left: scrollLeft > 1, right: scrollLeft < scrollWidth - clientWidth - 1 });
  }, [strip]);
  useEffect(() => {
    const element = strip.current!;
    // Watches the strip's own box. Cards that make the content wider don't change that box, which
    // is why the effect below measures too.
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    element.addEventListener('scroll', measure);
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', measure);
    };
  }, [strip, measure]);
  useEffect(() => {
    // Setting 0 where it is 0 already fires no scroll event, so measure is called directly. React
    // expects the dependency list to keep its length, so callers must pass the same number of
    // entries each time.
    strip.current!.scrollLeft = 0;
    measure();
  }, [...content, strip, measure]);
  return way;
}
