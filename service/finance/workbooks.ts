import type {
  FinanceReport,
  SettlementExportView,
  SettlementMember,
} from '../../src/hall/core/records/finance.ts';
import {
  FINANCE_REPORT_CATEGORY_LABELS,
  SETTLEMENT_LINE_REASON_LABELS,
  SETTLEMENT_METHOD_LABELS,
} from '../../src/hall/finance/labels.ts';
import { buildXlsxWorkbook, type Cell } from '../../src/hall/finance/xlsx.ts';
import { totalOf } from './settlementViews.ts';

/** Beyond 15 digits a spreadsheet rounds numbers, so these stay texts. */
const money = (amount = ''): Cell =>
  amount && amount.replace(/\D/g, '').length <= 15 ? { number: amount } : amount;

export function reportWorkbook({
  categories,
  members,
  totals,
}: Omit<FinanceReport, 'pagination' | 'snapshot'>): Uint8Array {
  const keys = categories.map(({ category }) => category);
  const row = (name: string, list: FinanceReport['categories'], total?: string) => [
    name,
    ...keys.map((key) => money(list.find(({ category }) => category === key)?.amounts.calculated)),
    money(total),
  ];
  return buildXlsxWorkbook('福利报表', [
    ['主播昵称', ...keys.map((key) => FINANCE_REPORT_CATEGORY_LABELS[key] ?? key), '合计（元）'],
    ...members.map((member) => row(member.display_name, member.categories, member.amounts.calculated)),
    row('合计', categories, totals.calculated),
  ]);
}

export function settlementWorkbook(members: SettlementMember[], view: SettlementExportView): Uint8Array {
  if (view === 'summary') {
    return buildXlsxWorkbook('福利报表', [
      ['成员', '计算金额（元）'],
      ...members.map(({ display_name, total }) => [display_name, money(total)]),
      ['合计', money(totalOf(members))],
    ]);
  }
  const rows = members.flatMap(({ display_name, lines }) =>
    lines.map((line): Cell[] => [
      display_name,
      line.item_name,
      line.matched ? '命中' : '未命中',
      money(line.base_amount),
      money(line.amount),
      line.rank ? { number: String(line.rank) } : '',
      SETTLEMENT_LINE_REASON_LABELS[line.reason] ?? line.reason,
      `${SETTLEMENT_METHOD_LABELS[line.settlement_method] ?? ''}：${line.settlement_value}`,
    ]),
  );
  return buildXlsxWorkbook('福利明细', [
    ['成员', '规则', '命中', '基数', '金额', '排名', '原因', '结算方式'],
    ...rows,
  ]);
}
