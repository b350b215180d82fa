/*
 * Checks how schedules become hourly rounds and how a round's deadlines follow from the hall's
 * rules. Times are given as Beijing clock times in November 2026, and rounds are compared as short
 * strings: `21#2a` is the round at 21:00, second of its occurrence, hosted by `a`.
 */
import { expect, it } from 'vitest';
import { defaultHall } from './defaults.ts';
import { beijingDay, iso, occurrenceOn, roundsBetween, timesOf } from './rounds.ts';
import type { Schedule } from './rows.ts';

const at = (clock: string, day = '02') => Date.parse(`2026-11-${day}T${clock}:00+08:00`);
const schedule = (schedule_id: string, from: number, to: number, host = 'a', since = 0): Schedule => ({
  schedule_id,
  group_no: 'g',
  version: '1',
  gear_type: 'normal',
  start_minute: from * 60,
  end_minute: to * 60,
  host_uids: [host],
  fixed_member_uids: [],
  since,
});
/** Hour and host of each round between two times, in Beijing. */
const rounds = (
  schedules: Schedule[],
  from: number,
  to: number,
  kept: Parameters<typeof roundsBetween>[1] = [],
) =>
  roundsBetween(schedules, kept, from, to).map(
    ({ start, index, occurrence }) =>
      `${new Date(start + 8 * 3_600_000).getUTCHours()}#${index}${occurrence.host_uids[0]}`,
  );

// An index counts from the start of the occurrence, not of the query. From 8 to 8 is 24 hours, so
// 06:00 is number 23 of the day before; an hour cut off by `since` still uses up its number.
it.each<[string, Schedule[], string, string, string[]]>([
  ['an evening', [schedule('s', 20, 22)], '19:00', '23:00', ['20#1a', '21#2a']],
  ['a night that began yesterday', [schedule('s', 23, 2)], '00:30', '02:30', ['0#2a', '1#3a']],
  ['a whole day', [schedule('s', 8, 8)], '06:00', '10:00', ['6#23a', '7#24a', '8#1a', '9#2a']],
  ['midnight as an end', [schedule('s', 22, 0)], '21:00', '23:59', ['22#1a', '23#2a']],
  [
    'hours before the schedule was made',
    [schedule('s', 20, 23, 'a', at('20:30'))],
    '20:00',
    '23:00',
    ['21#2a', '22#3a'],
  ],
])('rounds of %s', (_name, schedules, from, to, expected) => {
  expect(rounds(schedules, at(from), at(to))).toEqual(expected);
});

it('a day that was kept goes before what follows from the changed schedule', () => {
  const before = schedule('s', 22, 2, 'old');
  // The kept day runs from 22:00 to 02:00, so it takes 00:00 and 01:00 from the new schedule,
  // whose first round left is its third.
  const kept = occurrenceOn(before, beijingDay(at('22:00')));
  const after = schedule('s', 0, 4, 'new', at('00:00', '03'));
  expect(rounds([after], at('23:00'), at('03:30', '03'), [kept])).toEqual([
    '23#2old',
    '0#3old',
    '1#4old',
    '2#3new',
    '3#4new',
  ]);
});

it('works out the times of a round from the rules', () => {
  const { publish_insert, repair_queue } = defaultHall('g');
  const rules = {
    publish_insert: {
      ...publish_insert,
      publish_start_minute: 48,
      publish_end_minute: 12,
      insert_deadline_minute: 30,
    },
    repair_queue: { ...repair_queue, repair_limit_enabled: true, repair_deadline_minute: 15 },
  };
  // Relies on the order in which `timesOf` lists its fields. A null would show as 08:00, so the
  // last check looks at `insert` directly.
  const clocks = (shift: number) =>
    Object.values(timesOf(at('13:00'), rules, shift)).map((time) =>
      iso((time ?? 0) + 8 * 3_600_000).slice(11, 16),
    );
  // Sign-up opens at 12:00 plus 48 minutes; 12 more give the close at 13:00, and 30 from the
  // opening give 13:18.
  expect(clocks(0)).toEqual(['12:48', '13:00', '13:18', '13:50', '13:15', '13:10', '13:10', '13:50']);
  // What counts from the hour itself stays.
  expect(clocks(300_000)).toEqual(['12:53', '13:05', '13:23', '13:55', '13:15', '13:10', '13:10', '13:55']);
  const off = { ...rules, publish_insert: { ...rules.publish_insert, insert_enabled: false } };
  expect(timesOf(at('13:00'), off).insert).toBeNull();
});
