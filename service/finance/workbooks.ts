/*
 * Builds the xlsx bytes of two kinds of finance table: a report with one column per category, and
 * a settlement shown either as one sum per member or as one row per rule line. Both put rows of
 * cells under a header row and hand them, with the hall, to buildXlsxWorkbook. Amounts arrive as
 * strings and pass through money, which decides whether a cell is a number or a text.
 */
import type {
  FinanceReport,
  SettlementExportView,
  SettlementMember,
} from '../../src/hall/core/records/finance.ts';
import {
  FINANCE_CATEGORY_ORDER,
  FINANCE_REPORT_CATEGORY_LABELS,
  SETTLEMENT_LINE_REASON_LABELS,
  SETTLEMENT_METHOD_LABELS,
} from '../../src/hall/finance/labels.ts';
import { explanationText } from '../../src/hall/finance/settlement/explanation.ts';
import { buildXlsxWorkbook, type Cell } from '../../src/hall/finance/xlsx.ts';
import { totalOf } from './settlementViews.ts';

// People are paid by these files. Each names its hall, and each person by a number that nobody shares.

/** Beyond 15 digits a spreadsheet rounds numbers, so these stay texts. */
const money = (amount = ''): Cell =>
  amount && amount.replace(/\D/g, '').length <= 15 ? { number: amount } : amount;

/** Always all of them, so that the files of several months can be put together. */
const CATEGORIES = [...new Set([...FINANCE_CATEGORY_ORDER, ...Object.keys(FINANCE_REPORT_CATEGORY_LABELS)])];

export function reportWorkbook(
  hall: string,
  { categories, members, totals }: Pick<FinanceReport, 'categories' | 'members' | 'totals'>,
): Uint8Array {
  // Members and the closing total share this builder, which keeps their cells under the right
  // headers. Categories are looked up by key, so the order of the list doesn't matter, and one
  // that is absent leaves an empty cell, not a 0.
  const row = (name: string, number: string, list: FinanceReport['categories'], total?: string) => [
    name,
    number,
    ...CATEGORIES.map((key) => money(list.find(({ category }) => category === key)?.amounts.calculated)),
    money(total),
  ];
  return buildXlsxWorkbook(hall, [
    ['主播昵称', '苍屿号', ...CATEGORIES.map((key) => FINANCE_REPORT_CATEGORY_LABELS[key]!), '合计（元）'],
    ...members.map((member) =>
      row(member.display_name, member.short_no ?? '', member.categories, member.amounts.calculated),
    ),
    row('合计', '', categories, totals.calculated),
  ]);
}

export function settlementWorkbook(
  hall: string,
  members: SettlementMember[],
  view: SettlementExportView,
): Uint8Array {
  if (view === 'summary') {
    return buildXlsxWorkbook(hall, [
      ['成员', '苍屿号', '计算金额（元）'],
      ...members.map(({ display_name, short_no = '', total }) => [display_name, short_no, money(total)]),
      ['合计', '', money(totalOf(members))],
    ]);
  }
  // A member without lines gets no row here, though the summary still lists them. Lines that did
  // not match stay in, marked as such. A missing or zero rank leaves its cell empty, and a reason
  // without a label shows its raw code.
  const rows = members.flatMap(({ display_name, short_no = '', lines }) =>
    lines.map((line): Cell[] => [
      display_name,
      short_no,
      line.item_name,
      line.matched ? '命中' : '未命中',
      money(line.base_amount),
      money(line.amount),
      line.rank ? { number: String(line.rank) } : '',
      SETTLEMENT_LINE_REASON_LABELS[line.reason] ?? line.reason,
      `${SETTLEMENT_METHOD_LABELS[line.settlement_method] ?? ''}：${line.settlement_value}`,
      explanationText(line),
    ]),
  );
  return buildXlsxWorkbook(hall, [
    ['成员', '苍屿号', '规则', '命中', '基数', '金额', '排名', '原因', '结算方式', '条件 / 输入'],
    ...rows,
  ]);
}
