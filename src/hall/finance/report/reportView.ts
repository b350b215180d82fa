/*
 * Turns finance reports and their failures into what the views show: error texts, table columns,
 * page buttons, period lists and bar sizes. The functions keep no state and leave their input
 * unchanged. Amounts and counts stay decimal text for as long as possible and become
 * floating-point numbers only as shares of a bar.
 */
import { parseDecimalString, stripLeadingZeros } from '../../../base/Utils/decimals';
import { responseOf } from '../../../base/Utils/Failure';
import { HallApiError } from '../../core/api/HallApiError';
import { HallErrorCode } from '../../core/records/common';
import type { FinanceReport, FinanceTotals, PeriodRef } from '../../core/records/finance';
import { buildDecimalScale } from '../chartScale';
import {
  FINANCE_CATEGORY_ORDER,
  INCOMPLETE_SETTLEMENT_STATUSES,
  INCOMPLETE_STATUS_NOTES,
  settlementStatusShortLabel,
} from '../labels';

export function financeReportErrorText(failure: unknown): string {
  const { status, code, msg } = HallApiError.from(failure);
  // The code is looked for in the converted error and in the raw response body, and a match in
  // either is enough.
  const rawCode = (responseOf(failure).data as { code?: unknown } | undefined)?.code;
  // The fixed text wins over the server's message here. A 409 with another code falls through to
  // that message.
  if (status === 409 && [code, rawCode].includes(HallErrorCode.reportSnapshotStale))
    return '报表数据已变更，请刷新后重新查询；系统没有替换为新快照。';
  if (status === 401 || status === 403) return msg || '没有查看所选厅全部人民币统计的权限；已保留原选择。';
  return msg || '无法加载人民币范围报表';
}

/** The columns of the member table: known ones in their order, then whatever else was paid. */
export function categoryColumns({ categories, members }: FinanceReport): string[] {
  // The members are searched too, so a category that the report's own list lacks still gets a
  // column.
  const paid = new Set(
    [...categories, ...members.flatMap((member) => member.categories)].map(({ category }) => category),
  );
  const known = FINANCE_CATEGORY_ORDER.filter((category) => paid.has(category));
  // Unknown categories follow in the order they were first met, as a Set keeps insertion order.
  return [...known, ...[...paid].filter((category) => !FINANCE_CATEGORY_ORDER.includes(category))];
}

/**
 * Gives '' both for a category that isn't there and for one without a calculated amount. Callers
 * can't tell the two apart, but neither is mistaken for zero.
 */
export const amountOf = (categories: FinanceReport['categories'], category: string) =>
  categories.find((entry) => entry.category === category)?.amounts.calculated ?? '';

/** Each period once, though several halls and the report as a whole name it. */
export function periodsOf({ periods, groups }: FinanceReport): PeriodRef[] {
  const seen = new Set<string>();
  // The report's own periods come first, so their entry is kept when a hall repeats the key.
  // Set.add returns the set, which is truthy, so the filter records and accepts a new key in one
  // step.
  return [...periods, ...groups.flatMap((group) => group.periods ?? [])].filter(
    ({ key }) => !seen.has(key) && seen.add(key),
  );
}

/**
 * 45 entries at 20 a page give 3. No entries give 1 instead of 0, so there is a page to stand on.
 */
export const lastPageOf = (report: FinanceReport | undefined) =>
  report ? Math.max(1, Math.ceil(report.pagination.total / report.pagination.limit)) : 1;

/** The pages to offer, with a gap wherever some are left out. */
export function pageButtons(page: number, last: number): (number | '…')[] {
  // The Set removes repeats near the ends, and the filter drops neighbours out of range: page 1 of
  // 1 yields [1, 0, 1, 2, 1] and ends as [1].
  const pages = [...new Set([1, page - 1, page, page + 1, last])]
    .filter((number) => number >= 1 && number <= last)
    .sort((a, b) => a - b);
  // Page 5 of 9 gives 1, 4, 5, 6, 9 and so 1 … 4 5 6 … 9. A single skipped page gets a gap as
  // well.
  return pages.flatMap((number, index) =>
    index > 0 && number - pages[index - 1] > 1 ? ['…', number] : [number],
  );
}

/** What is left to be paid later, in words; "" when everything is calculated. */
export function incompletePeriodsText({ statuses = {} }: FinanceTotals): string {
  // A status that is missing or counted as 0 isn't mentioned.
  const open = INCOMPLETE_SETTLEMENT_STATUSES.filter((status) => (statuses[status] ?? 0) > 0);
  if (open.length === 0) return '';
  // The calculated periods are named just as a lead-in to open ones; with nothing open the
  // function has already returned ''.
  const issued = statuses.issued ? `已计算 ${statuses.issued} 个；` : '';
  const parts = open.map(
    (status) =>
      `${settlementStatusShortLabel(status)} ${statuses[status]} 个（${INCOMPLETE_STATUS_NOTES[status]}）`,
  );
  return issued + parts.join('；');
}

/** How long each bar is beside the longest; exact enough for numbers of any size. */
export function peopleBarRatios(counts: string[]): number[] {
  const parsed = counts.map((text) => parseDecimalString(text));
  // The leading 0 keeps Math.max from giving -Infinity for an empty list.
  const scale = Math.max(0, ...parsed.map((value) => value.scale));
  // Brings the values to one scale as whole numbers in text: "1.5" and "20" become "15" and "200".
  const digits = parsed.map((value) => stripLeadingZeros(value.digits + '0'.repeat(scale - value.scale)));
  // Without leading zeros the longer text is the larger number, and texts of equal length sort
  // like numbers.
  const longest = digits.reduce(
    (best, text) => (text.length > best.length || (text.length === best.length && text > best) ? text : best),
    '0',
  );
  // Fifteen digits fit exactly into a double. Shorter texts are padded, so the missing magnitude
  // has to be put back by the power of ten below.
  const first = (text: string) => Number(text.slice(0, 15).padEnd(15, '0'));
  return digits.map((text) => {
    // Also covers a list of zeros, where the division below would be 0 by 0.
    if (text === '0' || longest.length - text.length >= 16) return 0;
    // For "15" beside "200" the leading digits give 0.75, times 10 to the power of -1 makes 0.075,
    // which is 15 / 200.
    return Math.min(1, (first(text) / first(longest)) * 10 ** (text.length - longest.length));
  });
}

export interface HallBar {
  groupNo: string;
  amount: string;
  roster: FinanceReport['groups'][number]['roster'];
  /** Shares of the track. */
  start: number;
  /**
   * A distance, so it isn't negative; the direction shows in start, which is the bar's left edge.
   */
  length: number;
  people: number;
}

/** Amounts below zero grow to the left of the zero line. */
export function hallBars({ groups }: FinanceReport) {
  // A missing amount is placed at zero to keep the positions in step with the groups, while the
  // bar's amount stays '' and can still be told from a real zero.
  const scale = buildDecimalScale(groups.map((group) => group.totals.calculated || '0'));
  const people = peopleBarRatios(groups.map((group) => String(group.roster?.count ?? '')));
  const bars = groups.map((group, index): HallBar => {
    // With zero at 0.4, a position of 0.1 gives start 0.1 and length 0.3, left of the line. A
    // position of 0.9 gives start 0.4 and length 0.5.
    const position = scale.positions[index];
    return {
      groupNo: group.group_no,
      amount: group.totals.calculated ?? '',
      roster: group.roster,
      start: Math.min(scale.zeroPosition, position),
      length: Math.abs(position - scale.zeroPosition),
      people: people[index],
    };
  });
  return { bars, ticks: scale.axisTicks };
}
