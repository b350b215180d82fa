import { FactSource } from '../../src/hall/core/records/dataCenter.ts';
import type { SettlementMember, SettlementStatus } from '../../src/hall/core/records/finance.ts';
import { isHourMetric } from '../../src/hall/finance/ruleModel.ts';
import { columnsOf } from '../guild/dataCenter/tables.ts';
import { guildRows } from '../guild/rows.ts';
import { factsOf } from '../hall/facts.ts';
import { firstUnsettledHour, nameIn } from '../hall/lookups.ts';
import { beijingDay, HOUR, iso } from '../hall/rounds.ts';
import type { Fact } from '../hall/rows.ts';
import { factsOfReport } from '../reports/reports.ts';
import { reportRows } from '../reports/rows.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { calculateSettlement, type RuleFact } from './calculate.ts';
import { type Period, periodsIn } from './periods.ts';
import { type Calculation, financeRows } from './rows.ts';

export interface Result {
  status: SettlementStatus;
  /** "0" for a result that was never issued. */
  revision: string;
  members: SettlementMember[];
}

function within({ start, end, uid }: Period): (fact: Fact) => boolean {
  const [from, to] = [iso(start), iso(end)];
  return ({ occurred_at, uid: owner }) => occurred_at >= from && occurred_at < to && (!uid || owner === uid);
}

/** A settled hour counts where it begins, and no addition by hand makes one. Whatever was revoked never was. */
function countedIn(period: Period): (fact: Fact) => boolean {
  const isWithin = within(period);
  return (fact) =>
    isWithin(fact) &&
    !fact.revoked &&
    (!isHourMetric(fact.metric_key) || fact.source_type === FactSource.settledHour);
}

const ruleFact = (fact: Fact): RuleFact => ({
  record_id: fact.record_id,
  revision: fact.revision,
  uid: fact.uid,
  metric_key: fact.metric_key,
  value: fact.statistic_method === 'text' ? '1' : fact.numeric_value,
  raw_value: fact.statistic_method === 'text' ? '1' : fact.numeric_value,
  occurred_at: fact.occurred_at,
});

/** What the rules give by the facts as they are now. */
export function calculate(store: Store, period: Period): SettlementMember[] {
  const { group_no } = period;
  const facts = factsOf(store, group_no).filter(countedIn(period));
  const names = Object.fromEntries(columnsOf(store, group_no, facts).map(({ key, name }) => [key, name]));
  return calculateSettlement(period.rules, facts.map(ruleFact), names)
    .map((member) => ({ ...member, display_name: nameIn(store, group_no, member.uid) }))
    .sort((a, b) => a.display_name.localeCompare(b.display_name, 'zh-CN'));
}

export function calculationsOf(store: Store, { group_no, ref }: Period): Calculation[] {
  return financeRows(store).by.calculations.of(`${group_no}|${ref}`);
}

/** The latest result of a period, or the calculation that was asked for. */
export function resultOf(store: Store, period: Period, revision = ''): Result | undefined {
  const issued = calculationsOf(store, period);
  const chosen = revision ? issued.find((one) => one.revision === revision) : issued.at(-1);
  if (chosen) return { status: 'issued', revision: chosen.revision, members: chosen.members };
  if (revision) return undefined;
  const status = openStatus(period);
  return { status, revision: '0', members: status === 'preview' ? calculate(store, period) : [] };
}

export function openStatus({ rules }: Period): SettlementStatus {
  if (!rules.length) return 'no_rules';
  return rules.some((rule) => rule.calculation) ? 'preview' : 'configuration_required';
}

export function issue(
  service: Service,
  period: Period,
  at: number,
  actor_uid = '',
  reason = '',
): Calculation {
  const { store } = service;
  const revision = String(calculationsOf(store, period).length + 1);
  const { group_no, ref } = period;
  const calculation = { group_no, ref, revision, at, actor_uid, reason, members: calculate(store, period) };
  return financeRows(store).calculations.put(`${group_no}|${ref}|${revision}`, calculation);
}

const WORK = 'finance.settle';
/** The hour itself ends first: its facts belong to the period. */
const AFTER_HOUR_MS = 1_000;

export function planSettling(service: Service, groupNo: string, at: number): void {
  // Counted from the last look, or saving rules in the second before it would put it off by an hour.
  const last = Math.floor((at - AFTER_HOUR_MS) / HOUR) * HOUR + AFTER_HOUR_MS;
  service.schedule.plan(last + HOUR, WORK, groupNo);
}

/**
 * Issues what has ended since the last look. An hour takes reports for an hour after its end: periods that were
 * issued meanwhile are calculated anew for them, once for all that came. Whatever else changes later waits until
 * somebody asks for it.
 */
export function settleEnded(service: Service, groupNo: string, at: number): void {
  const { store } = service;
  const { clocks } = financeRows(store);
  // Before anything can fail, or nobody would look again.
  planSettling(service, groupNo, at);
  const last = clocks.get(groupNo)?.at ?? at - HOUR;
  const late = reportedSince(store, groupNo, last);
  const from = Math.min(last, ...late.map(({ fact }) => Date.parse(fact.occurred_at)));
  // Whatever ends later still lacks hours that the hall couldn't settle.
  const until = Math.min(at, firstUnsettledHour(store, groupNo, at));
  let settled = until;
  for (const period of periodsIn(store, groupNo, beijingDay(from), beijingDay(at) + 1, at)) {
    if (period.end > until) continue;
    try {
      settle(service, period, last, late, at);
    } catch (error) {
      // The next look begins where this one did. Periods that are issued by now don't change by it.
      settled = last;
      console.error(`settlement of ${groupNo}, ${period.ref}: ${(error as Error).stack}`);
    }
  }
  clocks.put(groupNo, { at: settled });
}

function settle(service: Service, period: Period, last: number, late: LateFact[], at: number): void {
  const { store } = service;
  const issued = calculationsOf(store, period).at(-1);
  if (!issued) {
    if (period.end > last && openStatus(period) === 'preview') issue(service, period, period.end);
    return;
  }
  const isWithin = within(period);
  const isLate = late.some(({ fact, came }) => came >= period.end && isWithin(fact));
  if (isLate && amountsIn(issued.members) !== amountsIn(calculate(store, period))) {
    issue(service, period, at, '', '结算后收到报备，已自动重新计算');
  }
}

/** The service starts. Older versions stopped paying a hall for good once a settlement had failed. */
export function wakeSettling(service: Service): void {
  const { clocks, by } = financeRows(service.store);
  for (const [groupNo, [first]] of by.ruleSets.entries()) {
    planSettling(service, groupNo, clocks.get(groupNo)?.at ?? first!.since);
  }
  forgetPeriodsToCome(service);
}

/** The same for money as for the hours of a hall: what a clock far ahead has settled is settled when it ends. */
function forgetPeriodsToCome(service: Service): void {
  const { store, clock } = service;
  const { clocks, calculations, by } = financeRows(store);
  const now = clock.now();
  for (const [groupNo, { at }] of [...clocks.entries()]) {
    if (at <= now + HOUR) continue;
    // The first calculation of a period bears the time at which it ended.
    const gone = [...calculations.entries()].filter(
      ([, { group_no, ref }]) =>
        group_no === groupNo && by.calculations.of(`${group_no}|${ref}`)[0]!.at > now,
    );
    for (const [key] of gone) calculations.delete(key);
    clocks.put(groupNo, { at: now });
    planSettling(service, groupNo, now);
  }
}

interface LateFact {
  fact: Fact;
  came: number;
}

/** What has been reported since then. Whoever takes a report back within the hour has changed it as well. */
function reportedSince(store: Store, groupNo: string, last: number): LateFact[] {
  const { corrections } = guildRows(store).by;
  const revokedSince = ({ record_id, revoked }: Fact) =>
    revoked && Date.parse(corrections.of(record_id).at(-1)?.created_at ?? '') > last;
  return reportRows(store)
    .byGroup.reports.of(groupNo)
    .filter(({ created_at }) => created_at > last - HOUR)
    .flatMap((report) => factsOfReport(store, report).map((fact) => ({ fact, came: report.created_at })))
    .filter(({ fact, came }) => came >= last || revokedSince(fact));
}

/** Who gets what, and why; what people and metrics are called by now makes no difference. */
function amountsIn(members: SettlementMember[]): string {
  const byUid = members.toSorted((a, b) => (a.uid < b.uid ? -1 : 1));
  return JSON.stringify(byUid, (key, value) =>
    ['display_name', 'metric_names'].includes(key) ? undefined : value,
  );
}
