import { dateFormat } from '../../base/Utils/timeText';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** The service's time, or nothing for what can't be read. Without an offset in ISO form it is a local time. */
export function parseMomentTime(text: string): Date | undefined {
  const isISO = /^\d{4}-\d{2}-\d{2}T/.test(text);
  const time = new Date(isISO ? text : text.replace(/\s*\+.*$/s, '').replace(' ', 'T'));
  return text && !Number.isNaN(time.getTime()) ? time : undefined;
}

export function formatMomentRelativeTime(time: Date, now = new Date()): string {
  const age = now.getTime() - time.getTime();
  if (age < MINUTE) return '刚刚';
  if (age < HOUR) return `${Math.floor(age / MINUTE)}分钟前`;
  if (age < DAY) return `${Math.floor(age / HOUR)}小时前`;
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  if (time.toDateString() === yesterday.toDateString()) return '昨天';
  return dateFormat(time, time.getFullYear() === now.getFullYear() ? 'M月d日' : 'yyyy年M月d日');
}

/** How long ago a moment was published, or what the service says where that can't be told. */
export function formatMomentTimeOrRaw(text: string): string {
  const time = parseMomentTime(text);
  return time ? formatMomentRelativeTime(time) : text;
}

export function formatMomentFullTime(text: string): string {
  const time = parseMomentTime(text);
  return time ? dateFormat(time, 'yyyy年 M月 d日 hh:mm') : text;
}

export function formatNoticeEpochTime(seconds: number): string {
  const time = new Date(seconds * 1000);
  return seconds && !Number.isNaN(time.getTime()) ? formatMomentRelativeTime(time) : '';
}
