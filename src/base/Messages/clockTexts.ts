import { dateFormat, padTwoDigits } from '../Utils/timeText';

/** "HH:mm" of a time in seconds. */
export function clockText(seconds: number): string {
  return dateFormat(new Date(seconds * 1000), 'hh:mm');
}

/** The text of a date row: as much of the date as differs from now. */
export function dateRowText(seconds: number, now = new Date()): string {
  const date = new Date(seconds * 1000);
  if (date.toDateString() === now.toDateString()) return dateFormat(date, 'hh:mm');
  const thisYear = date.getFullYear() === now.getFullYear();
  return dateFormat(date, thisYear ? 'MM月dd日 hh:mm' : 'yyyy年MM月dd日 hh:mm');
}

/** "mm:ss" of a length in seconds; a part of a second is left out. */
export function lengthText(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds)) || 0;
  return `${padTwoDigits(Math.floor(whole / 60))}:${padTwoDigits(whole % 60)}`;
}

/** As `lengthText`, counting a begun second as a whole one. */
export function formatSecond(seconds: number): string {
  return lengthText(Math.ceil(seconds));
}
