/*
 * Checks how instants turn into Beijing's days and clock times and back, and the calendar steps,
 * ranges and presets built on them. The first group repeats its checks under three computer time
 * zones, since results must not depend on where the computer stands. The later tests cover texts
 * that are no time, deadlines around a start, and period presets, and run in the machine's own
 * zone.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import {
  beijingMidnightOf,
  deadlineTitle,
  formatBeijingDate,
  formatBeijingDateTime,
  formatBeijingSeconds,
  formatBeijingTime,
  formatBeijingTimeRange,
  minutesToStartText,
  toBeijingCalendarDate,
  toBeijingDateTimeLocal,
} from './beijingTime';
import {
  addMonths,
  addShanghaiDays,
  buildMonthGrid,
  calendarMonthOf,
  dateTimeRangeToInstants,
  type PeriodPreset,
  presetDateRange,
  shanghaiToday,
} from './calendar';

afterEach(() => {
  // Without this the zone stubbed by one test would still hold in the next.
  vi.unstubAllEnvs();
});

// One zone before Beijing's, one behind it; both have summer time.
describe.each(['America/Los_Angeles', 'Pacific/Auckland', 'Asia/Shanghai'])('on a computer in %s', (zone) => {
  const there = (name: string, check: () => void) =>
    test(name, () => {
      // Stubbed inside the test, because the body of a describe block runs earlier, while tests
      // are being collected.
      vi.stubEnv('TZ', zone);
      // Proves that the stub took effect; otherwise all three runs could pass in the machine's own
      // zone.
      expect(Intl.DateTimeFormat().resolvedOptions().timeZone).toBe(zone);
      check();
    });

  there('an instant is shown in Beijing time', () => {
    // 16:30 UTC plus 8 hours is 00:30 of the next day, so a missing shift would show in the date
    // as well as in the time.
    const instant = '2024-03-01T16:30:00Z';
    expect(toBeijingDateTimeLocal(new Date(instant))).toBe('2024-03-02T00:30');
    expect(formatBeijingDateTime(new Date(instant))).toBe('2024/03/02 00:30');
    // The fraction is cut off, not rounded: 5.9 seconds stay 05.
    expect(formatBeijingSeconds('2024-03-01T16:30:05.9Z')).toBe('2024-03-02 00:30:05');
    expect(formatBeijingDate(instant)).toBe('2024-03-02');
    expect(formatBeijingTimeRange(instant, '2024-03-01T17:30:00Z')).toBe('00:30-01:30');
  });

  there('a picked day and its beginning in Beijing lead to each other', () => {
    // Months count from 0, so these are days in March, September and November. 10 March and 3
    // November are clock changes in Los Angeles, 29 September is one in Auckland.
    for (const [month, day] of [
      [2, 2],
      [2, 10],
      [8, 29],
      [10, 3],
    ]) {
      const picked = new Date(2024, month, day);
      const midnight = beijingMidnightOf(picked);
      // Midnight in Beijing is 16:00 UTC of the day before.
      expect(midnight.toISOString().slice(10)).toBe('T16:00:00.000Z');
      expect(toBeijingCalendarDate(midnight)).toEqual(picked);
    }
  });

  there('days and months are stepped by the calendar', () => {
    expect(addShanghaiDays('2024-02-28', 1)).toBe('2024-02-29');
    expect(addShanghaiDays('2024-03-01', -1)).toBe('2024-02-29');
    expect([addMonths('2024-01', -1), addMonths('2024-12', 1)]).toEqual(['2023-12', '2025-01']);
    // Cells 0 and 41 are the first and last of the six weeks. 1 February 2024 is a Thursday, so
    // the grid begins four days earlier, on 28 January.
    const ends = (month: string) => [buildMonthGrid(month)[0], buildMonthGrid(month)[41]];
    expect(ends('2024-02')).toEqual([
      { value: '2024-01-28', day: 28, inMonth: false },
      { value: '2024-03-09', day: 9, inMonth: false },
    ]);
    // This month begins on a Sunday, so no days of the month before lead it.
    expect(ends('2024-09').map(({ value }) => value)).toEqual(['2024-09-01', '2024-10-12']);
  });

  there('a picked range becomes instants', () => {
    const range = (...picked: [string, string, string, string]) =>
      Object.values(dateTimeRangeToInstants(...picked));
    // An end of 23:59 is moved on by a minute to take in the whole day: midnight after 7 May in
    // Beijing is 16:00 UTC on 7 May.
    expect(range('2024-05-01', '2024-05-07', '00:00', '23:59')).toEqual([
      '2024-04-30T16:00:00.000Z',
      '2024-05-07T16:00:00.000Z',
    ]);
    const oneDay = (start: string, end: string) => range('2024-05-01', '2024-05-01', start, end)[1];
    // 02:00 lies before 22:00, so the end moves to 2 May in Beijing, which is 18:00 UTC on 1 May.
    expect(oneDay('22:00', '02:00')).toBe('2024-05-01T18:00:00.000Z');
    // Equal times don't move the end to the next day; the range is empty.
    expect(oneDay('10:00', '10:00')).toBe('2024-05-01T02:00:00.000Z');
    expect(() => range('', '2024-05-01', '00:00', '01:00')).toThrow();
  });
});

test('what is no time stays, or gives its fallback', () => {
  expect([formatBeijingDate('待定'), formatBeijingDate(null, '--'), formatBeijingDate('')]).toEqual([
    '待定',
    '--',
    '',
  ]);
  // The number 0 counts as no time here, because the check is for a falsy value.
  expect([formatBeijingTime(''), formatBeijingTime('待定'), formatBeijingTime(0)]).toEqual([
    '--:--',
    '--:--',
    '--:--',
  ]);
  expect(formatBeijingSeconds('待定')).toBe('');
  expect([toBeijingCalendarDate('2024-13-45'), toBeijingCalendarDate(null)]).toEqual([undefined, undefined]);
  expect(calendarMonthOf('')).toBe(shanghaiToday().slice(0, 7));
});

// Math.round takes halves upwards: 90 seconds late is -1.5 minutes, which becomes -1 and reads
// '+1'. 20 seconds late rounds to zero and still reads as before the start.
test.each([
  ['2024-05-01T11:55:00Z', '5', '报名：距开始 5 分钟（19:55）'],
  ['2024-05-01T12:00:20Z', '0', '报名：距开始 0 分钟（20:00）'],
  ['2024-05-01T12:01:30Z', '+1', '报名：开始后 1 分钟（20:01）'],
  ['2024-05-01T12:02:30Z', '+2', '报名：开始后 2 分钟（20:02）'],
  ['', '--', '报名待同步'],
])('a deadline at %j of a round that starts at 12:00', (at, minutes, title) => {
  expect(minutesToStartText(at, '2024-05-01T12:00:00Z')).toBe(minutes);
  expect(deadlineTitle('报名', at, '2024-05-01T12:00:00Z')).toBe(title);
});

// A Sunday, a Monday and the first day of a year.
test.each<[PeriodPreset, string, string, string]>([
  ['today', '2024-05-05', '2024-05-05', '2024-05-05'],
  ['yesterday', '2024-03-01', '2024-02-29', '2024-02-29'],
  ['week', '2024-05-05', '2024-04-29', '2024-05-05'],
  ['week', '2024-05-06', '2024-05-06', '2024-05-06'],
  ['lastWeek', '2024-05-06', '2024-04-29', '2024-05-05'],
  ['month', '2024-05-05', '2024-05-01', '2024-05-05'],
  ['lastMonth', '2025-01-01', '2024-12-01', '2024-12-31'],
])('%s of %s is from %s to %s', (preset, today, startDate, endDate) => {
  // The day is passed in, so the clock has no say. For Sunday 5 May the way back to Monday is (0 +
  // 6) % 7 = 6 days, to 29 April.
  expect(presetDateRange(preset, today)).toEqual({ startDate, endDate });
});
