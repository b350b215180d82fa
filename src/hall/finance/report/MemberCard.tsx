/*
 * Renders one page of a report's members as a table, with a total row, unfolding details and page
 * buttons. The columns are worked out once from the report and passed to the rows, so that head,
 * body and foot line up. Which member is open and which page is shown live in the view model;
 * clicks go there or to the callbacks. Nothing here subscribes to the view model, so the parent
 * has to render again when it notifies.
 */
import { Button } from 'antd';
import type { Ref } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { formatDecimalText } from '../../../base/Utils/decimals';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import type { FinanceReport, FinanceReportMember, PeriodRef } from '../../core/records/finance';
import type { DataCenterSourceQuery } from '../../dataCenter/source';
import {
  FINANCE_REPORT_CATEGORY_LABELS,
  formatYuanAmount,
  periodKindLabel,
  settlementStatusShortLabel,
  shortNoText,
} from '../labels';
import type { FinanceReportVM } from './FinanceReportVM';
import { amountOf, categoryColumns, lastPageOf, pageButtons } from './reportView';
import './memberCard.css';

/**
 * vm supplies the open member, scope and page, while report supplies the figures. Both should
 * belong together, since the page buttons combine vm.page with the report's totals.
 */
export interface MemberCardProps {
  vm: FinanceReportVM;
  report: FinanceReport;
  onOpenPeriod: (period: PeriodRef) => void;
  /**
   * Without this callback the source buttons aren't rendered.
   */
  onOpenSource?: (source: DataCenterSourceQuery) => void;
  /**
   * Attached to the section around the table and the page buttons, which gives the parent the
   * element itself.
   */
  peopleRef: Ref<HTMLElement>;
}

/**
 * Undefined and '' become a dash, while the text "0" is truthy and is formatted as a number. A
 * missing amount thus stays distinct from zero.
 */
const cell = (amount: string | undefined) => (amount ? formatDecimalText(amount) : '—');

/** Who gets what, page by page. */
export function MemberCard({ vm, report, peopleRef, onOpenPeriod, onOpenSource }: MemberCardProps) {
  // A member without one of these categories gets a dash in its column. The foot takes its sums
  // from the report's own categories and totals; adding up the visible rows would cover just this
  // page.
  const columns = categoryColumns(report);
  // Three columns are fixed: name, total and details. With four categories the empty row spans 7.
  // The detail row in MemberRows does the same sum, so a new fixed column has to be counted in
  // both places.
  const span = columns.length + 3;
  return (
    <section ref={peopleRef} className="zr-finance-card zr-finance-members">
      <div className="zr-finance-members-scroll">
        <table aria-label="人民币福利明细">
          <thead>
            <tr>
              <th>主播昵称</th>
              {columns.map((category) => (
                <th key={category}>{FINANCE_REPORT_CATEGORY_LABELS[category] ?? category}</th>
              ))}
              <th className="is-total">合计（元）</th>
              <th>明细</th>
            </tr>
          </thead>
          <tbody>
            {report.members.map((member) => (
              <MemberRows
                key={`${member.group_no}-${member.uid}`}
                vm={vm}
                member={member}
                columns={columns}
                onOpenPeriod={onOpenPeriod}
                onOpenSource={onOpenSource}
              />
            ))}
            {report.members.length === 0 && (
              <tr>
                <td className="is-empty" colSpan={span}>
                  当前范围没有成员结果
                </td>
              </tr>
            )}
          </tbody>
          <tfoot>
            <tr>
              <th>合计</th>
              {columns.map((category) => (
                <td key={category}>{cell(amountOf(report.categories, category))}</td>
              ))}
              <td className="is-total">{cell(report.totals.calculated)}</td>
              <td />
            </tr>
          </tfoot>
        </table>
      </div>
      <Pages vm={vm} report={report} />
    </section>
  );
}

/**
 * The rows get the member and the shared columns in place of the whole report.
 */
interface MemberRowsProps extends Omit<MemberCardProps, 'report' | 'peopleRef'> {
  member: FinanceReportMember;
  columns: string[];
}

/**
 * Gives one row, or two when the member is open. The second spans the table and lists calculated
 * and previewed totals and the periods behind them.
 */
function MemberRows({ vm, member, columns, onOpenPeriod, onOpenSource }: MemberRowsProps) {
  // Hall and person together, because the same uid may be listed under several halls. It is the
  // value stored in vm.openMember, so a changed format would no longer match a stored state.
  const key = `${member.group_no}-${member.uid}`;
  // The view model holds a single key, so opening one member closes the other.
  const open = vm.openMember === key;
  // Turns a period into a query for this member in this hall, passing the period's own bounds on
  // unchanged. It is used just for calendar periods, the ones that get a source button.
  const source = ({ start_at: startAt, end_at: endAt }: PeriodRef): DataCenterSourceQuery => ({
    groupNo: member.group_no,
    scope: vm.scope,
    targetUid: member.uid,
    startAt,
    endAt,
  });
  return (
    <>
      <tr>
        <th>
          <span className="zr-finance-member">
            <ZRAvatar
              channel={new Channel(member.uid, ChannelTypePerson)}
              className="zr-finance-member-avatar"
            />
            <span title={shortNoText(member.short_no)}>{member.display_name || member.uid}</span>
          </span>
        </th>
        {columns.map((category) => (
          <td key={category}>{cell(amountOf(member.categories, category))}</td>
        ))}
        <td className="is-total">{cell(member.amounts.calculated)}</td>
        <td>
          <button
            type="button"
            className="zr-finance-link"
            aria-expanded={open}
            onClick={() => vm.toggleMember(key)}
          >
            查看明细
          </button>
        </td>
      </tr>
      {open && (
        <tr className="zr-finance-member-detail">
          <td colSpan={columns.length + 3}>
            <p>
              <span>{`已计算合计 ${formatYuanAmount(member.amounts.calculated ?? '')}`}</span>
              <span>{`预估合计 ${formatYuanAmount(member.amounts.preview ?? '')}`}</span>
            </p>
            {member.period_refs.length === 0 && <p>暂无周期明细</p>}
            <ul>
              {member.period_refs.map((period) => {
                // Serves as the button's text and again in the label of the source button, whose
                // visible text is the same in each row.
                const name = `${period.attribution_date} ${periodKindLabel(period)}`;
                return (
                  <li key={period.key}>
                    <button type="button" className="zr-finance-link" onClick={() => onOpenPeriod(period)}>
                      {name}
                    </button>
                    <PeriodStatus status={period.status} />
                    {period.kind === 'calendar' && onOpenSource && (
                      <button
                        type="button"
                        className="zr-finance-link"
                        aria-label={`来源 ${name}`}
                        onClick={() => onOpenSource(source(period))}
                      >
                        来源
                      </button>
                    )}
                  </li>
                );
              })}
            </ul>
          </td>
        </tr>
      )}
    </>
  );
}

/**
 * The preview status alone gets a class of its own; other statuses differ by their label.
 */
const PeriodStatus = ({ status }: { status: string }) => (
  <span className={`zr-finance-period-status${status === 'preview' ? ' is-preview' : ''}`}>
    {settlementStatusShortLabel(status)}
  </span>
);

/**
 * The numbered buttons stay enabled during a reading, unlike previous and next. Clicks on them are
 * harmless then, because goTo ignores calls while the report loads, and also a click on the
 * current page.
 */
function Pages({ vm, report }: { vm: FinanceReportVM; report: FinanceReport }) {
  const { page, reportRead } = vm;
  // At least 1 even without members, so an empty report shows page 1 with both outer buttons
  // disabled.
  const last = lastPageOf(report);
  return (
    <div className="zr-finance-pages">
      <span>{`共 ${report.pagination.total} 条数据`}</span>
      <nav aria-label="成员结果分页">
        <Button size="small" disabled={page === 1 || reportRead.loading} onClick={() => vm.goTo(page - 1)}>
          上一页
        </Button>
        {pageButtons(page, last).map((entry, index) =>
          entry === '…' ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: gaps are all alike
            <span key={`gap-${index}`}>…</span>
          ) : (
            <button
              key={entry}
              type="button"
              aria-label={`第 ${entry} 页`}
              aria-current={entry === page ? 'page' : undefined}
              onClick={() => vm.goTo(entry)}
            >
              {entry}
            </button>
          ),
        )}
        <Button size="small" disabled={page >= last || reportRead.loading} onClick={() => vm.goTo(page + 1)}>
          下一页
        </Button>
      </nav>
    </div>
  );
}
