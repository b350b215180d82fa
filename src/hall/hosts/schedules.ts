/*
 * Turns schedule times into minutes and back, checks a schedule form against the queue rules,
 * finds the hosts of running rounds and places the hour menu. Clock text is parsed to minutes of
 * the day, calculated with, and wrapped back into a day when printed. `scheduleFault` brings most
 * of this together: it takes the member limit, the duration and the last rule deadline from the
 * helpers and returns the first fault it meets. The functions keep no state between calls.
 */
import { padTwoDigits } from '../../base/Utils/timeText';
import type { NamedMember } from '../core/records/common';
import type { HallGearSchedule, HallGearType } from '../core/records/reports';
import type { HallCycleRuntimeContext, HallGear } from '../core/records/runtime';
import type { HallGroupSettings } from '../core/records/settings';
import { hasExplicitRuntimeBindings } from '../core/runtime/bindings';

const HOUR = 60;
const DAY = 24 * HOUR;

/** "HH:MM" of a minute of the day, also of one before or after it. */
export function minuteToClock(minute: number): string {
  // A remainder keeps the sign of its left side, so one `%` would leave -60 negative. Adding a day
  // and taking the remainder again gives 1380, or 23:00, and 1500 becomes 60, or 01:00.
  const inDay = ((minute % DAY) + DAY) % DAY;
  return `${padTwoDigits(Math.floor(inDay / HOUR))}:${padTwoDigits(inDay % HOUR)}`;
}

/**
 * Takes two-digit hours from 00 to 23, so "8:00", "24:00" and "" give undefined. Midnight is 0,
 * which is falsy: compare the result with undefined, not by truth.
 */
export function clockToMinute(clock: string): number | undefined {
  const [, hours, minutes] = /^([01]\d|2[0-3]):([0-5]\d)$/.exec(clock) ?? [];
  return hours === undefined ? undefined : Number(hours) * HOUR + Number(minutes);
}

/** From a time to the same one is a whole day. */
export function scheduleDurationMinutes(start: number, end: number): number {
  // An end that isn't later belongs to the next day: 1380 to 60 lasts 120 minutes, and 480 to 480
  // lasts 1440.
  return end > start ? end - start : DAY - start + end;
}

export interface ScheduleWindow {
  start: string;
  end: string;
}

/** The next whole hour in Beijing. */
export function defaultScheduleWindow(now = Date.now()): ScheduleWindow {
  // Counts whole hours since the epoch in UTC, adds 8 for Beijing and 1 for the next hour. The
  // number isn't cut to one day, as `minuteToClock` wraps it: at 23:40 the window is 00:00 to
  // 01:00. Exactly on an hour it still moves on to the following one.
  const next = Math.floor(now / 3_600_000) + 8 + 1;
  return { start: minuteToClock(next * HOUR), end: minuteToClock((next + 1) * HOUR) };
}

/** A day has its hours 1 to 24 here. */
export const SCHEDULE_HOUR_OPTIONS = Array.from({ length: 24 }, (_, index) => ({
  label: String(index + 1),
  clock: minuteToClock((index + 1) * HOUR),
}));

/**
 * Midnight gets the label "24", because the last option's minute 1440 wraps to "00:00". A clock
 * off the hour, such as "09:30", has no option and comes back as it is.
 */
export function hourLabelOfClock(clock: string): string {
  return SCHEDULE_HOUR_OPTIONS.find((option) => option.clock === clock)?.label ?? clock;
}

export function scheduleWindowText({ start_minute, end_minute }: HallGearSchedule): string {
  return `${minuteToClock(start_minute)}-${minuteToClock(end_minute)}`;
}

export const gearTypeNames: Record<HallGearType, string> = { normal: '普通档', overnight: '连档' };

/**
 * Sorts a copy, so the caller's array keeps its order. The id settles schedules with equal times,
 * which keeps their order independent of how they arrived.
 */
export function sortedSchedules(schedules: HallGearSchedule[]): HallGearSchedule[] {
  return schedules.toSorted(
    (a, b) =>
      a.start_minute - b.start_minute ||
      a.end_minute - b.end_minute ||
      (a.schedule_id < b.schedule_id ? -1 : 1),
  );
}

/** How many fixed members the rules let in; 0 while they aren't known. */
export function fixedMemberLimit(settings: HallGroupSettings | undefined): number {
  // A missing size has to become NaN here: `Number(null)` would be 0, which the next line would
  // raise to 1 as if the rules were known.
  const size = Number(settings?.queue?.repair_queue?.queue_size ?? Number.NaN);
  // Known sizes are cut to whole numbers and held between 1 and 100, so 0 becomes 1, 3.7 becomes 3
  // and 500 becomes 100. That leaves 0 free to mean unknown.
  return Number.isFinite(size) ? Math.min(Math.max(Math.trunc(size), 1), 100) : 0;
}

/** How many minutes after the start the last rule of the day has closed. */
export function latestRuleDeadlineMinute({ queue }: HallGroupSettings): number {
  const { publish_insert: publish, repair_queue: repair, other } = queue;
  // Publishing times are counted from one hour before the schedule starts, the other deadlines
  // from the start itself. A publish start of 0 with an end of 30 therefore closes at -30, half an
  // hour before the start.
  const open = publish.publish_start_minute - HOUR;
  const deadlines = [
    open + publish.publish_end_minute,
    publish.insert_enabled ? open + publish.insert_deadline_minute : 0,
    repair.repair_limit_enabled ? repair.repair_deadline_minute : 0,
    repair.task_cancel_minute,
    repair.normal_cancel_minute,
    other.buy8_enabled ? other.buy8_deadline_minute : 0,
    other.buy9_enabled ? other.buy9_deadline_minute : 0,
  ];
  // One undefined or NaN among the values would make the whole maximum NaN, so such values are
  // dropped first. The leading 0 is the result when no rule reaches past the start.
  return Math.max(0, ...deadlines.filter((minute) => Number.isFinite(minute)));
}

/** When jumping the queue ends for a schedule, or "" when nobody can. */
export function insertDeadlineText({ queue }: HallGroupSettings, startClock: string): string {
  const { insert_enabled, insert_deadline_minute, publish_start_minute } = queue.publish_insert;
  const start = clockToMinute(startClock);
  if (!insert_enabled || !Number.isFinite(insert_deadline_minute) || start === undefined) return '';
  // Uses the same hour's lead as `latestRuleDeadlineMinute`, but on the clock: for a start at
  // 00:00, 0 + 0 - 60 + 30 = -30 prints as 23:30 with the mark of the previous day. The unwrapped
  // minute must be kept for that mark, since the clock text no longer shows the day.
  const minute = start + publish_start_minute - HOUR + insert_deadline_minute;
  return minuteToClock(minute) + (minute < 0 ? '（前一日）' : minute >= DAY ? '（次日）' : '');
}

/**
 * `hosts` and `fixed` hold uids, and one uid may not be in both. The clocks can be empty while
 * nothing is chosen.
 */
export interface ScheduleForm extends ScheduleWindow {
  type: HallGearType;
  hosts: string[];
  fixed: string[];
}

/** Why the form can't go on from this step, or "". The first step only sets the time. */
export function scheduleFault(
  step: 'time' | 'create' | 'update',
  { start, end, hosts, fixed }: ScheduleForm,
  settings: HallGroupSettings | undefined,
): string {
  const setsPeople = step !== 'time';
  const limit = fixedMemberLimit(settings);
  // Must come before the rules are read below. A limit of 0 stops the steps that set people, while
  // the time step goes on, as it doesn't use the limit.
  if (!settings) return setsPeople ? '排麦规则尚未加载完成' : '排档设置尚未加载完成';
  if (setsPeople && !limit) return '排麦规则尚未加载完成';
  if (setsPeople && !hosts.length) return '请至少选择1位主持人';
  const [from, to] = [clockToMinute(start), clockToMinute(end)];
  if (from === undefined || to === undefined) return '请选择完整的开始时间和结束时间';
  if (from % HOUR || to % HOUR) return '排档开始和结束时间必须为整点';
  const latest = latestRuleDeadlineMinute(settings);
  // A deadline exactly at the end is accepted. With 20:00 to 22:00 the duration is 120, so a
  // latest of 150 is refused.
  if (latest > scheduleDurationMinutes(from, to)) {
    return `结束时间不能早于最晚规则截止（档期开始后 ${latest} 分钟）`;
  }
  if (!setsPeople) return '';
  if (fixed.length > limit) return `固定档成员不能超过排麦规则人数 ${limit}`;
  return hosts.some((uid) => fixed.includes(uid)) ? '主持人不能同时是固定档成员' : '';
}

/** Who hosts what runs now or opens next. Throws while the service isn't sure. */
export function runtimeHosts(
  context: HallCycleRuntimeContext | undefined,
  gear: HallGear | null | undefined,
): NamedMember[] {
  // Explicit bindings decide alone, and the gear isn't looked at. Serving hosts come before
  // booking hosts, a null binding is skipped, and one incomplete binding fails the whole lookup.
  if (context && hasExplicitRuntimeBindings(context)) {
    const bindings = [context.serving_binding, context.booking_binding].filter((one) => !!one);
    return bindings.flatMap(({ occurrence }) => {
      if (!occurrence?.occurrence_id || !occurrence.version || !Array.isArray(occurrence.hosts)) {
        throw new Error('运行场次主持数据尚未同步完成，请稍后重试');
      }
      return occurrence.hosts;
    });
  }
  // Without explicit bindings the round must be clear from the ids: equal ones collapse in the set
  // and missing ones are dropped. Two different ids throw, and so does a single id that differs
  // from the gear's session. With no id at all there is nothing to compare, and the gear's own
  // hosts are used.
  const { occurrence, serving_segment, booking_segment } = context ?? {};
  const ids = new Set(
    [occurrence, serving_segment, booking_segment].map((one) => one?.occurrence_id).filter(Boolean),
  );
  const isOther = ids.size === 1 && gear?.session_id && !ids.has(gear.session_id);
  if (ids.size > 1 || isOther) {
    throw new Error('当前服务场次与排麦场次不同，旧运行态无法安全设置主持人，请刷新后再试');
  }
  if (!gear) return [];
  if (!gear.session_id) throw new Error('运行场次 ID 尚未同步完成，请稍后重试');
  return gear.hosts ?? [];
}

const MENU_HEIGHT = 807;
const MENU_WIDTH = 100;
const MARGIN = 16;

/** The hours beside their button: all of them where the window is high enough. */
export function hourMenuPlace(
  button: { top: number; bottom: number; left: number; right: number },
  side: 'start' | 'end',
  view: { width: number; height: number },
): { top: number; left: number; maxHeight: number } {
  // The floor of 33 leaves a height of 1 after both margins, even in a tiny window.
  const maxHeight = Math.min(MENU_HEIGHT, Math.max(view.height, 33) - 2 * MARGIN);
  // The margin is applied last, so it wins when `most` is smaller. For the left side the width
  // floor of 132 gives 132 - 16 - 100 = 16, exactly the margin.
  const within = (value: number, most: number) => Math.max(MARGIN, Math.min(value, most));
  return {
    maxHeight,
    top: within((button.top + button.bottom - maxHeight) / 2, view.height - MARGIN - maxHeight),
    left: within(
      side === 'start' ? button.left : button.right - MENU_WIDTH,
      Math.max(view.width, 132) - MARGIN - MENU_WIDTH,
    ),
  };
}
