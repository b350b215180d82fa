import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import type { HallGearChange, HallGearPlan, HallGearSchedule } from '../../src/hall/core/records/reports.ts';
import type { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import { expectVersion } from '../http/versions.ts';
import { SYSTEM_UID } from '../im/Events.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { invalid } from './access.ts';
import { replan } from './clock.ts';
import { cycleOf, nextRound, placesOf, standbyOf } from './lookups.ts';
import { PlaceList } from './PlaceList.ts';
import {
  beijingDay,
  dayStart,
  HOUR,
  lengthOf,
  MINUTE,
  occurrenceOn,
  type Round,
  roundsBetween,
} from './rounds.ts';
import { hallRows, type Schedule } from './rows.ts';
import { hallOf } from './settings.ts';
import { tell } from './signals.ts';

const DAY_MINUTES = 1440;
const MOST_HOSTS = 2;

export function scheduleView({ group_no: _group, since: _since, ...schedule }: Schedule): HallGearSchedule {
  return schedule;
}

export const schedulesOf = (store: Store, groupNo: string) =>
  hallRows(store)
    .by.schedules.of(groupNo)
    .sort((a, b) => a.start_minute - b.start_minute);

const clockText = (minute: number) =>
  `${String(Math.floor(minute / 60)).padStart(2, '0')}:${String(minute % 60).padStart(2, '0')}`;

/** The hours of the day that a schedule covers, as minutes at which they begin. */
function hoursOf(plan: Pick<Schedule, 'start_minute' | 'end_minute'>): number[] {
  return Array.from(
    { length: lengthOf(plan) / (60 * MINUTE) },
    (_, index) => (plan.start_minute + index * 60) % DAY_MINUTES,
  );
}

function planIn(
  store: Store,
  groupNo: string,
  fields: Fields<Partial<HallGearPlan>>,
  before?: Schedule,
): HallGearPlan {
  const minute = (name: 'start_minute' | 'end_minute') => {
    const value = fields.int(name, before?.[name]);
    if (value < 0 || value >= DAY_MINUTES || value % 60) throw invalid('排档开始和结束时间必须为整点');
    return value;
  };
  const gear_type = fields.text('gear_type', before?.gear_type ?? 'normal');
  if (gear_type !== 'normal' && gear_type !== 'overnight') throw invalid('请选择排档类型');
  const host_uids = fields.texts('host_uids');
  const fixed_member_uids = fields.has('fixed_member_uids') ? fields.texts('fixed_member_uids') : [];
  const plan: HallGearPlan = {
    gear_type,
    start_minute: minute('start_minute'),
    end_minute: minute('end_minute'),
    host_uids,
    fixed_member_uids,
  };
  if (!host_uids.length) throw invalid('请至少选择1位主持人');
  if (host_uids.length > MOST_HOSTS) throw invalid(`主持人最多选择${MOST_HOSTS}人`);
  // Whoever has left the group since hinders no other change.
  const known = [...(before?.host_uids ?? []), ...(before?.fixed_member_uids ?? [])];
  const isThere = (uid: string) => known.includes(uid) || store.isMember(groupNo, uid);
  if (![...host_uids, ...fixed_member_uids].every(isThere)) throw invalid('所选成员已不在群聊中');
  if (host_uids.some((uid) => fixed_member_uids.includes(uid))) throw invalid('主持人不能同时是固定档成员');
  const { queue_size } = hallOf(store, groupNo).repair_queue;
  if (fixed_member_uids.length > queue_size) throw invalid(`固定档成员不能超过排麦规则人数 ${queue_size}`);
  const taken = schedulesOf(store, groupNo).find(
    (other) =>
      other.schedule_id !== before?.schedule_id &&
      hoursOf(other).some((hour) => hoursOf(plan).includes(hour)),
  );
  if (taken) {
    const window = `${clockText(taken.start_minute)}-${clockText(taken.end_minute)}`;
    throw invalid(`时间段与已有的 ${window} 固定排档重叠`);
  }
  return plan;
}

export function createSchedule(
  service: Service,
  groupNo: string,
  fields: Fields<HallGearPlan>,
): HallGearSchedule {
  const { store, clock } = service;
  const plan = planIn(store, groupNo, fields);
  const version = String(store.next());
  const schedule_id = `schedule_${version}`;
  const schedule = { ...plan, schedule_id, group_no: groupNo, version, since: clock.now() };
  const next = nextRound(store, groupNo, clock.now());
  hallRows(store).schedules.put(schedule_id, schedule);
  changed(service, groupNo, next);
  return scheduleView(schedule);
}

/**
 * Whoever doesn't come to host is replaced by deleting the plan and adding another, in either order. An hour that the
 * deletion has left because people had signed up for it becomes one of the other plan: they keep their places.
 */
function takeOver({ store, clock }: Service, groupNo: string): void {
  const { schedules, occurrences, cycles, places, tasks, by } = hallRows(store);
  const left = nextRound(store, groupNo, clock.now());
  if (!left || schedules.get(left.occurrence.schedule_id)) return;
  const { occurrence_id } = left.occurrence;
  const others = by.occurrences.of(groupNo).filter((one) => one.occurrence_id !== occurrence_id);
  const [round] = roundsBetween(schedulesOf(store, groupNo), others, left.start, left.end);
  if (!round) return;
  occurrences.patch(occurrence_id, { end: left.start });
  const { cycle_id } = round;
  cycles.put(cycle_id, { ...cycleOf(store, left), cycle_id });
  for (const place of by.places.of(left.cycle_id)) {
    places.delete(place.membership_id);
    places.put(place.membership_id, { ...place, cycle_id });
  }
  for (const task of by.tasks.of(groupNo)) {
    if (task.cycle_id === left.cycle_id) tasks.patch(task.task_id, { cycle_id });
  }
}

function scheduleOf(store: Store, groupNo: string, id: string, version: unknown): Schedule {
  const schedule = hallRows(store).schedules.get(id);
  // Whoever still sees it has to read the list again, as after any change of somebody else's.
  if (schedule?.group_no !== groupNo) {
    throw new Refusal('固定排档已被删除', 409, { code: HallErrorCode.settingsConflict });
  }
  expectVersion(schedule, version, HallErrorCode.settingsConflict);
  return schedule;
}

export function changeSchedule(
  service: Service,
  groupNo: string,
  id: string,
  fields: Fields<HallGearChange>,
): HallGearSchedule {
  const { store, clock } = service;
  const before = scheduleOf(store, groupNo, id, fields.any('base_version'));
  const plan = planIn(store, groupNo, fields, before);
  const next = nextRound(store, groupNo, clock.now());
  keepBegun(service, before);
  const days = keepNight(service, before, plan) ? 2 : 1;
  const since = dayStart(beijingDay(clock.now()) + days);
  const schedule = hallRows(store).schedules.patch(id, { ...plan, since, version: String(store.next()) });
  changed(service, groupNo, next);
  return scheduleView(schedule);
}

/** The plan that an hour belongs to by now. */
function planOf(store: Store, groupNo: string, at: number): Schedule | undefined {
  const hour = Math.floor((at - dayStart(beijingDay(at))) / HOUR) * 60;
  return schedulesOf(store, groupNo).find((plan) => hoursOf(plan).includes(hour));
}

/**
 * What has begun keeps its hosts. Once all of them have left the group, it takes those who are planned by now: it would
 * have none, and nobody would be paid for it. Tells whether that has changed anything.
 */
function fillHosts({ store, clock }: Service, groupNo: string): boolean {
  const { occurrences, schedules, by } = hallRows(store);
  const now = clock.now();
  const isThere = (uid: string) => store.isMember(groupNo, uid);
  let isFilled = false;
  for (const { occurrence_id, schedule_id, start, end, host_uids } of by.occurrences.of(groupNo)) {
    if (end <= now || host_uids.some(isThere)) continue;
    const plan = schedules.get(schedule_id) ?? planOf(store, groupNo, Math.max(start, now));
    if (!plan?.host_uids.some(isThere)) continue;
    occurrences.patch(occurrence_id, { host_uids: plan.host_uids });
    isFilled = true;
  }
  return isFilled;
}

/** Somebody has come into the group or left it. */
export function replaceHosts(service: Service, groupNo: string): void {
  if (!fillHosts(service, groupNo)) return;
  freeHosts(service, groupNo);
  tell(service, groupNo, 'hallHostUpdated');
}

export function deleteSchedule(service: Service, groupNo: string, id: string, version: unknown): void {
  const { store, clock } = service;
  const schedule = scheduleOf(store, groupNo, id, version);
  const next = nextRound(store, groupNo, clock.now());
  keepBegun(service, schedule);
  keepNight(service, schedule);
  endSoon(service, schedule);
  hallRows(store).schedules.delete(id);
  changed(service, groupNo, next);
}

/**
 * Days that have begun keep their hours, also when these are over: the number of an hour that was served must
 * not come to stand for another one.
 */
function keepBegun({ store, clock }: Service, schedule: Schedule): void {
  const today = beijingDay(clock.now());
  const { occurrences } = hallRows(store);
  for (const day of [today - 1, today]) {
    const occurrence = occurrenceOn(schedule, day);
    const { occurrence_id } = occurrence;
    if (!occurrences.get(occurrence_id)) occurrences.put(occurrence_id, occurrence);
  }
}

/** After the running hour only one that people have signed up for is left: nobody is paid for an evening that is off. */
function endSoon(
  { store, clock }: Service,
  { schedule_id, group_no }: Pick<Schedule, 'schedule_id' | 'group_no'>,
): void {
  const { occurrences, by } = hallRows(store);
  const now = clock.now();
  const next = nextRound(store, group_no, now);
  const waiting = next ? [...placesOf(store, next.cycle_id), ...standbyOf(store, next.cycle_id)] : [];
  // A fixed member who has played a card, or stands for somebody else, counts as well.
  const isTaken = waiting.some(({ source_kind }) => source_kind !== 'fixed');
  const hourEnd = (Math.floor(now / HOUR) + 1) * HOUR;
  for (const { occurrence_id, start, end, ...kept } of by.occurrences.of(group_no)) {
    if (kept.schedule_id !== schedule_id || end <= now) continue;
    const last = isTaken && next?.occurrence.occurrence_id === occurrence_id ? next.end : hourEnd;
    occurrences.patch(occurrence_id, { end: Math.max(start, Math.min(end, last)) });
  }
}

/** Lineup mode goes off, and nobody waits any more for the hours that deleted plans have left. */
export function endDeleted(service: Service, groupNo: string): void {
  const { schedules, by } = hallRows(service.store);
  for (const left of by.occurrences.of(groupNo)) {
    if (left.end > service.clock.now() && !schedules.get(left.schedule_id)) endSoon(service, left);
  }
}

/**
 * The day that begins at midnight keeps its hours, too, once somebody has signed up for the first one. Tells whether it
 * does. Only a plan that begins at the same time can say who hosts it.
 */
function keepNight({ store, clock }: Service, schedule: Schedule, plan?: HallGearPlan): boolean {
  const now = clock.now();
  const { occurrences } = hallRows(store);
  const tomorrow = beijingDay(now) + 1;
  const planned = occurrenceOn(schedule, tomorrow);
  const { occurrence_id } = planned;
  const next = nextRound(store, schedule.group_no, now);
  const isTaken =
    next?.occurrence.occurrence_id === occurrence_id &&
    [...placesOf(store, next.cycle_id), ...standbyOf(store, next.cycle_id)].length > 0;
  if (!isTaken) {
    occurrences.delete(occurrence_id);
    return false;
  }
  const night = occurrences.get(occurrence_id) ?? planned;
  const isSame = plan && dayStart(tomorrow) + plan.start_minute * MINUTE === night.start;
  const { host_uids, fixed_member_uids } = isSame ? plan : night;
  occurrences.put(occurrence_id, { ...night, host_uids, fixed_member_uids });
  return true;
}

/** `before`: the next hour as it was planned. */
function changed(service: Service, groupNo: string, before: Round | undefined): void {
  takeOver(service, groupNo);
  fillHosts(service, groupNo);
  freeHosts(service, groupNo);
  seatFixed(service, groupNo, before);
  replan(service, groupNo);
  tell(service, groupNo, 'hallHostUpdated');
}

/** Whoever has signed up for the next hour and now comes to host it needs no place there: others would find it full. */
function freeHosts(service: Service, groupNo: string): void {
  const next = nextRound(service.store, groupNo, service.clock.now());
  if (!next) return;
  const list = new PlaceList(service, SYSTEM_UID, groupNo, next);
  const { memberships, standby_memberships } = list.cycle;
  const { host_uids } = next.occurrence;
  const hosting = [...memberships, ...standby_memberships].filter(({ uid }) => host_uids.includes(uid));
  for (const { membership_id } of hosting) list.leave(membership_id, 'removed', true);
  if (hosting.length) list.changed();
}

/** Whoever becomes a fixed member of the next hour only after its sign-up has opened gets a place, too. */
function seatFixed(service: Service, groupNo: string, before: Round | undefined): void {
  const { store, clock } = service;
  const next = nextRound(store, groupNo, clock.now());
  if (!next || !cycleOf(store, next).opened) return;
  const known = before?.occurrence.fixed_member_uids ?? [];
  const list = new PlaceList(service, SYSTEM_UID, groupNo, next);
  for (const uid of next.occurrence.fixed_member_uids) {
    if (!known.includes(uid)) list.give(uid, { entry_kind: 'fixed', source_kind: 'fixed' });
  }
}
