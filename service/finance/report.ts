import { createHash } from 'node:crypto';
import { addShanghaiDays } from '../../src/base/Utils/calendar.ts';
import { type DataScope, FactSource } from '../../src/hall/core/records/dataCenter.ts';
import type {
  FinanceBucket,
  FinanceGranularity,
  FinanceReport,
  FinanceReportMember,
  FinanceRoster,
  FinanceTotals,
  PeriodRef,
  SettlementCycle,
} from '../../src/hall/core/records/finance.ts';
import { settlementPeriodEnd, settlementPeriodStart } from '../../src/hall/finance/periods.ts';
import { factsOf } from '../hall/facts.ts';
import { beijingDay, DAY, dayStart, iso } from '../hall/rounds.ts';
import type { Service } from '../Service.ts';
import { centsOf, sumOf } from './money.ts';
import { attributionDay, currentRules, mayKnow, type Period, periodRef, periodsIn } from './periods.ts';
import { resultOf } from './settlements.ts';
import { ownRows, pageIn } from './settlementViews.ts';

export interface ReportQuery {
  uid: string;
  groupNos: string[];
  /** Days of Beijing's calendar; the second one isn't included. */
  startDate: string;
  endDate: string;
  cycles: SettlementCycle[];
  granularity: FinanceGranularity;
  scope: DataScope;
  comparison: string;
  compareStartDate: string;
  compareEndDate: string;
}

type WholeReport = Omit<FinanceReport, 'pagination' | 'snapshot'>;

interface Settled {
  period: Period;
  ref: PeriodRef;
  /** Of everybody who counts for the reader. */
  members: ReturnType<typeof ownRows>;
}

const dayOf = (date: string) => Date.parse(`${date}T00:00Z`) / DAY;
const dateOf = (day: number) => new Date(day * DAY).toISOString().slice(0, 10);

/** The money of a range, read once for all of its pages. */
export function reportOf(service: Service, query: ReportQuery): WholeReport {
  const { startDate, endDate, comparison } = query;
  const range = rangeOf(service, query, startDate, endDate);
  const members = membersOf(range.settled);
  const report: WholeReport = {
    start_date: startDate,
    end_date: endDate,
    totals: range.totals,
    categories: categoriesOf(
      range.settled.flatMap((one) => one.members.map((member) => ({ ...one, member }))),
    ),
    members,
    buckets: range.buckets,
    groups: query.groupNos.map((group_no) => {
      const settled = range.settled.filter(({ period }) => period.group_no === group_no);
      const roster = rosterOf(service, query, [group_no], dayOf(startDate), dayOf(endDate));
      return { group_no, totals: totalsOf(settled, roster), roster, periods: settled.map(({ ref }) => ref) };
    }),
    periods: range.settled.map(({ ref }) => ref),
  };
  if (!comparison) return report;
  const shift = { previous_week: -7, previous_day: -1 }[comparison];
  const [from, to] =
    shift === undefined
      ? [query.compareStartDate, query.compareEndDate]
      : [addShanghaiDays(startDate, shift), addShanghaiDays(endDate, shift)];
  const { totals, buckets } = rangeOf(service, query, from, to);
  return { ...report, comparison: { start_date: from, end_date: to, totals, buckets } };
}

/** Says whether a later page still belongs to what the first one showed. */
export const snapshotOf = (report: WholeReport) =>
  createHash('sha256').update(JSON.stringify(report)).digest('base64url').slice(0, 16);

export function pageOfReport(report: WholeReport, page: number, limit: number): FinanceReport {
  const { items, pagination } = pageIn(report.members, page, limit);
  return { ...report, members: items, pagination, snapshot: snapshotOf(report) };
}

function rangeOf(service: Service, query: ReportQuery, startDate: string, endDate: string) {
  const { store, clock } = service;
  const [from, to] = [dayOf(startDate), dayOf(endDate)];
  const settled = query.groupNos.flatMap((groupNo): Settled[] => {
    const periods = periodsIn(store, groupNo, from, to, clock.now(), query.cycles).filter((period) =>
      mayKnow(period, query),
    );
    if (!periods.length) return daysWithoutRules(service, groupNo, from, to);
    return periods.map((period) => {
      const { status, revision, members } = resultOf(store, period)!;
      return {
        period,
        ref: periodRef(period, status, revision),
        members: ownRows(members, query.scope, query.uid),
      };
    });
  });
  const buckets = bucketsOf(from, to, query.granularity).map(([start, end]): FinanceBucket => {
    const dates = { start_date: dateOf(start), end_date: dateOf(end) };
    // What is still to come has neither money nor people.
    if (dayStart(start) > clock.now()) return dates;
    const some = settled.filter(
      ({ period }) => attributionDay(period) >= start && attributionDay(period) < end,
    );
    const roster = rosterOf(service, query, query.groupNos, start, end);
    return { ...dates, totals: { calculated: amountOf(some, 'issued') }, roster };
  });
  const roster = rosterOf(service, query, query.groupNos, from, to);
  return { settled, buckets, totals: totalsOf(settled, roster) };
}

/** Where nobody has written a rule, each day says so. */
function daysWithoutRules({ store, clock }: Service, group_no: string, from: number, to: number): Settled[] {
  if (currentRules(store, group_no).rules.length) return [];
  const last = Math.min(to, beijingDay(clock.now()) + 1);
  return Array.from({ length: Math.max(0, last - from) }, (_, index): Settled => {
    const [start, end] = [dayStart(from + index), dayStart(from + index + 1)];
    const period: Period = {
      ...{ group_no, ref: `daily|${start}`, kind: 'calendar', cycle: 'daily', start, end },
      rules: [],
    };
    return { period, ref: periodRef(period, 'no_rules', '0'), members: [] };
  });
}

const cycleOfGranularity: Record<FinanceGranularity, SettlementCycle> = {
  day: 'daily',
  week_monday: 'weekly_monday',
  week_wednesday: 'weekly_wednesday',
  month: 'monthly',
};

/** The range cut at the borders of its weeks or months. */
function bucketsOf(from: number, to: number, granularity: FinanceGranularity): [number, number][] {
  const cycle = cycleOfGranularity[granularity];
  const buckets: [number, number][] = [];
  for (let day = from; day < to; ) {
    const end = beijingDay(settlementPeriodEnd(settlementPeriodStart(iso(dayStart(day)), cycle), cycle));
    buckets.push([day, Math.min(end, to)]);
    day = end;
  }
  return buckets;
}

/** Different people with a settled hour, whatever they earned by it. */
function rosterOf(
  { store }: Service,
  query: ReportQuery,
  groupNos: string[],
  from: number,
  to: number,
): FinanceRoster {
  const people = new Set<string>();
  const [start, end] = [iso(dayStart(from)), iso(dayStart(to))];
  for (const groupNo of groupNos) {
    for (const { revoked, source_type, occurred_at, uid } of factsOf(store, groupNo)) {
      if (revoked || source_type !== FactSource.settledHour || occurred_at < start || occurred_at >= end)
        continue;
      if (query.scope === 'all' || uid === query.uid) people.add(uid);
    }
  }
  return { count: people.size };
}

const amountOf = (settled: Settled[], status: string) =>
  sumOf(
    settled
      .filter(({ ref }) => ref.status === status)
      .flatMap(({ members }) => members.map((member) => member.total)),
  );

function totalsOf(settled: Settled[], roster: FinanceRoster): FinanceTotals {
  const statuses: FinanceTotals['statuses'] = {};
  for (const { ref } of settled) statuses[ref.status] = (statuses[ref.status] ?? 0) + 1;
  return { calculated: amountOf(settled, 'issued'), preview: amountOf(settled, 'preview'), roster, statuses };
}

type MemberResult = Settled & { member: Settled['members'][number] };

/** Only what is settled counts here. */
function categoriesOf(results: MemberResult[]): FinanceReport['categories'] {
  const amounts = new Map<string, string[]>();
  for (const { ref, member } of results) {
    if (ref.status !== 'issued') continue;
    for (const { category, amount, matched } of member.lines) {
      if (matched) amounts.set(category, [...(amounts.get(category) ?? []), amount]);
    }
  }
  return [...amounts].map(([category, list]) => ({ category, amounts: { calculated: sumOf(list) } }));
}

function membersOf(settled: Settled[]): FinanceReportMember[] {
  const rows = new Map<string, MemberResult[]>();
  for (const one of settled) {
    for (const member of one.members) {
      const key = `${one.period.group_no}|${member.uid}`;
      const known = rows.get(key);
      if (known) known.push({ ...one, member });
      else rows.set(key, [{ ...one, member }]);
    }
  }
  const totals = (results: MemberResult[], status: string) =>
    sumOf(results.filter(({ ref }) => ref.status === status).map(({ member }) => member.total));
  return [...rows.values()]
    .map((results): FinanceReportMember => {
      const { period, member } = results.at(-1)!;
      return {
        group_no: period.group_no,
        uid: member.uid,
        display_name: member.display_name,
        categories: categoriesOf(results),
        amounts: { calculated: totals(results, 'issued'), preview: totals(results, 'preview') },
        period_refs: results.map(({ ref }) => ref),
      };
    })
    .sort((a, b) => {
      const difference = centsOf(b.amounts.calculated || '0') - centsOf(a.amounts.calculated || '0');
      return difference > 0n ? 1 : difference < 0n ? -1 : a.uid.localeCompare(b.uid);
    });
}
