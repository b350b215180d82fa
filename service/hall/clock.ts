import { FactSource } from '../../src/hall/core/records/dataCenter.ts';
import { coveredOption, enabledTaskOptions } from '../../src/hall/lineup/rules/places.ts';
import { ContentType } from '../../src/im/wire.ts';
import { Clock } from '../Clock.ts';
import { SYSTEM_UID } from '../im/Events.ts';
import type { Service } from '../Service.ts';
import { groupKey } from '../store/channels.ts';
import { endAway } from './away.ts';
import { settleHour } from './facts.ts';
import {
  cycleOf,
  firstUnsettledHour,
  openAways,
  placesOf,
  roundAt,
  roundsIn,
  roundTimes,
  standbyOf,
} from './lookups.ts';
import { fillPlaces, PlaceList, SPEED_MS } from './PlaceList.ts';
import { DAY, HOUR, iso, MINUTE, type Round } from './rounds.ts';
import { hallRows, type Place } from './rows.ts';
import { passSamples, signUpSamples } from './sampleHalls.ts';
import { hallOf } from './settings.ts';
import { publicEvent, sendHallMessage, tellRuntime } from './signals.ts';
import { dropTask } from './tasks.ts';

const WORK = 'hall.clock';
/** How long ago something may have been due for anybody to hear of it. */
const FRESH_MS = 10 * MINUTE;
/** Whoever comes back after longer finds the halls of the last weeks. */
const LONGEST_REPLAY_MS = 35 * DAY;
const EFFECT_MS = 3_000;
/** Places of older rounds are only of interest as facts. */
const KEPT_ROUNDS_MS = 3 * DAY;
const KEPT_TASKS_MS = 8 * DAY;

interface Step {
  at: number;
  do: (service: Service, round: Round, fresh: boolean) => void;
  round: Round;
}

/** What happens to a round by itself, in the order of a shared instant. */
function stepsOf(service: Service, round: Round): Step[] {
  const steps: Step[] = [
    { at: round.end, do: settle, round },
    { at: round.start, do: begin, round },
  ];
  const { opened } = cycleOf(service.store, round);
  return opened ? steps : [...steps, { at: roundTimes(service.store, round).open, do: openSignUp, round }];
}

/**
 * Lets a hall live up to a time: hours end and begin, sign-ups open. After a rest of the service it is called
 * for each missed time in turn, and everything is as if it had happened then.
 */
export function liveUpTo(service: Service, groupNo: string, at: number): void {
  const { store, clock } = service;
  const { clocks } = hallRows(store);
  const last = Math.max(clocks.get(groupNo)?.at ?? at, clock.now() - LONGEST_REPLAY_MS);
  const then: Service = { ...service, clock: new Clock(at) };
  for (const round of roundsIn(store, groupNo, last - 1, at + 2 * HOUR)) {
    for (const step of stepsOf(service, round)) {
      const missed = step.do === openSignUp ? at < round.end : step.at > last;
      if (step.at <= at && missed) step.do(then, round, clock.now() - at < FRESH_MS);
    }
  }
  clocks.put(groupNo, { at: Math.max(at, last) });
  planNext(service, groupNo, at);
}

/** When something next happens by itself; Infinity if nothing does for two days. */
function nextStep(service: Service, groupNo: string, after: number): number {
  const times = roundsIn(service.store, groupNo, after, after + 2 * DAY)
    .flatMap((round) => stepsOf(service, round))
    .map((step) => step.at);
  return Math.min(...times.filter((time) => time > after));
}

function planNext(service: Service, groupNo: string, after: number): void {
  const next = nextStep(service, groupNo, after);
  if (next < Number.POSITIVE_INFINITY) service.schedule.plan(next, WORK, groupNo);
  else service.schedule.drop(WORK, groupNo);
}

/** What the schedule calls. A hall in which something fails rests for an hour, then goes on from where it stood. */
export function liveOn(service: Service, groupNo: string, at: number): void {
  service.schedule.plan(at + HOUR, WORK, groupNo);
  const lived = hallRows(service.store).clocks.get(groupNo)?.at ?? at;
  liveUpTo(service, groupNo, Math.min(at, nextStep(service, groupNo, lived)));
}

/** The service starts. Older versions let a hall stand still for good once something had failed in it. */
export function wakeHalls(service: Service): void {
  for (const [groupNo, { at }] of hallRows(service.store).clocks.entries()) planNext(service, groupNo, at);
  forgetHoursToCome(service);
}

/**
 * A service that once started with a clock far ahead has let its halls live through hours that are still to come.
 * By the right time those are forgotten, so that people can sign up for them and serve. The running one stays
 * settled: its places are closed, and nobody would be found in them.
 */
function forgetHoursToCome(service: Service): void {
  const { store, clock, schedule } = service;
  const { clocks, hours, facts, cycles, places, by } = hallRows(store);
  const now = clock.now();
  for (const [groupNo, { at }] of [...clocks.entries()]) {
    if (at <= now + HOUR) continue;
    const slots = new Set<string>();
    for (const { slot_id, start } of by.hours.of(groupNo)) {
      if (start <= now) continue;
      slots.add(slot_id);
      hours.delete(`${groupNo}|${slot_id}`);
    }
    for (const { record_id, source_type, source_id } of by.facts.of(groupNo)) {
      if (source_type === FactSource.settledHour && slots.has(source_id)) facts.delete(record_id);
    }
    for (const { cycle_id, group_no, start } of [...cycles.values()]) {
      if (group_no !== groupNo || start <= now) continue;
      for (const { membership_id, task_id } of by.places.of(cycle_id)) {
        dropTask(service, task_id);
        places.delete(membership_id);
      }
      cycles.delete(cycle_id);
    }
    clocks.put(groupNo, { at: now });
    schedule.plan(now, WORK, groupNo);
  }
}

/** Lineup mode is being switched on: what was missed while it was off never happened. */
export function startHall({ store, clock }: Service, groupNo: string): void {
  hallRows(store).clocks.put(groupNo, { at: clock.now() });
}

/** Mode, rules or schedules have changed, and with them what is due next. */
export function replan(service: Service, groupNo: string): void {
  const { store, clock, schedule } = service;
  const now = clock.now();
  // Hours that were missed after a failure are lived through one by one, or nobody would be in the later ones.
  if (firstUnsettledHour(store, groupNo, now) < now) schedule.plan(now, WORK, groupNo);
  else liveUpTo(service, groupNo, now);
  fillPlaces(service, groupNo);
}

function openSignUp(service: Service, round: Round, fresh: boolean): void {
  const { store, clock } = service;
  const { group_no, fixed_member_uids } = round.occurrence;
  const { publish_insert, other } = hallOf(store, group_no);
  const { cycles } = hallRows(store);
  cycles.put(round.cycle_id, { ...cycleOf(store, round), opened: true });
  const lineup = new PlaceList(service, SYSTEM_UID, group_no, round);
  for (const uid of fixed_member_uids) lineup.give(uid, { entry_kind: 'fixed', source_kind: 'fixed' });
  if (other.continuous_queue_enabled) {
    const serving = roundAt(store, group_no, clock.now());
    const options = enabledTaskOptions(lineup.cycle);
    for (const place of serving ? placesOf(store, serving.cycle_id) : []) {
      const { uid, entry_kind: before, task_key } = place;
      const chose = before === 'task';
      const goesOn = chose ? other.task_continuous_enabled : other.normal_continuous_enabled;
      // Nobody owes anew what they didn't choose: another value, or what being quick or late has cost them.
      const chosen = options.filter(({ key }) => chose && key === task_key);
      const option = coveredOption(chosen, place);
      const entry_kind = option ? 'task' : 'normal';
      if (goesOn) lineup.give(uid, { entry_kind, source_kind: 'continuous', option });
    }
  }
  lineup.planDraw();
  if (service.living) signUpSamples(service, round);
  tellRuntime(service, group_no);
  // A hall that is switched on within an hour gets that hour, too, though nobody can sign up for it any more.
  const isOpen = clock.now() < roundTimes(store, round).close;
  if (fresh && isOpen && publish_insert.mention_all_on_publish) {
    const payload = {
      type: ContentType.text,
      content: '@所有人 排麦已开放，快来报名',
      mention: { all: 1 as const },
    };
    service.chat.post({ channel: groupKey(group_no), from: SYSTEM_UID, payload });
  }
}

/** Draws those who stand first among whoever signed up in the first seconds. */
export function drawSpeed(service: Service, key: string): void {
  const { store } = service;
  const [groupNo, start] = key.split('|') as [string, string];
  const [round] = roundsIn(store, groupNo, Number(start), Number(start) + 1);
  if (!round) return;
  const { open } = roundTimes(store, round);
  const quick = placesOf(store, round.cycle_id).filter(
    ({ joined_at, source_kind, entry_kind }) =>
      joined_at < open + SPEED_MS && !source_kind && entry_kind !== 'fixed',
  );
  const { speed_priority_count } = hallOf(store, groupNo).repair_queue;
  const drawn = quick
    .map((place) => ({ place, lot: Math.random() }))
    .sort((a, b) => a.lot - b.lot)
    .slice(0, speed_priority_count);
  new PlaceList(service, SYSTEM_UID, groupNo, round).lift(drawn.map(({ place }) => place));
}

function begin(service: Service, round: Round, fresh: boolean): void {
  const { store, clock, schedule } = service;
  const { group_no } = round.occurrence;
  if (!fresh) return;
  tellRuntime(service, group_no);
  if (round.index === 1) tellGear(service, round, 'hall.gear.opened');
  // One after the other: of those that come together pages show only the first.
  for (const [index, { membership_id }] of placesOf(store, round.cycle_id).entries()) {
    schedule.plan(clock.now() + index * EFFECT_MS, 'hall.onMic', membership_id);
  }
}

export function showOnMic(service: Service, membershipID: string, at: number): void {
  const place: Place | undefined = hallRows(service.store).places.get(membershipID);
  if (place?.state !== 'eligible' || service.clock.now() - at > EFFECT_MS) return;
  const category = ['task', 'repair'].includes(place.entry_kind) ? 'task_queue' : 'normal_queue';
  const payload = publicEvent(service, category, place.uid, place.uid);
  const event_type = 'hall.queue-cycle.membership.serving';
  tellRuntime(service, place.group_no, { event_type, payload });
}

function settle(service: Service, round: Round, fresh: boolean): void {
  const { store } = service;
  const { cycle_id, occurrence, end } = round;
  const { group_no } = occurrence;
  const { places, cycles, tasks, by } = hallRows(store);
  if (service.living) passSamples(service, round);
  settleHour(service, round);
  const { task_accumulation_enabled } = hallOf(store, group_no).publish_insert;
  const over = (place: Place, state: string, keepsTask: boolean) => {
    places.patch(place.membership_id, { state, left_at: end, version: String(store.next()) });
    if (!keepsTask) dropTask(service, place.task_id);
  };
  for (const place of placesOf(store, cycle_id)) over(place, 'completed', task_accumulation_enabled);
  for (const place of standbyOf(store, cycle_id)) over(place, 'expired', false);
  for (const away of openAways(store, group_no)) {
    if (away.cycle_id === cycle_id) endAway(service, away, 'cycle_ended');
  }
  for (const { task_id, status, at } of by.tasks.of(group_no)) {
    if (status !== 'pending' && at < end - KEPT_TASKS_MS) tasks.delete(task_id);
  }
  for (const old of cycles.values()) {
    if (old.start > end - KEPT_ROUNDS_MS) break;
    for (const { membership_id } of by.places.of(old.cycle_id)) places.delete(membership_id);
    cycles.delete(old.cycle_id);
  }
  if (!fresh) return;
  tellRuntime(service, group_no);
  // An evening that was planned anew goes on in the middle of its new plan.
  const goesOn = (roundAt(store, group_no, end)?.index ?? 1) > 1;
  if (end >= occurrence.end && !goesOn) tellGear(service, round, 'hall.gear.closed');
}

function tellGear(
  service: Service,
  { occurrence }: Round,
  event_type: 'hall.gear.opened' | 'hall.gear.closed',
): void {
  const { group_no, occurrence_id, start, end } = occurrence;
  const message = {
    event_type,
    aggregate_type: 'gear',
    aggregate_id: occurrence_id,
    summary: event_type === 'hall.gear.opened' ? '排档开始' : '排档结束',
    payload: { planned_start_at: iso(start), planned_end_at: iso(end) },
  };
  sendHallMessage(service, group_no, message, { red_dot: 0 });
}

/** Somebody didn't come back in time, and the hall's rules take the place away. */
export function endOverdue(service: Service, awayID: string): void {
  const away = hallRows(service.store).aways.get(awayID);
  const round = away && roundAt(service.store, away.group_no, service.clock.now());
  if (!away || away.ended_at || round?.cycle_id !== away.cycle_id) return;
  // The rules may have changed since.
  const { report_return_enabled, report_auto_cancel_enabled } = hallOf(service.store, away.group_no).other;
  if (!report_return_enabled || !report_auto_cancel_enabled) return;
  const lineup = new PlaceList(service, SYSTEM_UID, away.group_no, round);
  lineup.leave(away.membership_id, 'cancelled');
  lineup.changed();
}
