import type { NamedMember } from '../../src/hall/core/records/common.ts';
import type { Store } from '../store/Store.ts';
import { DAY, HOUR, type Round, type RoundTimes, roundsBetween, timesOf } from './rounds.ts';
import { type Away, type Cycle, hallRows, type Place } from './rows.ts';
import { hallOf } from './settings.ts';

/** What somebody is called in a group, or was when they left it or it ended. */
export function nameIn(store: Store, groupNo: string, uid: string): string {
  return store.memberRecord(groupNo, uid)?.remark || store.users.get(uid)?.name || uid;
}

export const named = (store: Store, groupNo: string, uids: string[]): NamedMember[] =>
  uids.map((uid) => ({ uid, display_name: nameIn(store, groupNo, uid) }));

/**
 * The rounds that touch this time, in order; none while lineup mode is off. A schedule names its hosts until somebody
 * changes it: those who have left the group don't host.
 */
export function roundsIn(store: Store, groupNo: string, from: number, to: number): Round[] {
  if (!hallOf(store, groupNo).mode.enabled || store.groups.get(groupNo)?.gone) return [];
  const { by } = hallRows(store);
  const isThere = (uid: string) => store.isMember(groupNo, uid);
  return roundsBetween(by.schedules.of(groupNo), by.occurrences.of(groupNo), from, to).map((round) => {
    const { occurrence } = round;
    return { ...round, occurrence: { ...occurrence, host_uids: occurrence.host_uids.filter(isThere) } };
  });
}

/** The round whose hour this is. */
export function roundAt(store: Store, groupNo: string, at: number): Round | undefined {
  return roundsIn(store, groupNo, at, at + 1)[0];
}

/** The next one to begin, whether or not its sign-up is open. */
export function nextRound(store: Store, groupNo: string, at: number): Round | undefined {
  const soon = roundsIn(store, groupNo, at, at + 2 * HOUR).find(({ start }) => start > at);
  return soon ?? roundsIn(store, groupNo, at, at + 2 * DAY).find(({ start }) => start > at);
}

/** When the first hour began that is over, but not settled yet; Infinity when all are. */
export function firstUnsettledHour(store: Store, groupNo: string, at: number): number {
  const lived = hallRows(store).clocks.get(groupNo)?.at ?? at;
  const round = lived < at ? roundsIn(store, groupNo, lived, at).find(({ end }) => end <= at) : undefined;
  return round?.start ?? Number.POSITIVE_INFINITY;
}

export function cycleOf(store: Store, { cycle_id, start, occurrence }: Round): Readonly<Cycle> {
  const known = hallRows(store).cycles.get(cycle_id);
  if (known?.start === start) return known;
  // A schedule that was changed may call another hour so, whose sign-up is still to come.
  const { queue_version = '1' } = known ?? {};
  return { cycle_id, group_no: occurrence.group_no, start, queue_version, shift: 0, opened: false };
}

export function roundTimes(store: Store, round: Round): RoundTimes {
  return timesOf(round.start, hallOf(store, round.occurrence.group_no), cycleOf(store, round).shift);
}

/** Names the round that a report is about: it changes with the hour. */
export const reportToken = (round: Pick<Round, 'cycle_id'> | undefined) =>
  round ? `report_${round.cycle_id}` : '';

const byPosition = (a: Place, b: Place) => a.position - b.position;

/** Those who have a place, in their order. */
export function placesOf(store: Store, cycleID: string): Place[] {
  return hallRows(store)
    .by.places.of(cycleID)
    .filter(({ state }) => state === 'eligible')
    .sort(byPosition);
}

export function standbyOf(store: Store, cycleID: string): Place[] {
  return hallRows(store)
    .by.places.of(cycleID)
    .filter(({ state }) => state === 'standby')
    .sort(byPosition);
}

/** Those who are away from a hall now. */
export function openAways(store: Store, groupNo: string): Away[] {
  return hallRows(store)
    .by.aways.of(groupNo)
    .filter(({ ended_at }) => !ended_at);
}
