/*
 * Checks the wording of ages against a fixed now, and how time texts are read, including those
 * that can't be.
 */
import { expect, it, test } from 'vitest';
import {
  formatMomentFullTime,
  formatMomentRelativeTime,
  formatMomentTimeOrRaw,
  formatNoticeEpochTime,
  parseMomentTime,
} from './times';

const now = new Date('2026-12-30T09:30:00');

// Below 24 hours the age decides, so 09:31 the day before is 23 hours ago, not yesterday; beyond
// that the calendar day does. A time ahead of now has a negative age and counts as just now.
it.each([
  ['2026-12-30T09:29:01', '刚刚'],
  ['2026-12-30T10:00:00', '刚刚'],
  ['2026-12-30T08:31:00', '59分钟前'],
  ['2026-12-30T08:29:00', '1小时前'],
  ['2026-12-29T09:31:00', '23小时前'],
  ['2026-12-29T08:30:00', '昨天'],
  ['2026-12-28T23:59:00', '12月28日'],
  ['2025-12-31T10:00:00', '2025年12月31日'],
])('%s was %s', (time, text) => {
  expect(formatMomentRelativeTime(new Date(time), now)).toBe(text);
});

test('times are read with their offset in ISO form, and as local ones otherwise', () => {
  expect(parseMomentTime('2024-05-01T10:00:00+08:00')?.toISOString()).toBe('2024-05-01T02:00:00.000Z');
  // The offset is cut off here, so the hour is 10 in whatever zone the test runs.
  expect(parseMomentTime('2024-05-01 10:00:00 +0800')?.getHours()).toBe(10);
  expect(formatMomentFullTime('2024-03-05T08:07:00')).toBe('2024年 3月 5日 08:07');
  for (const format of [formatMomentFullTime, formatMomentTimeOrRaw]) {
    expect([format('很久以前'), format('')]).toEqual(['很久以前', '']);
  }
  expect([formatNoticeEpochTime(0), formatNoticeEpochTime(Number.NaN)]).toEqual(['', '']);
});
