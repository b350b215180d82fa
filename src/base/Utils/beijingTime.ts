import { padTwoDigits } from './timeText';

/**
 * Halls live by Beijing time wherever the computer stands: always 8 hours ahead of UTC, without summer time.
 * Instants are shifted by that, and then read in UTC.
 */

export type Instant = Date | string | number;

export const BEIJING_TIME_LABEL = '北京时间';
export const BEIJING_OFFSET_MS = 8 * 3600_000;

/** "YYYY-MM-DDTHH:MM", as date-time fields take it. */
export function toBeijingDateTimeLocal(date: Date): string {
  const shifted = new Date(date.getTime() + BEIJING_OFFSET_MS);
  if (Number.isNaN(shifted.getTime())) return '';
  const [month, day, hour, minute] = [
    shifted.getUTCMonth() + 1,
    shifted.getUTCDate(),
    shifted.getUTCHours(),
    shifted.getUTCMinutes(),
  ].map(padTwoDigits);
  return `${shifted.getUTCFullYear()}-${month}-${day}T${hour}:${minute}`;
}

/** "YYYY/MM/DD HH:MM" */
export function formatBeijingDateTime(date: Date): string {
  return toBeijingDateTimeLocal(date).replaceAll('-', '/').replace('T', ' ');
}

/** "YYYY-MM-DD HH:MM:SS"; "" for what is no time. */
export function formatBeijingSeconds(value: Instant): string {
  const time = new Date(value).getTime() + BEIJING_OFFSET_MS;
  return Number.isNaN(time) ? '' : new Date(time).toISOString().slice(0, 19).replace('T', ' ');
}

/** "YYYY-MM-DD"; a text that is no time stays as it is. */
export function formatBeijingDate(value: Instant | null | undefined, fallback = ''): string {
  if (value === undefined || value === null || value === '') return fallback;
  const [day] = toBeijingDateTimeLocal(new Date(value)).split('T');
  return day || (typeof value === 'string' ? value : fallback);
}

/** "HH:MM" */
export function formatBeijingTime(value: Instant | null | undefined): string {
  return (value && toBeijingDateTimeLocal(new Date(value)).split('T')[1]) || '--:--';
}

export function formatBeijingTimeRange(
  start: Instant | null | undefined,
  end: Instant | null | undefined,
): string {
  return `${formatBeijingTime(start)}-${formatBeijingTime(end)}`;
}

/** The beginning, in Beijing, of the day that a date picker returned: it holds days in local date fields. */
export function beijingMidnightOf(picked: Date): Date {
  return new Date(Date.UTC(picked.getFullYear(), picked.getMonth(), picked.getDate()) - BEIJING_OFFSET_MS);
}

/** The instant's day in Beijing, in the form that a date picker shows. */
export function toBeijingCalendarDate(value: Instant | null | undefined): Date | undefined {
  const local = toBeijingDateTimeLocal(new Date(value ?? ''));
  const [year, month, day] = local.split(/[-T]/).map(Number);
  return local ? new Date(year, month - 1, day) : undefined;
}

/** How many minutes before the start; with a "+" in front, how many after it. */
export function minutesToStartText(at: Instant, start: Instant): string {
  const minutes = Math.round((new Date(start).getTime() - new Date(at).getTime()) / 60_000);
  if (Number.isNaN(minutes)) return '--';
  return minutes >= 0 ? String(minutes) : `+${-minutes}`;
}

export function deadlineTitle(label: string, at: Instant, start: Instant): string {
  const minutes = minutesToStartText(at, start);
  if (minutes === '--') return `${label}待同步`;
  const distance = minutes.startsWith('+') ? `开始后 ${minutes.slice(1)} 分钟` : `距开始 ${minutes} 分钟`;
  return `${label}：${distance}（${formatBeijingTime(at)}）`;
}
