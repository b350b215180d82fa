/*
 * Corrects counted data at two levels: single facts, which can be added, replaced or revoked, and
 * settled hours, which change as a whole. Each change first checks that the caller manages the
 * hall, then the request, and only then writes through the helpers of hall/facts.ts. After that it
 * adds an entry to the history in guildRows: corrections for facts, hourRevisions for hours.
 * Changes to something that exists must name the revision they started from, so that two managers
 * don't overwrite each other.
 */
import {
  type DataCenterRecord,
  FactSource,
  type NewDataCenterRecord,
  type RecordCorrection,
  type RecordReplacement,
  type RecordRevocation,
  type SettledHour,
  type SettledHourChange,
  type SettledHourCorrection,
} from '../../../src/hall/core/records/dataCenter.ts';
import {
  isValidCorrectionReason,
  isValidRecordValue,
  isValidTextValue,
  MOST_HOUR_CHANGES,
} from '../../../src/hall/dataCenter/checks.ts';
import { isSettledHourFact } from '../../../src/hall/dataCenter/metrics.ts';
import { hallManager, invalid, missing } from '../../hall/access.ts';
import { addFact, changeFact, correctHour, hourOf } from '../../hall/facts.ts';
import { nameIn } from '../../hall/lookups.ts';
import { iso } from '../../hall/rounds.ts';
import { type Fact, type HallHour, hallRows } from '../../hall/rows.ts';
import { type Fields, list } from '../../http/fields.ts';
import { Refusal } from '../../http/Refusal.ts';
import type { Service } from '../../Service.ts';
import type { Store } from '../../store/Store.ts';
import { guildRows } from '../rows.ts';
import { metricsOf } from './tables.ts';

/** How owner and managers put right what a hall has counted. Nothing is lost: each change keeps what was before. */

export function recordView(store: Store, { group_no: _, ...fact }: Fact): DataCenterRecord {
  // The latest entry in the fact's history supplies its short form, last; a fact that was never
  // corrected gets null.
  const last_correction = guildRows(store).by.corrections.of(fact.record_id).at(-1)?.last ?? null;
  return { ...fact, last_correction };
}

export function addManualFact(
  service: Service,
  uid: string,
  groupNo: string,
  fields: Fields<NewDataCenterRecord>,
): Fact {
  const { store, clock } = service;
  hallManager(store, uid, groupNo);
  const member = fields.text('uid');
  if (!store.member(groupNo, member)) throw invalid('该成员不在群聊中');
  // The metric has to be found before the value is checked, since its method decides whether the
  // value must be a text or a number.
  const metric = metricsOf(store, groupNo).find(({ key }) => key === fields.any('metric_key'));
  if (!metric) throw invalid('统计项不存在，请刷新后重试');
  const value = checkedValue(fields, metric.method);
  const reason = checkedReason(fields);
  const at = fields.time('occurred_at');
  // This test has to stand on its own: a comparison with NaN is false, so an unreadable time would
  // slip through the next line.
  if (Number.isNaN(at)) throw invalid('请选择日期和时间');
  if (at > clock.now()) throw invalid('不能记入还没有到的时间');
  const record_id = `manual_${store.next()}`;
  // A fact entered by hand has no other origin, so it names itself as its source.
  const source = { source_type: FactSource.manual, source_id: record_id };
  const values = { raw_value: value, ...valuesOf(value, metric.method) };
  const fact = addFact(service, groupNo, { record_id, uid: member, metric, ...values, at, ...source });
  keepCorrection(service, uid, 'manual_create', reason, undefined, fact);
  return fact;
}

export function changeRecord(
  service: Service,
  uid: string,
  groupNo: string,
  id: string,
  fields: Fields<RecordReplacement>,
): Fact {
  const fact = changeable(service.store, uid, groupNo, id, fields);
  // The method comes from the stored fact and not from the request, so a replacement can't turn a
  // number into a text or the other way round.
  const value = checkedValue(fields, fact.statistic_method);
  const reason = checkedReason(fields);
  const change = { raw_value: value, ...valuesOf(value, fact.statistic_method) };
  const after = changeFact(service.store, id, change);
  keepCorrection(service, uid, 'manual_replace', reason, fact, after);
  return after;
}

export function revokeRecord(
  service: Service,
  uid: string,
  groupNo: string,
  id: string,
  fields: Fields<RecordRevocation>,
): Fact {
  const fact = changeable(service.store, uid, groupNo, id, fields);
  const reason = checkedReason(fields);
  // Only the flag is changed. The fact stays in the store with its values, and its history can
  // still be read.
  const after = changeFact(service.store, id, { revoked: true });
  keepCorrection(service, uid, 'manual_revoke', reason, fact, after);
  return after;
}

export function factOf(store: Store, groupNo: string, id: string): Readonly<Fact> {
  const fact = hallRows(store).facts.get(id);
  // A fact of another hall is answered like one that doesn't exist, so managing one hall opens
  // nothing in the next.
  if (fact?.group_no !== groupNo) throw missing('事实记录不存在');
  return fact;
}

/**
 * The gate before changing or revoking a single fact. Rights come first, so others learn nothing
 * about the fact. Facts of a settled hour are turned away because they are corrected through
 * correctSettledHour. The revision is compared before the revoked flag, so a request from before
 * the revocation gets the 409 that asks for a reload.
 */
function changeable(
  store: Store,
  uid: string,
  groupNo: string,
  id: string,
  fields: Fields<RecordRevocation>,
): Readonly<Fact> {
  hallManager(store, uid, groupNo);
  const fact = factOf(store, groupNo, id);
  if (isSettledHourFact(fact)) throw invalid('麦序结算记录请通过“修正有效小时”调整');
  expectRevision(fact.revision, fields.any('expected_revision'));
  if (fact.revoked) throw invalid('该事实已撤销');
  return fact;
}

function expectRevision(revision: string, sent: unknown): void {
  // Strict on purpose of types: revisions are strings, so a missing one or the number 2 for "2" is
  // refused as well.
  if (sent !== revision) throw new Refusal('记录已被其他人修改，请刷新后重试', 409);
}

function checkedValue(fields: Fields<{ value: string }>, method = ''): string {
  const value = fields.text('value', '');
  if (!isValidRecordValue(value, method === 'text')) throw invalid('统计值格式不正确');
  return value;
}

function checkedReason(fields: Fields<{ reason: string }>): string {
  const reason = fields.text('reason', '');
  if (!isValidTextValue(reason)) throw invalid('请填写原因，最多 255 个字符');
  return reason;
}

/**
 * Both fields are written each time, so nothing of an earlier value remains. The text "ok" gives
 * text_value "ok" and numeric_value "0", which adds nothing to a sum; the number "2" gives an
 * empty text_value and "2".
 */
const valuesOf = (value: string, method = '') =>
  method === 'text' ? { text_value: value, numeric_value: '0' } : { text_value: '', numeric_value: value };

/** Who changed a fact, and why. */
export function keepCorrection(
  { store, clock }: Service,
  uid: string,
  type: RecordCorrection['type'],
  reason: string,
  before: Fact | undefined,
  after: Fact,
): void {
  // Keeps whichever of the two values counts: the text if there is one, otherwise the number.
  const snapshot = ({ numeric_value, text_value, revoked }: Fact) => ({
    ...(text_value ? { text_value } : { numeric_value }),
    revoked,
  });
  const created_at = iso(clock.now());
  const correction_id = `correction_${store.next()}`;
  // A fact that was just created has no earlier state: its previous revision is empty and its
  // previous snapshot null.
  const revisions = { previous_revision: before?.revision ?? '', new_revision: after.revision };
  guildRows(store).corrections.put(correction_id, {
    correction_id,
    record_id: after.record_id,
    created_at,
    actor_uid: uid,
    type,
    reason,
    previous_snapshot: before ? snapshot(before) : null,
    new_snapshot: snapshot(after),
    last: { type, reason, ...revisions, created_at },
  });
}

// Whole hours

export function settledHour(store: Store, uid: string, groupNo: string, slotID: string): HallHour {
  // The right is checked before the lookup, so only managers learn whether an hour has been
  // settled.
  hallManager(store, uid, groupNo);
  const hour = hourOf(store, groupNo, slotID);
  if (!hour) throw missing('该档尚未结算');
  return hour;
}

export function hourView(store: Store, { group_no, start, end, revision, entries }: HallHour): SettledHour {
  // The settled mark of an entry stays inside. Names are looked up on each read, not taken from
  // the entry.
  return {
    start_at: iso(start),
    end_at: iso(end),
    revision,
    entries: entries.map(({ settled: _, ...entry }) => ({
      ...entry,
      display_name: nameIn(store, group_no, entry.uid),
    })),
  };
}

export function correctSettledHour(
  service: Service,
  uid: string,
  groupNo: string,
  slotID: string,
  fields: Fields<SettledHourCorrection>,
): HallHour {
  const { store, clock } = service;
  const hour = settledHour(store, uid, groupNo, slotID);
  expectRevision(hour.revision, fields.any('base_revision'));
  const reason = fields.text('reason', '');
  if (!isValidCorrectionReason(reason)) throw invalid('请填写修正原因，最多 500 字节');
  // All changes are checked before the first one is applied, so one bad entry refuses the whole
  // correction and the hour stays as it was.
  const changes = list<SettledHourChange>(fields.any('changes')).map((change) =>
    checkedChange(store, hour, change),
  );
  // checkedChange admits two metrics, so twice the limit leaves room for MOST_HOUR_CHANGES people
  // with a change in both.
  if (!changes.length || changes.length > 2 * MOST_HOUR_CHANGES) throw invalid('请选择需要调整的成员');
  const after = correctHour(service, hour, changes);
  // The hour's key groups its revisions, and the revision makes each entry unique: hall 12, slot s
  // and revision 3 give 12|s|3.
  const key = `${groupNo}|${slotID}`;
  guildRows(store).hourRevisions.put(`${key}|${after.revision}`, {
    hour: key,
    revision: after.revision,
    created_at: iso(clock.now()),
    actor_uid: uid,
    reason,
    changes,
  });
  return after;
}

function checkedChange(
  store: Store,
  { group_no, entries }: HallHour,
  change: Fields<SettledHourChange>,
): SettledHourChange {
  const uid = change.text('uid');
  // Looking the value up in a fixed list both checks and narrows it: anything else that was sent
  // becomes undefined and is refused below.
  const metric_key = (['normal_mic', 'host_mic'] as const).find((key) => key === change.any('metric_key'));
  const action = (['include', 'exclude', 'reset'] as const).find((one) => one === change.any('action'));
  if (!metric_key || !action) throw invalid('请求参数不正确');
  // An entry counts as known only for this person and this metric together. exclude and reset need
  // such an entry; include also accepts anybody the hall has a member record of.
  const isKnown = entries.some((entry) => entry.uid === uid && entry.metric_key === metric_key);
  // Also somebody who has left since.
  if (!isKnown && (action !== 'include' || !store.memberRecord(group_no, uid))) {
    throw invalid(`没有找到 ${uid} 在本厅的成员记录`);
  }
  return { uid, metric_key, action };
}
