import type { Hall, Occurrence, Schedule } from './rows.ts';

export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;
/** Beijing's days begin so much before those of UTC. */
const BEIJING = 8 * HOUR;

export const beijingDay = (at: number) => Math.floor((at + BEIJING) / DAY);
export const dayStart = (day: number) => day * DAY - BEIJING;

export const iso = (at: number) => new Date(at).toISOString();

/** The hour of a round; facts name it as their slot. */
export const segmentID = (cycleID: string) => `slot_${cycleID}`;

/** One hour of hosting, for which people sign up. */
export interface Round {
  cycle_id: string;
  /** Counts from 1 within the occurrence. */
  index: number;
  start: number;
  end: number;
  occurrence: Occurrence;
}

/** A schedule ends at or before its start on the next day. */
export function lengthOf({
  start_minute,
  end_minute,
}: Pick<Schedule, 'start_minute' | 'end_minute'>): number {
  const minutes = end_minute - start_minute;
  return (minutes > 0 ? minutes : minutes + 1440) * MINUTE;
}

export function occurrenceOn(schedule: Schedule, day: number): Occurrence {
  const { schedule_id, group_no, version, host_uids, fixed_member_uids, since } = schedule;
  const start = dayStart(day) + schedule.start_minute * MINUTE;
  const date = new Date(day * DAY).toISOString().slice(0, 10).replaceAll('-', '');
  return {
    occurrence_id: `${schedule_id}_${date}`,
    schedule_id,
    group_no,
    version,
    start,
    end: start + lengthOf(schedule),
    since,
    host_uids,
    fixed_member_uids,
  };
}

export function roundsOfOccurrence(occurrence: Occurrence): Round[] {
  const { occurrence_id, start, end, since } = occurrence;
  return Array.from({ length: Math.floor((end - start) / HOUR) }, (_, index) => ({
    cycle_id: `${occurrence_id}_${index + 1}`,
    index: index + 1,
    start: start + index * HOUR,
    end: start + (index + 1) * HOUR,
    occurrence,
  })).filter((round) => round.start >= since);
}

/**
 * All rounds that touch the time from `from` to `to`, in order. An hour is served once: what was kept of a
 * changed schedule goes before what follows from the new one.
 */
export function roundsBetween(schedules: Schedule[], kept: Occurrence[], from: number, to: number): Round[] {
  const days = Array.from(
    { length: beijingDay(to) - beijingDay(from) + 2 },
    (_, index) => beijingDay(from) - 1 + index,
  );
  // A hall keeps some for each change of its schedules, and is asked for its rounds all the time.
  const recent = kept.filter(({ start }) => start >= dayStart(days[0]!));
  const known = new Set(recent.map(({ occurrence_id }) => occurrence_id));
  const occurrences = [
    ...recent,
    ...schedules
      .flatMap((schedule) => days.map((day) => occurrenceOn(schedule, day)))
      .filter(({ occurrence_id }) => !known.has(occurrence_id)),
  ];
  const taken: Round[] = [];
  for (const round of occurrences.flatMap(roundsOfOccurrence)) {
    const touches = round.start < to && round.end > from;
    if (touches && !taken.some((one) => one.start < round.end && one.end > round.start)) taken.push(round);
  }
  return taken.sort((a, b) => a.start - b.start);
}

export interface RoundTimes {
  open: number;
  close: number;
  insert: number | null;
  repairClose: number;
  repairTask: number | null;
  taskCancel: number;
  normalCancel: number;
  taskUpdate: number;
}

/** Sign-up opens in the hour before. `shift`: by how much it was put off. */
export function timesOf(
  start: number,
  hall: Pick<Hall, 'publish_insert' | 'repair_queue'>,
  shift = 0,
): RoundTimes {
  const { publish_insert, repair_queue } = hall;
  const minutes = (count: number) => count * MINUTE;
  const open = start - HOUR + minutes(publish_insert.publish_start_minute);
  const close = open + minutes(publish_insert.publish_end_minute);
  const insert = publish_insert.insert_enabled
    ? open + minutes(publish_insert.insert_deadline_minute) + shift
    : null;
  // A little before the end, or nobody could ever begin the sign-up anew.
  const repairClose = Math.max(start + 50 * MINUTE, close) + shift;
  return {
    open: open + shift,
    close: close + shift,
    insert,
    repairClose,
    repairTask: repair_queue.repair_limit_enabled
      ? start + minutes(repair_queue.repair_deadline_minute)
      : null,
    taskCancel: start + minutes(repair_queue.task_cancel_minute),
    normalCancel: start + minutes(repair_queue.normal_cancel_minute),
    taskUpdate: Math.max(repairClose, insert ?? 0),
  };
}
