import { addShanghaiDays, monthStartOf } from '../../../base/Utils/calendar';
import { HallApiError, hallRequestErrorText } from '../../core/api/HallApiError';
import type { DataCenterQuery } from '../../core/records/dataCenter';

const LONGEST_MS = 31 * 86_400_000;

/** Why the service wouldn't export this time, or nothing. */
export function exportRangeFault(
  { startAt = '', endAt = '' }: Pick<DataCenterQuery, 'startAt' | 'endAt'>,
  today: string,
): string {
  const earliest = monthStartOf(addShanghaiDays(monthStartOf(today), -1));
  if (Date.parse(startAt) < Date.parse(`${earliest}T00:00+08:00`)) {
    return `导出开始时间不能早于上一个完整自然月月初（${earliest} 00:00）`;
  }
  if (Date.parse(endAt) - Date.parse(startAt) > LONGEST_MS) {
    return '单次导出最多支持 31 天，请缩小时间范围后重试';
  }
  return '';
}

export function exportReason(failure: unknown): string {
  const { status } = HallApiError.from(failure);
  if (status === 422) return '导出数据超过 20,000 行或 32 MiB，请缩小筛选范围后重试';
  if (status === 429) return '导出过于频繁或已有导出正在进行，请稍后重试';
  return hallRequestErrorText(failure);
}

/** Which pages the bar offers: the first, the last and those around the current one; 0 is a gap. */
export function pageNumbers(current: number, pages: number): number[] {
  const near = [1, pages, current - 1, current, current + 1];
  // At the ends the bar keeps its length.
  if (current <= 3) near.push(2, 3, 4);
  if (current >= pages - 2) near.push(pages - 1, pages - 2, pages - 3);
  const shown = [...new Set(near)].filter((page) => page >= 1 && page <= pages).sort((a, b) => a - b);
  return shown.flatMap((page, index) => (index && page - shown[index - 1]! > 1 ? [0, page] : [page]));
}
