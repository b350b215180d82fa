import type { DataCenterRow, MetricDefinition } from '../../../src/hall/core/records/dataCenter.ts';
import { countedValue, metricColumns, valueInColumn } from '../../../src/hall/dataCenter/metrics.ts';
import { Refusal } from '../../http/Refusal.ts';

const MOST_ROWS = 20_000;
const MOST_BYTES = 32 * 1024 * 1024;

/** A table for spreadsheets, which know the text as UTF-8 by its mark. */
export function csvOf(rows: DataCenterRow[], metrics: MetricDefinition[], daily: boolean): Buffer {
  if (rows.length > MOST_ROWS) throw tooLarge();
  const columns = metricColumns(metrics);
  const head = ['主播昵称', ...(daily ? ['时间段'] : []), ...columns.map(({ name }) => name)];
  const lines = rows.map(({ display_name, period, metrics: values }) => [
    textCell(display_name ?? ''),
    ...(daily ? [textCell(period!.label)] : []),
    ...columns.map((column) => countedValue(valueInColumn(values, column), column.definition)),
  ]);
  const text = [head.map(textCell), ...lines].map((cells) => `${cells.join(',')}\r\n`).join('');
  const file = Buffer.from(`\uFEFF${text}`);
  if (file.length > MOST_BYTES) throw tooLarge();
  return file;
}

const tooLarge = () => new Refusal('导出数据过多，请缩小筛选范围后重试', 422);

/** Names come from outside: a spreadsheet would run one that begins like a formula. */
export function textCell(text: string): string {
  const plain = /^[=+\-@\t\r]/.test(text) ? `'${text}` : text;
  return `"${plain.replaceAll('"', '""')}"`;
}
