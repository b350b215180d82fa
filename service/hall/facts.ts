import type { DecimalText } from '../../src/hall/core/records/common.ts';
import {
  FactSource,
  type MetricDefinition,
  type SettledHourChange,
} from '../../src/hall/core/records/dataCenter.ts';
import { METRIC_UNIT_LABELS } from '../../src/hall/dataCenter/metrics.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { TASK_METRIC } from './defaults.ts';
import { nameIn, placesOf, reportToken, roundAt, roundsIn } from './lookups.ts';
import { beijingDay, DAY, HOUR, iso, type Round, segmentID } from './rounds.ts';
import { type Fact, type HallHour, type HourEntry, hallRows, type Occurrence } from './rows.ts';
import { hallOf } from './settings.ts';

/**
 * What people did, one row each. Lists, sums, exports and payments all add these up: a sum is never kept, so
 * that they can't disagree.
 */

/** What the lineup itself counts. */
export const micMetrics: Record<'normal_mic' | 'host_mic' | typeof TASK_METRIC, MetricDefinition> = {
  normal_mic: mic('normal_mic', '普通麦序', 'count'),
  host_mic: mic('host_mic', '主持麦序', 'count'),
  // Rules read it as they read reports.
  [TASK_METRIC]: { ...mic(TASK_METRIC, '任务', 'point'), authority_profile: 'report_submission' },
};

function mic(key: string, name: string, business_unit: string): MetricDefinition {
  return { key, name, business_unit, method: 'numeric_sum', source: 'mic' };
}

export const unitOf = ({ unit, business_unit = '' }: Pick<MetricDefinition, 'unit' | 'business_unit'>) =>
  unit ?? METRIC_UNIT_LABELS[business_unit] ?? '';

export interface NewFact {
  record_id?: string;
  uid: string;
  metric: MetricDefinition;
  raw_value: string;
  numeric_value: DecimalText;
  text_value?: string;
  /** Milliseconds. The fact belongs to the round of this hour, if there is one. */
  at: number;
  source_type: string;
  source_id: string;
}

/** An hour as facts keep it, whether it still runs or was settled long ago. */
export interface ServedHour extends Pick<Round, 'cycle_id' | 'start' | 'end'> {
  occurrence: Pick<Occurrence, 'occurrence_id' | 'host_uids'>;
}

export function addFact(
  service: Service,
  groupNo: string,
  fact: NewFact,
  round: ServedHour | undefined = servedAt(service, groupNo, fact.at),
): Fact {
  const { store } = service;
  const { uid, metric, at, raw_value, numeric_value, text_value = '', source_type, source_id } = fact;
  const record_id = fact.record_id ?? `fact_${store.next()}`;
  const business_date = new Date(beijingDay(at) * DAY).toISOString().slice(0, 10);
  const slot_id = round ? segmentID(round.cycle_id) : '';
  const [first = '', second = ''] = round?.occurrence.host_uids ?? [];
  return hallRows(store).facts.put(record_id, {
    group_no: groupNo,
    record_id,
    uid,
    display_name: nameIn(store, groupNo, uid),
    metric_key: metric.key,
    metric_name_snapshot: metric.name,
    metric_unit_snapshot: unitOf(metric),
    business_unit_snapshot: metric.business_unit ?? '',
    statistic_method: metric.method ?? '',
    raw_value,
    numeric_value,
    text_value,
    occurred_at: iso(at),
    revoked: false,
    revision: '1',
    source_type,
    source_id,
    gear_id: round?.occurrence.occurrence_id ?? '',
    slot_id,
    business_date,
    period_key: slot_id || business_date,
    primary_host_uid: first,
    secondary_host_uid: second,
    config_version: hallOf(store, groupNo).config_version,
  });
}

/**
 * The round of this time. An hour that was settled stays, whatever becomes of its schedule and the hall. One that goes
 * on after lineup mode was off for a moment may have other hosts since.
 */
function servedAt({ store, clock }: Service, groupNo: string, at: number): ServedHour | undefined {
  const round = roundAt(store, groupNo, at);
  if (round && round.end > clock.now()) return round;
  const hour = hallRows(store)
    .by.hours.of(groupNo)
    .find(({ start, end }) => start <= at && at < end);
  return hour ? servedIn(hour) : round;
}

/** The hour that a report's token names, while it serves and for an hour after that. */
export function hourOfToken(
  store: Store,
  groupNo: string,
  token: string,
  at: number,
): ServedHour | undefined {
  const round = roundsIn(store, groupNo, at - HOUR, at + 1).find((one) => reportToken(one) === token);
  if (round && round.end > at) return round;
  const settled = hallRows(store)
    .by.hours.of(groupNo)
    .find((hour) => hour.end > at - HOUR && reportToken(hour) === token);
  return settled ? servedIn(settled) : round;
}

function servedIn({ cycle_id, start, end, entries }: HallHour): ServedHour {
  const hosts = entries.filter(({ metric_key, settled }) => settled && metric_key === 'host_mic');
  const occurrence_id = cycle_id.slice(0, cycle_id.lastIndexOf('_'));
  return { cycle_id, start, end, occurrence: { occurrence_id, host_uids: hosts.map(({ uid }) => uid) } };
}

/** A fact is never deleted: its history stays readable. */
export function changeFact(store: Store, recordID: string, change: Partial<Fact>): Fact {
  const { facts } = hallRows(store);
  const { revision } = facts.get(recordID)!;
  return facts.patch(recordID, { ...change, revision: String(BigInt(revision) + 1n) });
}

export const revokeFact = (store: Store, recordID: string) => changeFact(store, recordID, { revoked: true });

export function factsOf(store: Store, groupNo: string): Fact[] {
  return hallRows(store).by.facts.of(groupNo);
}

/**
 * Whoever holds a place or hosts has one hour more. An hour that was settled when lineup mode went off may go on after
 * that: whoever has come since is added, and for all others it stays as it was settled or corrected.
 */
export function settleHour(
  service: Service,
  round: Round,
  members = placesOf(service.store, round.cycle_id).map(({ uid }) => uid),
): void {
  const { store } = service;
  const { cycle_id, start, end, occurrence } = round;
  const { group_no, host_uids } = occurrence;
  const { hours } = hallRows(store);
  const slot_id = segmentID(cycle_id);
  const before = hours.get(`${group_no}|${slot_id}`);
  // Whoever has come to host while they served isn't paid twice.
  const serving = members.filter((uid) => !host_uids.includes(uid));
  const served = serving.map((uid) => ({ uid, metric_key: 'normal_mic' as const }));
  const hosted = host_uids.map((uid) => ({ uid, metric_key: 'host_mic' as const }));
  const counted = [...hosted, ...served];
  const known = (before?.entries ?? []).map((entry): HourEntry => {
    const { uid, metric_key } = entry;
    // Whoever was added by hand and came after that stays when the correction is taken back.
    const hasCome = counted.some((one) => one.uid === uid && one.metric_key === metric_key);
    return hasCome ? { ...entry, settled: true } : entry;
  });
  const added = counted
    .filter(({ uid }) => !known.some((entry) => entry.uid === uid))
    .map((one): HourEntry => ({ ...one, included: true, overridden: false, settled: true }));
  const revision = String(BigInt(before?.revision ?? 0) + 1n);
  const hour = { group_no, slot_id, cycle_id, start, end, revision, entries: [...known, ...added] };
  for (const entry of added) countHour(service, hour, entry, round);
  // Only now is it settled: if anything fails before, all of it happens again.
  hours.put(`${group_no}|${slot_id}`, hour);
}

/** The one fact of a person, an hour and a metric follows its entry. */
function countHour(
  service: Service,
  { group_no, slot_id, start }: HallHour,
  { uid, metric_key, included }: HourEntry,
  round?: Round,
): void {
  const record_id = `${slot_id}_${metric_key}_${uid}`;
  const known = hallRows(service.store).facts.get(record_id);
  if (known && known.revoked === included) changeFact(service.store, record_id, { revoked: !included });
  if (known || !included) return;
  const value = {
    raw_value: '1',
    numeric_value: '1',
    source_type: FactSource.settledHour,
    source_id: slot_id,
  };
  addFact(service, group_no, { record_id, uid, metric: micMetrics[metric_key], at: start, ...value }, round);
}

export function hourOf(store: Store, groupNo: string, slotID: string): Readonly<HallHour> | undefined {
  return hallRows(store).hours.get(`${groupNo}|${slotID}`);
}

/** Decides anew who counts for an hour. "reset" goes back to what the settlement said. */
export function correctHour(service: Service, hour: HallHour, changes: SettledHourChange[]): HallHour {
  const { hours } = hallRows(service.store);
  let { entries } = hour;
  for (const { uid, metric_key, action } of changes) {
    const is = (entry: HourEntry) => entry.uid === uid && entry.metric_key === metric_key;
    const before = entries.find(is) ?? { uid, metric_key, included: false, overridden: false };
    const reset = action === 'reset';
    const included = reset ? !!before.settled : action === 'include';
    const after = { ...before, included, overridden: !reset };
    const stays = after.settled || after.overridden;
    entries = [...entries.filter((entry) => !is(entry)), ...(stays ? [after] : [])];
    countHour(service, hour, after);
  }
  const revision = String(BigInt(hour.revision) + 1n);
  return hours.patch(`${hour.group_no}|${hour.slot_id}`, { entries, revision });
}
