import {
  BEIJING_OFFSET_MS,
  formatBeijingDateTime,
  toBeijingDateTimeLocal,
} from '../../base/Utils/beijingTime';
import { addMonths, addShanghaiDays, shanghaiToday } from '../../base/Utils/calendar';

/** Days of Beijing's calendar; the end of a range is the day after its last one. */
export interface FinanceRange {
  startDate: string;
  endDate: string;
}

const MAX_DAYS = 366;
const MAX_HALLS = 20;

export function isValidCalendarDate(text: string): boolean {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(text) || text.startsWith('0000')) return false;
  const day = new Date(`${text}T00:00Z`);
  return !Number.isNaN(day.getTime()) && day.toISOString().startsWith(text);
}

export const nextMonthStart = (date: string) => `${shiftMonth(date.slice(0, 7), 1)}-01`;
export const previousDay = (date: string) => (isValidCalendarDate(date) ? addShanghaiDays(date, -1) : '');
export const shiftMonth = addMonths;

/** The last seven days, today included. */
export function defaultFinanceRange(): FinanceRange {
  const endDate = addShanghaiDays(shanghaiToday(), 1);
  return { startDate: addShanghaiDays(endDate, -7), endDate };
}

/** "" for a range that can be asked for. */
export function validateFinanceDateRange(startDate: string, endDate: string, today: string): string {
  if (!isValidCalendarDate(startDate) || !isValidCalendarDate(endDate)) return '请选择有效的上海归属日期范围';
  const days = (Date.parse(`${endDate}T00:00Z`) - Date.parse(`${startDate}T00:00Z`)) / 86_400_000;
  if (days <= 0) return '结束日期必须晚于开始日期（结束日不包含）';
  if (days > MAX_DAYS) return '单次报表最多查询 366 天，请缩小范围';
  if (startDate > today) return '开始日期不能晚于北京时间今天';
  return endDate > nextMonthStart(today) ? '结束日期最多选择本月最后一天' : '';
}

export function validateFinanceQuery(startDate: string, endDate: string, groupNos: string[]): string {
  const dates = validateFinanceDateRange(startDate, endDate, shanghaiToday());
  if (dates) return dates;
  if (groupNos.length === 0) return '请选择至少一个厅';
  return groupNos.length > MAX_HALLS
    ? '各厅概览单次最多查询 20 个厅；下方仍可选择单厅查看，不会截取部分厅冒充全部。'
    : '';
}

export const isParseableDate = (value: unknown) =>
  typeof value === 'string' && value !== '' && !Number.isNaN(Date.parse(value));

/** "YYYY/MM/DD HH:mm" */
export const formatBeijingMinute = (instant: string) => formatBeijingDateTime(new Date(instant)) || instant;

export const currentBeijingInput = () => toBeijingDateTimeLocal(new Date());

/** The instant of a date-time field that holds Beijing time; "" for a time that doesn't exist. */
export function beijingInputToIso(input: string): string {
  if (!/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}$/.test(input)) return '';
  const instant = new Date(`${input}:00+08:00`);
  return toBeijingDateTimeLocal(instant) === input ? instant.toISOString() : '';
}

/** To the second, with the fraction that the service wrote. */
export function formatBeijingTimestamp(instant: string): string {
  const minute = formatBeijingDateTime(new Date(instant));
  if (!minute) return instant;
  const [, seconds = '00', decimals = ''] = /T\d{2}:\d{2}(?::(\d{2})(?:\.(\d+))?)?/.exec(instant) ?? [];
  const fraction = decimals.replace(/0+$/, '');
  return `${minute}:${seconds}${fraction && `.${fraction}`}`;
}

/** When the settlement period began that an instant falls into: in milliseconds, always at midnight in Beijing. */
export function settlementPeriodStart(instant: string, cycle: string): number {
  const day = new Date(Date.parse(instant) + BEIJING_OFFSET_MS);
  day.setUTCHours(0, 0, 0, 0);
  day.setUTCDate(cycle === 'monthly' ? 1 : day.getUTCDate() - daysInto(day, cycle));
  return day.getTime() - BEIJING_OFFSET_MS;
}

function daysInto(day: Date, cycle: string): number {
  const firstWeekday = { weekly_monday: 1, weekly_wednesday: 3 }[cycle];
  return firstWeekday === undefined ? 0 : (day.getUTCDay() - firstWeekday + 7) % 7;
}

/** The first instant after the period that begins at `start`. */
export function settlementPeriodEnd(start: number, cycle: string): number {
  const day = new Date(start + BEIJING_OFFSET_MS);
  if (cycle === 'monthly') day.setUTCMonth(day.getUTCMonth() + 1);
  else day.setUTCDate(day.getUTCDate() + (cycle.startsWith('weekly') ? 7 : 1));
  return day.getTime() - BEIJING_OFFSET_MS;
}
