import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import type { HallGearChange, HallGearPlan, HallGearSchedule } from '../../src/hall/core/records/reports.ts';
import type { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import { expectVersion } from '../http/versions.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { invalid } from './access.ts';
import { replan } from './clock.ts';
import { nextRound, placesOf, standbyOf } from './lookups.ts';
import { beijingDay, dayStart, HOUR, lengthOf, MINUTE, occurrenceOn } from './rounds.ts';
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
  hallRows(store).schedules.put(schedule_id, schedule);
  changed(service, groupNo);
  return scheduleView(schedule);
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
  keepBegun(service, before);
  const days = keepNight(service, before) ? 2 : 1;
  const since = dayStart(beijingDay(clock.now()) + days);
  const schedule = hallRows(store).schedules.patch(id, { ...plan, since, version: String(store.next()) });
  fillHosts(service, schedule);
  changed(service, groupNo);
  return scheduleView(schedule);
}

/** A day that has begun keeps its hosts. Once all of them have left the group, it would have none until the next one. */
function fillHosts({ store, clock }: Service, { schedule_id, group_no, host_uids }: Schedule): void {
  const { occurrences, by } = hallRows(store);
  for (const { occurrence_id, ...kept } of by.occurrences.of(group_no)) {
    const isLeft = kept.host_uids.every((uid) => !store.isMember(group_no, uid));
    if (kept.schedule_id === schedule_id && kept.end > clock.now() && isLeft)
      occurrences.patch(occurrence_id, { host_uids });
  }
}

export function deleteSchedule(service: Service, groupNo: string, id: string, version: unknown): void {
  const schedule = scheduleOf(service.store, groupNo, id, version);
  keepBegun(service, schedule);
  keepNight(service, schedule);
  endSoon(service, schedule);
  hallRows(service.store).schedules.delete(id);
  changed(service, groupNo);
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
function endSoon({ store, clock }: Service, { schedule_id, group_no }: Schedule): void {
  const { occurrences, by } = hallRows(store);
  const now = clock.now();
  const next = nextRound(store, group_no, now);
  const waiting = next ? [...placesOf(store, next.cycle_id), ...standbyOf(store, next.cycle_id)] : [];
  const isTaken = waiting.some(({ entry_kind }) => entry_kind !== 'fixed');
  const hourEnd = (Math.floor(now / HOUR) + 1) * HOUR;
  for (const { occurrence_id, start, end, ...kept } of by.occurrences.of(group_no)) {
    if (kept.schedule_id !== schedule_id || end <= now) continue;
    const last = isTaken && next?.occurrence.occurrence_id === occurrence_id ? next.end : hourEnd;
    occurrences.patch(occurrence_id, { end: Math.max(start, Math.min(end, last)) });
  }
}

/**
 * The day that begins at midnight stays, too, once somebody has signed up for its first hour. Tells whether it does.
 */
function keepNight({ store, clock }: Service, schedule: Schedule): boolean {
  const now = clock.now();
  const { occurrences } = hallRows(store);
  const planned = occurrenceOn(schedule, beijingDay(now) + 1);
  const { occurrence_id } = planned;
  const next = nextRound(store, schedule.group_no, now);
  const isTaken =
    next?.occurrence.occurrence_id === occurrence_id &&
    [...placesOf(store, next.cycle_id), ...standbyOf(store, next.cycle_id)].length > 0;
  if (!isTaken) occurrences.delete(occurrence_id);
  else if (!occurrences.get(occurrence_id)) occurrences.put(occurrence_id, planned);
  return isTaken;
}

function changed(service: Service, groupNo: string): void {
  replan(service, groupNo);
  tell(service, groupNo, 'hallHostUpdated');
}
