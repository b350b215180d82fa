/*
 * Adds, shows and changes reports of the old form. A stored row holds its times as numbers, with 0
 * for none, and its status as last written; what depends on the present hour is worked out on
 * reading. A change passes membership, visibility, version and allowed actions in that order
 * before the row is patched, and other members' pages are then told of it.
 */
import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import type { BatchReport, LegacyReport, LegacyReportChange } from '../../src/hall/core/records/reports.ts';
import { denied, hallMember, invalid, missing } from '../hall/access.ts';
import { nameIn, roundAt } from '../hall/lookups.ts';
import { iso } from '../hall/rounds.ts';
import { tell } from '../hall/signals.ts';
import type { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import { expectVersion } from '../http/versions.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { reasonIn, seesAllReports } from './reports.ts';
import { type OldReport, reportRows } from './rows.ts';

export const oldReportTypes = ['all_mic', 'lights_out', 'black_mic'];

const MOST_TIMES = 100;

/** A leave that nobody ended is over by itself. */
export function statusOf({ status, deadline_at }: OldReport, now: number): string {
  // The row itself stays 'active'; only the reading differs. An active row needs a real deadline,
  // since the default of 0 would make it expired at once.
  return status === 'active' && now >= deadline_at ? 'expired' : status;
}

/**
 * Someone with an active leave of their own may return, and with all set may correct and revoke it
 * too. Once it has expired, return is gone but the other two remain; a cancelled one offers
 * nothing.
 */
export function actionsOn(report: OldReport, uid: string, all: boolean, now: number): string[] {
  const status = statusOf(report, now);
  return [
    ...(status === 'active' && report.uid === uid ? ['return'] : []),
    ...(all && status !== 'cancelled' ? ['correct', 'revoke'] : []),
  ];
}

export function oldReportView(store: Store, report: OldReport, now: number): LegacyReport {
  // These are taken out of the rest because the view has them in another form, a 0 becoming null.
  const { reported_at, deadline_at, returned_at, group_no, ...rest } = report;
  return {
    ...rest,
    status: statusOf(report, now),
    display_name: nameIn(store, group_no, report.uid),
    reported_at: iso(reported_at),
    deadline_at: deadline_at ? iso(deadline_at) : null,
    returned_at: returned_at ? iso(returned_at) : null,
  };
}

type Change = 'correct' | 'revoke' | 'return';

export function changeOldReport(
  service: Service,
  uid: string,
  groupNo: string,
  id: string,
  change: Change,
  fields: Fields<LegacyReportChange>,
): LegacyReport {
  const { store, clock } = service;
  const now = clock.now();
  hallMember(store, uid, groupNo);
  const { oldReports } = reportRows(store);
  const report = oldReports.get(id);
  const all = seesAllReports(store, uid, groupNo, roundAt(store, groupNo, now));
  // A report of another hall, one that is not the caller's to see and an unknown id all get the
  // same answer.
  if (report?.group_no !== groupNo || !(all || report.uid === uid)) throw missing('报备记录不存在');
  // Comes before the check of actions, so whoever acts on an outdated row hears of the conflict
  // and not of a denial.
  expectVersion(report, fields.any('report_version'), HallErrorCode.runtimeConflict);
  if (!actionsOn(report, uid, all, now).includes(change)) throw denied('当前状态不能进行此操作');
  // A fresh number with each change, so the version a caller has seen is good for one change.
  const version = String(store.next());
  const next = oldReports.patch(id, { ...changesOf(change, fields, now), version });
  tell(service, groupNo, 'hallReportUpdated');
  return oldReportView(store, next, now);
}

function changesOf(change: Change, fields: Fields<LegacyReportChange>, now: number): Partial<OldReport> {
  if (change === 'return') return { status: 'returned', returned_at: now };
  // Reached by correct and revoke alone; a return needs no reason.
  reasonIn(fields);
  if (change === 'revoke') return { status: 'cancelled' };
  const report_count = fields.int('report_count');
  if (report_count < 1 || report_count > MOST_TIMES) throw invalid('次数必须在 1 到 100 之间');
  return { report_type: typeIn(fields), report_count };
}

function typeIn(fields: Fields<{ report_type?: string }>): string {
  const type = fields.text('report_type');
  if (!oldReportTypes.includes(type)) throw invalid('报备类型不正确');
  return type;
}

/** One of a hall that runs, as it is done in many at once. */
export function addOldReport(
  service: Service,
  uid: string,
  groupNo: string,
  fields: Fields<BatchReport>,
): void {
  const { store, clock } = service;
  const now = clock.now();
  hallMember(store, uid, groupNo);
  const report_type = typeIn(fields);
  // Needs a round that is running now, unlike changes to a report, which may come later.
  if (!roundAt(store, groupNo, now)) {
    throw new Refusal('当前群聊尚未开始排档', 409, { code: HallErrorCode.validationFailed });
  }
  keepOldReport(service, { uid, group_no: groupNo, report_type, report_count: 1, status: 'submitted' });
  tell(service, groupNo, 'hallReportUpdated');
}

/**
 * Whatever else is given replaces the defaults below, such as the deadline of a leave.
 */
type NewOldReport = Pick<OldReport, 'uid' | 'group_no' | 'report_type' | 'report_count' | 'status'> &
  Partial<OldReport>;

export function keepOldReport({ store, clock }: Service, report: NewOldReport): OldReport {
  // One number serves three fields: 12 gives the id old_12, the report number "12" and the first
  // version "12".
  const number = store.next();
  return reportRows(store).oldReports.put(`old_${number}`, {
    report_id: `old_${number}`,
    report_no: String(number),
    version: String(number),
    reported_at: clock.now(),
    deadline_at: 0,
    returned_at: 0,
    ...report,
  });
}
