import { formatBeijingDate, type Instant } from './beijingTime';
import { padTwoDigits } from './timeText';

/**
 * Days ("YYYY-MM-DD") and months ("YYYY-MM") of Beijing's calendar, and clock times ("HH:MM").
 * A day by itself is stepped in UTC, where each has 24 hours.
 */

export interface MonthGridCell {
  value: string;
  day: number;
  inMonth: boolean;
}

export interface InstantRange {
  startAt: string;
  endAt: string;
}

export interface DateRange {
  startDate: string;
  /** Included. */
  endDate: string;
}

export type PeriodPreset = 'today' | 'yesterday' | 'week' | 'lastWeek' | 'month' | 'lastMonth';

export function shanghaiDateOf(instant: Instant): string {
  return formatBeijingDate(instant);
}

export function shanghaiToday(): string {
  return formatBeijingDate(Date.now());
}

export function addShanghaiDays(date: string, days: number): string {
  const day = new Date(`${date}T00:00Z`);
  day.setUTCDate(day.getUTCDate() + days);
  return day.toISOString().slice(0, 10);
}

export function monthStartOf(date: string): string {
  return `${date.slice(0, 7)}-01`;
}

/** The month of a day; the present one for any other text. */
export function calendarMonthOf(date: string): string {
  return (/^\d{4}-\d{2}-\d{2}$/.test(date) ? date : shanghaiToday()).slice(0, 7);
}

export function addMonths(month: string, months: number): string {
  const [year, number] = month.split('-').map(Number);
  const day = new Date(Date.UTC(year, number - 1 + months, 1));
  return `${day.getUTCFullYear()}-${padTwoDigits(day.getUTCMonth() + 1)}`;
}

/** Six weeks, each from Sunday, that hold the whole month. */
export function buildMonthGrid(month: string): MonthGridCell[] {
  const first = `${month}-01`;
  const weekday = new Date(`${first}T00:00Z`).getUTCDay();
  return Array.from({ length: 42 }, (_, index) => {
    const value = addShanghaiDays(first, index - weekday);
    return { value, day: Number(value.slice(8)), inMonth: value.startsWith(month) };
  });
}

/**
 * The instants of a picked range. On one day an end before the start means the next day, and "23:59" means the
 * whole day. Throws for what is no day or no clock time.
 */
export function dateTimeRangeToInstants(
  startDate: string,
  endDate: string,
  startTime: string,
  endTime: string,
): InstantRange {
  const lastDay = startDate === endDate && endTime < startTime ? addShanghaiDays(endDate, 1) : endDate;
  const end = new Date(`${lastDay}T${endTime}:00+08:00`);
  if (endTime === '23:59') end.setTime(end.getTime() + 60_000);
  return { startAt: new Date(`${startDate}T${startTime}:00+08:00`).toISOString(), endAt: end.toISOString() };
}

/** "00", "01" and so on, for the lists of a clock. */
export function clockOptionValues(count: number): string[] {
  return Array.from({ length: count }, (_, value) => padTwoDigits(value));
}

/** Its name among the pieces of the data centre's menu. */
export const twoDigitOptions = clockOptionValues;

/** Weeks begin on Monday here, though the month grid begins them on Sunday. */
export function presetDateRange(preset: PeriodPreset, today: string): DateRange {
  const monday = addShanghaiDays(today, -((new Date(`${today}T00:00Z`).getUTCDay() + 6) % 7));
  const monthStart = monthStartOf(today);
  const before = (date: string) => addShanghaiDays(date, -1);
  switch (preset) {
    case 'today':
      return { startDate: today, endDate: today };
    case 'yesterday':
      return { startDate: before(today), endDate: before(today) };
    case 'week':
      return { startDate: monday, endDate: today };
    case 'lastWeek':
      return { startDate: addShanghaiDays(monday, -7), endDate: before(monday) };
    case 'lastMonth':
      return { startDate: monthStartOf(before(monthStart)), endDate: before(monthStart) };
    default:
      return { startDate: monthStart, endDate: today };
  }
}
