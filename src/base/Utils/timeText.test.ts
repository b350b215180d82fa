/*
 * Checks the short times of conversations at the edges where one wording gives way to the next,
 * and the pattern formatter beneath them. The clock is faked, since the function reads the current
 * time itself.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { dateFormat, getTimeStringAutoShort2 } from './timeText';

/**
 * A date and time without an offset is read as local time, so the rows hold in any time zone.
 */
const at = (text: string) => new Date(text).getTime();

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

describe('getTimeStringAutoShort2', () => {
  // Year and calendar day are decided before age: 15 seconds across midnight is already 昨天, and
  // across New Year a full date. An age of 59 seconds is 刚刚, 60 is a clock time. Exactly seven
  // days still gives the weekday, one second more the date.
  it.each([
    // now, time, short, with the hour
    ['2024-05-15T12:00:00', '2024-05-15T11:59:01', '刚刚', '刚刚'],
    ['2024-05-15T12:00:00', '2024-05-15T11:59:00', '11:59', '11:59'],
    ['2024-05-15T12:00:00', '2024-05-15T00:00:00', '00:00', '00:00'],
    ['2024-05-15T00:00:10', '2024-05-14T23:59:55', '昨天', '昨天 23:59'],
    ['2024-05-15T12:00:00', '2024-05-13T08:05:00', '前天', '前天 08:05'],
    ['2024-05-15T12:00:00', '2024-05-12T08:05:00', '星期日', '星期日 08:05'],
    ['2024-05-15T12:00:00', '2024-05-08T12:00:00', '星期三', '星期三 12:00'],
    ['2024-05-15T12:00:00', '2024-05-08T11:59:59', '2024/5/8', '2024/5/8 11:59'],
    ['2024-03-01T09:00:00', '2024-02-29T09:00:00', '昨天', '昨天 09:00'],
    ['2025-01-01T00:00:10', '2024-12-31T23:59:55', '2024/12/31', '2024/12/31 23:59'],
  ])('at %s shows %s as %s', (now, time, short, withTime) => {
    vi.setSystemTime(at(now));
    expect(getTimeStringAutoShort2(at(time))).toBe(short);
    expect(getTimeStringAutoShort2(at(time), true)).toBe(withTime);
  });
});

describe('dateFormat', () => {
  it.each([
    ['hh:mm', '15:04'],
    ['yyyy/M/d', '2024/3/9'],
    ['yyyy-MM-dd', '2024-03-09'],
  ])('formats %s', (pattern, text) => {
    // Months count from 0 here, so 2 is March.
    expect(dateFormat(new Date(2024, 2, 9, 15, 4, 5), pattern)).toBe(text);
  });
});
