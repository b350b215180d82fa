/*
 * Draws the row of filters above a chart and the legend that goes with it. The row holds no filter
 * values itself: it shows those it is given and reports a choice as a partial change, so the owner
 * has to merge that and pass the result back. A second date range appears only for a custom
 * comparison. The menus get their open state from `useChoiceMenu`.
 */
import type { ReactNode } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import type { FinanceComparison, FinanceGranularity } from '../../core/records/finance';
import { HallPortalMenu } from '../../core/views/HallPortalMenu';
import { useChoiceMenu } from '../../core/views/useChoiceMenu';
import { FINANCE_GRANULARITY_LABELS } from '../labels';
import { FinanceRangeControl } from './FinanceRangeControl';
import type { FinanceFilters } from './FinanceReportVM';
import './financeChartFilters.css';

/**
 * In menu order. The row offers `none` only while a comparison is set: at `none` the menu has
 * three entries, at `custom` all four.
 */
const comparisons: [FinanceComparison, string][] = [
  ['previous_week', '同比（上周同时段）'],
  ['previous_day', '环比（昨天同时段）'],
  ['custom', '自定义日期对比'],
  ['none', '清除对比'],
];
/**
 * `Object.entries` types its keys as plain strings; the cast turns them back into granularities,
 * so the label table must have no other keys.
 */
const granularities = Object.entries(FINANCE_GRANULARITY_LABELS) as [FinanceGranularity, string][];

interface FinanceChartFiltersProps {
  filters: FinanceFilters;
  /**
   * Gets only the fields that changed; a new range brings its start and end in one call.
   */
  onChange: (filters: Partial<FinanceFilters>) => void;
}

/** What a chart shows. Both charts of the report, and its query card, share one set of filters. */
export function FinanceChartFilters({ filters, onChange }: FinanceChartFiltersProps) {
  const { startDate, endDate, granularity, comparison, compareStartDate, compareEndDate } = filters;
  return (
    <div className="zr-finance-filters">
      <FinanceRangeControl
        compact
        ariaLabel="时间范围"
        startDate={startDate}
        endDate={endDate}
        onChange={(start, end) => onChange({ startDate: start, endDate: end })}
      />
      <ChoiceMenu
        label="时间粒度"
        entries={granularities}
        value={granularity}
        onChoose={(value) => onChange({ granularity: value })}
      >
        {FINANCE_GRANULARITY_LABELS[granularity]}
      </ChoiceMenu>
      <ChoiceMenu
        label="时间对比"
        entries={comparisons.filter(([value]) => value !== 'none' || comparison !== 'none')}
        value={comparison}
        active={comparison !== 'none'}
        onChoose={(value) => onChange({ comparison: value })}
      >
        <Icon name="data" size={14} />
        时间对比
      </ChoiceMenu>
      {comparison === 'custom' && (
        <FinanceRangeControl
          compact
          ariaLabel="对比范围"
          startDate={compareStartDate}
          endDate={compareEndDate}
          onChange={(start, end) => onChange({ compareStartDate: start, compareEndDate: end })}
        />
      )}
    </div>
  );
}

interface ChoiceMenuProps<Value extends string> {
  label: string;
  entries: [Value, string][];
  value: Value;
  /**
   * Marks the button as in use. `value` alone can't tell, since `none` is a value as well.
   */
  active?: boolean;
  onChoose: (value: Value) => void;
  children: ReactNode;
}

/**
 * The button shows `children`, while `label` names both the button and its menu for screen
 * readers. The type parameter ties `entries`, `value` and `onChoose` to one set of choices.
 */
function ChoiceMenu<Value extends string>(props: ChoiceMenuProps<Value>) {
  const { label, entries, value, active = false, onChoose, children } = props;
  const { open, anchorRef, menuRef, toggle, close } = useChoiceMenu();
  return (
    <>
      <button
        ref={anchorRef}
        type="button"
        className={`zr-finance-filter${active ? ' is-active' : ''}`}
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={toggle}
      >
        {children}
        <Icon name="down" size={14} />
      </button>
      {open && (
        <HallPortalMenu
          anchorRef={anchorRef}
          menuRef={menuRef}
          className="zr-finance-filter-menu"
          role="menu"
          ariaLabel={label}
          align="end"
          gap={4}
          fitContent
        >
          {entries.map(([entry, text]) => (
            <button
              key={entry}
              type="button"
              role="menuitemradio"
              aria-checked={entry === value}
              onClick={() => {
                // Picking the entry that is already checked comes through here too: the menu
                // closes and the same value is reported again.
                close();
                onChoose(entry);
              }}
            >
              {text}
            </button>
          ))}
        </HallPortalMenu>
      )}
    </>
  );
}

/**
 * The dashed line is named only when the caller says that a comparison is drawn.
 */
export function FinanceChartLegend({ overview = false, comparison = false }) {
  return (
    <p className={`zr-finance-legend${overview ? ' is-overview' : ''}`}>
      <span className="is-amount">福利总数（元）</span>
      <span className="is-people">排档人数（人）</span>
      {comparison && <span className="is-comparison">虚线为对比</span>}
    </p>
  );
}
