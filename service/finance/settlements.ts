import { FactSource } from '../../src/hall/core/records/dataCenter.ts';
import type { SettlementMember, SettlementStatus } from '../../src/hall/core/records/finance.ts';
import { isHourMetric } from '../../src/hall/finance/ruleModel.ts';
import { columnsOf } from '../guild/dataCenter/tables.ts';
import { factsOf } from '../hall/facts.ts';
import { nameIn } from '../hall/lookups.ts';
import { beijingDay, HOUR, iso } from '../hall/rounds.ts';
import type { Fact } from '../hall/rows.ts';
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

/** A settled hour counts where it begins, and no addition by hand makes one. Whatever was revoked never was. */
function countedIn({ start, end, uid }: Period): (fact: Fact) => boolean {
  const [from, to] = [iso(start), iso(end)];
  return ({ occurred_at, revoked, metric_key, source_type, uid: owner }) =>
    occurred_at >= from &&
    occurred_at < to &&
    !revoked &&
    (!uid || owner === uid) &&
    (!isHourMetric(metric_key) || source_type === FactSource.settledHour);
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
  service.schedule.plan(Math.floor(at / HOUR) * HOUR + HOUR + AFTER_HOUR_MS, WORK, groupNo);
}

/** Issues what has ended since the last look. */
export function settleEnded(service: Service, groupNo: string, at: number): void {
  const { store } = service;
  const { clocks } = financeRows(store);
  const last = clocks.get(groupNo)?.at ?? at - HOUR;
  for (const period of periodsIn(store, groupNo, beijingDay(last), beijingDay(at) + 1, at)) {
    if (period.end <= last || period.end > at || calculationsOf(store, period).length) continue;
    if (openStatus(period) === 'preview') issue(service, period, period.end);
  }
  clocks.put(groupNo, { at });
  planSettling(service, groupNo, at);
}
