/*
 * Checks the calendar rules behind finance reports: which texts count as days, how long and how
 * late a range may be, and where settlement periods begin and end in Beijing time. Days such as
 * today are passed in, so no result depends on the clock.
 */
import { describe, expect, test } from 'vitest';
import {
  beijingInputToIso,
  formatBeijingTimestamp,
  isValidCalendarDate,
  nextMonthStart,
  settlementPeriodEnd,
  settlementPeriodStart,
  shiftMonth,
  validateFinanceDateRange,
} from './periods';

test.each([
  ['2024-02-29', true],
  ['2026-02-29', false],
  ['0000-01-01', false],
  ['2026-2-1', false],
])('%s is a day: %s', (text, valid) => {
  expect(isValidCalendarDate(text)).toBe(valid);
});

test('months go over the turn of the year', () => {
  expect(nextMonthStart('2025-12-15')).toBe('2026-01-01');
  expect(shiftMonth('2026-01', -1)).toBe('2025-12');
});

// 2024 is a leap year, so from one 1 January to the next is exactly 366 days and passes. One day
// more breaks both the length and the month limit, and the length message wins because it is
// checked first.
describe('the range that a report covers', () => {
  test.each([
    ['2024-01-01', '2025-01-01', '2024-12-31', ''],
    ['2024-01-01', '2025-01-02', '2024-12-31', '单次报表最多查询 366 天，请缩小范围'],
    ['2024-06-01', '2024-06-01', '2024-06-15', '结束日期必须晚于开始日期（结束日不包含）'],
    ['2024-02-30', '2024-03-01', '2024-06-15', '请选择有效的上海归属日期范围'],
    ['2024-06-01', '2024-07-01', '2024-06-15', ''],
    ['2024-06-01', '2024-07-02', '2024-06-15', '结束日期最多选择本月最后一天'],
    ['2024-06-16', '2024-06-20', '2024-06-15', '开始日期不能晚于北京时间今天'],
  ])('%s to %s on %s', (start, end, today, message) => {
    expect(validateFinanceDateRange(start, end, today)).toBe(message);
  });
});

// 24:00 is read as midnight of the next day, so it no longer matches its own text and is refused.
test.each([
  ['2026-10-17T00:30', '2026-10-16T16:30:00.000Z'],
  ['2026-02-30T10:00', ''],
  ['2026-10-17T24:00', ''],
  ['2026-10-17', ''],
])('%s in Beijing is %s', (input, instant) => {
  expect(beijingInputToIso(input)).toBe(instant);
});

test.each([
  ['2026-10-16T16:30:05.500Z', '2026/10/17 00:30:05.5'],
  ['2026-10-16T16:30:05Z', '2026/10/17 00:30:05'],
])('%s reads %s', (instant, text) => {
  expect(formatBeijingTimestamp(instant)).toBe(text);
});

// Sunday 18 October is (0 - 1 + 7) % 7 = 6 days into a week that begins on Monday, hence the 12th.
test.each([
  // A Sunday and a Wednesday.
  ['weekly_monday', '2026-10-18T23:59+08:00', '2026-10-12', '2026-10-19'],
  ['weekly_wednesday', '2026-10-14T00:00+08:00', '2026-10-14', '2026-10-21'],
  ['weekly_wednesday', '2026-10-13T23:59+08:00', '2026-10-07', '2026-10-14'],
  ['monthly', '2025-12-31T23:59+08:00', '2025-12-01', '2026-01-01'],
  ['daily', '2026-10-18T00:00+08:00', '2026-10-18', '2026-10-19'],
])('the %s period of %s', (cycle, instant, start, end) => {
  const begins = settlementPeriodStart(instant, cycle);
  expect(begins).toBe(Date.parse(`${start}T00:00+08:00`));
  expect(settlementPeriodEnd(begins, cycle)).toBe(Date.parse(`${end}T00:00+08:00`));
});
