/*
 * Renders a foldable section that explains the report's figures, offers the settlement cycles as
 * checkboxes and lists the periods behind the sums. Folding and cycles are held by the view model,
 * so ticking a box starts a new question there. The section stays in place while the report is
 * gone during that reading, and just the sums disappear. It doesn't subscribe to the view model
 * and relies on its parent to render again.
 */
import { Checkbox } from 'antd';
import { useRef } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import type { FinanceReport, FinanceTotals, PeriodRef, SettlementCycle } from '../../core/records/finance';
import {
  formatYuanAmount,
  periodKindLabel,
  rosterCountText,
  SETTLEMENT_CYCLE_LABELS,
  settlementStatusShortLabel,
} from '../labels';
import type { FinanceReportVM } from './FinanceReportVM';
import { periodsOf } from './reportView';
import './reportExplanation.css';

/**
 * Object.entries widens the keys to string, hence the cast. The checkboxes follow the order of the
 * label table.
 */
const cycles = Object.entries(SETTLEMENT_CYCLE_LABELS) as [SettlementCycle, string][];

/**
 * The defaults cover fields that are undefined, so totals without a preview or roster still give a
 * full line.
 */
const totalsText = ({ calculated = '', preview = '', roster = {} }: FinanceTotals, name: string) =>
  `${name} ${formatYuanAmount(calculated)} · 预估 ${formatYuanAmount(preview)} · 有效排档 ${rosterCountText(roster)}`;

/**
 * With two statuses counted 3 and 1 this gives two labels with their counts, joined by a dot.
 * Without statuses it gives ''.
 */
const statusesText = ({ statuses = {} }: FinanceTotals) =>
  Object.entries(statuses)
    .map(([status, count]) => `${settlementStatusShortLabel(status)} ${count}`)
    .join(' · ');

interface ReportExplanationProps {
  vm: FinanceReportVM;
  /** Nothing while it is read: what was chosen for it stays. */
  report?: FinanceReport;
  /**
   * Called with the period as the report lists it, from the buttons in Sums.
   */
  onOpenPeriod: (period: PeriodRef) => void;
}

/** How the numbers are made, and the periods that they are made of. */
export function ReportExplanation({ vm, report, onOpenPeriod }: ReportExplanationProps) {
  // Once true it stays true for the life of the component, so the section doesn't vanish when a
  // new question drops the report. A ref is enough: it is set during the rendering that uses it,
  // and no further one is needed.
  const hasStood = useRef(false);
  // The people come above it with the first report, and would push it down.
  hasStood.current ||= !!report || !!vm.reportRead.error;
  // This return has to come after the hook above, since hooks must run in the same order on each
  // rendering.
  if (!hasStood.current) return null;
  // Names the cycles in the order they were ticked, so the folded section still shows them.
  // Without a choice it is '', which the filter in the heading removes together with its
  // separator.
  const chosen = vm.filters.cycles.map((cycle) => SETTLEMENT_CYCLE_LABELS[cycle]).join('、');
  return (
    <section className="zr-finance-card is-folded">
      <button type="button" aria-expanded={vm.explained} onClick={() => vm.toggleExplained()}>
        <strong>{['统计说明与周期明细', chosen].filter(Boolean).join(' · ')}</strong>
        <Icon name={vm.explained ? 'up' : 'down'} size={16} />
      </button>
      {vm.explained && (
        <div className="zr-finance-explanation">
          <p>
            所有金额为人民币净额；预估不混入已计算金额，空值不是零。排档人数按有效普通/主持麦序事实去重，与金额分别计量。完整周期按上海周期归属日纳入范围，周/月奖励不摊分到每天。
            {vm.scope === 'mine'
              ? '我的数据仅本人可查看，不允许修改、删除或重算。'
              : '原始数据修正请进入数据汇总。'}
          </p>
          <fieldset aria-label="统计周期（不选则全部）">
            <span>统计周期（不选则全部）</span>
            {cycles.map(([cycle, label]) => (
              <Checkbox
                key={cycle}
                checked={vm.filters.cycles.includes(cycle)}
                onChange={() => vm.toggleCycle(cycle)}
              >
                {label}
              </Checkbox>
            ))}
          </fieldset>
          {report && <Sums report={report} onOpenPeriod={onOpenPeriod} />}
        </div>
      )}
    </section>
  );
}

/**
 * Required makes the report mandatory here, so the caller checks for it before rendering.
 */
function Sums({ report, onOpenPeriod }: Required<Omit<ReportExplanationProps, 'vm'>>) {
  // The comparison is optional, and its lines appear only if the report has one. Its end date is
  // shown as exclusive, unlike the export's file name, which gives the last day included.
  const { comparison, totals } = report;
  return (
    <>
      <p>{totalsText(totals, '已算')}</p>
      <p>{`周期状态：${statusesText(totals)}`}</p>
      <div className="zr-finance-explanation-periods">
        {periodsOf(report).map((period) => (
          <button
            key={period.key}
            type="button"
            className="zr-finance-link"
            onClick={() => onOpenPeriod(period)}
          >
            {`${period.attribution_date} ${periodKindLabel(period)} · ${settlementStatusShortLabel(period.status)}`}
          </button>
        ))}
      </div>
      {comparison && (
        <>
          <p>{`对比 ${comparison.start_date} 至 ${comparison.end_date}（不含）`}</p>
          <p>{totalsText(comparison.totals, '对比已算')}</p>
          <p>{`对比状态：${statusesText(comparison.totals)}`}</p>
        </>
      )}
    </>
  );
}
