/*
 * Adds up what settlements paid over a range of days, for one hall or several, and shapes it into
 * totals, time buckets, halls and people. Each hall's periods are found first and cut down to what
 * the reader may see; their results become sums in hundredths, and turn into text when the report
 * is put together. A comparison range goes through the same steps and shares one count of people
 * with the main range. The report is built whole, then cut into pages that carry a fingerprint of
 * all of it. Issued settlements and the bytes of their periods are remembered between reports.
 */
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
  SettlementMember,
} from '../../src/hall/core/records/finance.ts';
import { settlementPeriodEnd, settlementPeriodStart } from '../../src/hall/finance/periods.ts';
import { factsOf } from '../hall/facts.ts';
import { beijingDay, DAY, dayStart, iso } from '../hall/rounds.ts';
import type { Service } from '../Service.ts';
import { centsOf, moneyText } from './money.ts';
import { currentRules, mayKnow, type Period, periodRef, periodsIn } from './periods.ts';
import { type Result, resultOf } from './settlements.ts';
import { numbered, ownRows, pageIn } from './settlementViews.ts';

export interface ReportQuery {
  uid: string;
  groupNos: string[];
  /** Days of Beijing's calendar; the second one isn't included. */
  startDate: string;
  endDate: string;
  /**
   * Empty means every cycle and the windows too; naming cycles leaves the windows out.
   */
  cycles: SettlementCycle[];
  granularity: FinanceGranularity;
  scope: DataScope;
  comparison: string;
  /**
   * Read when the comparison is neither the previous week nor the previous day.
   */
  compareStartDate: string;
  compareEndDate: string;
}

type WholeReport = Omit<FinanceReport, 'pagination' | 'snapshot'>;

/** What somebody got in one settlement, in hundredths. */
interface Amounts {
  uid: string;
  display_name: string;
  total: bigint;
  categories: [string, bigint][];
}

/**
 * One period of one hall, as far as the reader may see it.
 */
interface Settled {
  ref: PeriodRef;
  /** Everybody who counts for the reader. */
  people: Amounts[];
  /** Nothing where nobody is. */
  total?: bigint;
}

interface Earned {
  /**
   * Taken from the last period the person appears in, so a changed display name shows in its
   * newest form.
   */
  latest: Amounts;
  period_refs: PeriodRef[];
  /**
   * Stays undefined until a settlement other than a preview names the person, so that the report
   * shows an empty text and not a zero.
   */
  calculated?: bigint;
  preview?: bigint;
  /** Only what is settled counts here. */
  categories: Map<string, bigint>;
}

/**
 * Days are counted from 1970-01-01, so 1970-01-02 is day 1. Parsing the date as UTC makes the
 * division come out whole, and `dateOf` turns the number back the same way.
 */
const dayOf = (date: string) => Date.parse(`${date}T00:00Z`) / DAY;
const dateOf = (day: number) => new Date(day * DAY).toISOString().slice(0, 10);
const datesIn = (from: number, to: number) =>
  Array.from({ length: Math.max(0, to - from) }, (_, index) => dateOf(from + index));

/** The money of a range, read once for all of its pages. */
export function reportOf(service: Service, query: ReportQuery): WholeReport {
  const { startDate, endDate, comparison } = query;
  // Made once and handed to both ranges, since building it walks through all facts of the halls.
  const rosterOf = rosterCounter(service, query);
  const range = rangeOf(service, query, rosterOf, startDate, endDate);
  const earned = earnedBy(range.settled);
  // Several halls are asked for their sums; what lies behind those is asked hall by hall, and is long for a year.
  const isOverview = query.groupNos.length > 1;
  const report: WholeReport = {
    start_date: startDate,
    end_date: endDate,
    totals: range.totals,
    categories: categoriesOf(earned),
    members: numbered(service.store, membersOf(earned)).map((member) =>
      isOverview ? { ...member, period_refs: [] } : member,
    ),
    buckets: range.buckets,
    groups: query.groupNos.map((group_no) => {
      const settled = range.settled.filter(({ ref }) => ref.group_no === group_no);
      // Somebody who worked in two halls counts in each of them here but once in the roster of the
      // totals, so the halls' counts need not add up to it.
      const roster = rosterOf([group_no], range.days);
      return { group_no, totals: totalsOf(settled, roster), roster, periods: [] };
    }),
    periods: isOverview ? [] : range.settled.map(({ ref }) => ref),
  };
  if (!comparison) return report;
  // Both ends move by the same number of days, so the length is kept: 2027-02-08 to 2027-02-15 is
  // compared with 2027-02-01 to 2027-02-08. A comparison without a fixed shift brings its own
  // dates.
  const shift = { previous_week: -7, previous_day: -1 }[comparison];
  const [from, to] =
    shift === undefined
      ? [query.compareStartDate, query.compareEndDate]
      : [addShanghaiDays(startDate, shift), addShanghaiDays(endDate, shift)];
  const { totals, buckets } = rangeOf(service, query, rosterOf, from, to);
  return { ...report, comparison: { start_date: from, end_date: to, totals, buckets } };
}

/**
 * Says whether a later page still belongs to what the first one showed. The periods are in it once, not for each
 * person again: of a year that would take longer than all the rest.
 */
export function snapshotOf({ members, ...report }: WholeReport): string {
  // For a single hall the periods stay in the report itself with their status and revision, so a
  // recalculation changes the result even where no amount moves.
  const people = members.map(({ period_refs: _, ...member }) => member);
  return createHash('sha256')
    .update(JSON.stringify([report, people]))
    .digest('base64url')
    .slice(0, 16);
}

/**
 * The snapshot is taken of the whole report, not of the page, so all pages of unchanged data bear
 * the same one.
 */
export function pageOfReport(report: WholeReport, page: number, limit: number): FinanceReport {
  const { items, pagination } = pageIn(report.members, page, limit);
  return { ...report, members: items, pagination, snapshot: snapshotOf(report) };
}

/** Each with the comma before it. */
const periodBytes = new WeakMap<PeriodRef, Buffer>();

/**
 * Found again by the object and not by its content, so a period must not be altered once it has
 * been written. This pays off for issued settlements, whose period objects are kept between
 * reports.
 */
function bytesOf(period: PeriodRef): Buffer {
  const known = periodBytes.get(period);
  if (known) return known;
  const bytes = Buffer.from(`,${JSON.stringify(period)}`);
  periodBytes.set(period, bytes);
  return bytes;
}

/** The answer as JSON. In a year each person names hundreds of periods, the same for all: they are written once. */
export function reportJSON({ members, periods, ...report }: FinanceReport): Buffer {
  const parts: Buffer[] = [];
  const write = (text: string) => parts.push(Buffer.from(text));
  const writePeriods = (name: string, list: PeriodRef[]) => {
    write(`,"${name}":[`);
    for (const [index, period] of list.entries())
      parts.push(index ? bytesOf(period) : bytesOf(period).subarray(1));
    write(']');
  };
  // Dropping the closing brace leaves the object open for the two lists: {"a":1} becomes {"a":1
  // and then ,"periods":[ follows. The brace comes back at the very end. This needs at least one
  // field before the lists, or the comma would stand first.
  write(JSON.stringify(report).slice(0, -1));
  writePeriods('periods', periods);
  write(',"members":[');
  for (const [index, { period_refs, ...member }] of members.entries()) {
    // Left open in the same way, so that the person's periods can be added from the remembered
    // bytes.
    write(`${index ? ',' : ''}${JSON.stringify(member).slice(0, -1)}`);
    writePeriods('period_refs', period_refs);
    write('}');
  }
  write(']}');
  return Buffer.concat(parts);
}

function rangeOf(
  service: Service,
  query: ReportQuery,
  rosterOf: ReturnType<typeof rosterCounter>,
  startDate: string,
  endDate: string,
) {
  const { store, clock } = service;
  const [from, to] = [dayOf(startDate), dayOf(endDate)];
  const settled = query.groupNos.flatMap((groupNo): Settled[] => {
    // Other newcomers' windows go before anything is added up, so their money doesn't show in the
    // totals either.
    const periods = periodsIn(store, groupNo, from, to, clock.now(), query.cycles).filter((period) =>
      mayKnow(period, query),
    );
    if (!periods.length) return daysWithoutRules(service, groupNo, from, to);
    return periods.map((period) => {
      const settled = settledOf(period, resultOf(store, period)!);
      if (query.scope === 'all') return settled;
      // The total from `settledOf` covers everybody, so it is added up again for the rows that
      // remain. The result is a new object because the other one may be remembered and serve other
      // readers.
      const people = ownRows(settled.people, query.scope, query.uid);
      return { ...settled, people, total: sum(people.map(({ total }) => total)) };
    });
  });
  const issuedOn = new Map<string, bigint>();
  for (const { ref, total } of settled) {
    if (ref.status !== 'issued' || total === undefined) continue;
    // The whole amount falls on the period's last day. A week from Monday 2027-02-01 is booked on
    // 2027-02-07, and a report by days shows nothing of it on the six days before.
    issuedOn.set(ref.attribution_date, (issuedOn.get(ref.attribution_date) ?? 0n) + total);
  }
  const days = datesIn(from, to);
  const buckets = bucketsOf(from, to, query.granularity).map(([start, end]): FinanceBucket => {
    // `days` begins at `from`, so a day's place in it is its number less `from`.
    const own = days.slice(start - from, end - from);
    // The end is the first day after the bucket. After the last bucket the list has no such day,
    // and the end of the range stands in.
    const dates = { start_date: own[0]!, end_date: days[end - from] ?? endDate };
    // What is still to come has neither money nor people.
    if (dayStart(start) > clock.now()) return dates;
    const calculated = textOf(sum(own.map((date) => issuedOn.get(date))));
    return { ...dates, totals: { calculated }, roster: rosterOf(query.groupNos, own) };
  });
  // Counted anew over all days and not added up from the buckets, where somebody who worked on two
  // days may appear twice.
  const roster = rosterOf(query.groupNos, days);
  return { settled, days, buckets, totals: totalsOf(settled, roster) };
}

/** Where nobody has written a rule, each day says so. */
function daysWithoutRules({ store, clock }: Service, group_no: string, from: number, to: number): Settled[] {
  // Goes by the rules of today: a hall that has some now gets no such days, even for a range
  // before they began.
  if (currentRules(store, group_no).rules.length) return [];
  // Today is included and later days are left out, however far the range reaches.
  const last = Math.min(to, beijingDay(clock.now()) + 1);
  return Array.from({ length: Math.max(0, last - from) }, (_, index): Settled => {
    const [start, end] = [dayStart(from + index), dayStart(from + index + 1)];
    const period: Period = {
      ...{ group_no, ref: `daily|${start}`, kind: 'calendar', cycle: 'daily', start, end },
      rules: [],
    };
    return { ref: periodRef(period, 'no_rules', '0'), people: [] };
  });
}

/**
 * Buckets use the borders of the settlement cycles, so a Monday week's settlement ends together
 * with a bucket of Monday weeks.
 */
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
    // The first bucket starts at `from` even in the middle of a week, and the last one is cut at
    // `to`. With Monday weeks, 2027-02-03 to 2027-02-16 gives pieces starting on the 3rd, the 8th
    // and the 15th, the last one a single day long.
    const end = beijingDay(settlementPeriodEnd(settlementPeriodStart(iso(dayStart(day)), cycle), cycle));
    buckets.push([day, Math.min(end, to)]);
    day = end;
  }
  return buckets;
}

/** Counts different people with a settled hour, whatever they earned by it. Reads the facts once for all buckets. */
function rosterCounter({ store }: Service, { groupNos, scope, uid: reader }: ReportQuery) {
  // By hall, then by date, the people who worked.
  const halls = new Map<string, Map<string, Set<string>>>();
  for (const groupNo of groupNos) {
    const people = new Map<string, Set<string>>();
    halls.set(groupNo, people);
    // Most facts belong to the same day as the one before.
    let date = '';
    let known = new Set<string>();
    for (const { revoked, source_type, business_date, uid } of factsOf(store, groupNo)) {
      if (revoked || source_type !== FactSource.settledHour || (scope === 'mine' && uid !== reader)) continue;
      if (business_date !== date) {
        date = business_date;
        // Facts that jump between dates cost a lookup but lose nobody, because the set already
        // begun for a date is taken up again.
        known = people.get(date) ?? new Set();
        people.set(date, known);
      }
      known.add(uid);
    }
  }
  return (groups: string[], days: string[]): FinanceRoster => {
    // One set for all halls and days asked for, so each person counts once.
    const counted = new Set<string>();
    for (const date of days) {
      for (const groupNo of groups) {
        for (const uid of halls.get(groupNo)?.get(date) ?? []) counted.add(uid);
      }
    }
    return { count: counted.size };
  };
}

/**
 * Undefined if every amount is, and otherwise the sum of the rest: undefined and 5n give 5n, while
 * a real 0n stays 0n.
 */
const sum = (amounts: (bigint | undefined)[]) =>
  amounts.reduce((all, one) => (one === undefined ? all : (all ?? 0n) + one), undefined);

/** Nothing is no amount, not 0. */
const textOf = (cents: bigint | undefined) => (cents === undefined ? '' : moneyText(cents));

const amountOf = (settled: Settled[], status: string) =>
  textOf(sum(settled.map(({ ref, total }) => (ref.status === status ? total : undefined))));

function totalsOf(settled: Settled[], roster: FinanceRoster): FinanceTotals {
  const statuses: FinanceTotals['statuses'] = {};
  // Counts periods, not people; days without rules are among them.
  for (const { ref } of settled) statuses[ref.status] = (statuses[ref.status] ?? 0) + 1;
  return { calculated: amountOf(settled, 'issued'), preview: amountOf(settled, 'preview'), roster, statuses };
}

/** Issued settlements never change, so each is added up once. */
const addedUp = new WeakMap<SettlementMember[], Settled>();

function settledOf(period: Period, { status, revision, members }: Result): Settled {
  // The list of members is the key, so a recalculation that brings a new list is added up afresh.
  // A preview isn't kept, as its figures can still move.
  const known = addedUp.get(members);
  if (known) return known;
  const people = members.map(({ uid, display_name, total, lines }) => {
    const categories = new Map<string, bigint>();
    for (const { category, amount, matched } of lines) {
      // Lines that didn't match add nothing to a category. The person's total is taken as the
      // settlement states it, not from these lines.
      if (matched) categories.set(category, (categories.get(category) ?? 0n) + centsOf(amount));
    }
    return { uid, display_name, total: centsOf(total), categories: [...categories] };
  });
  const ref = periodRef(period, status, revision);
  const settled = { ref, people, total: sum(people.map(({ total }) => total)) };
  if (status === 'issued') addedUp.set(members, settled);
  return settled;
}

/** One row for each person in each hall. */
function earnedBy(settled: Settled[]): Earned[] {
  // Keyed by hall first, so somebody who earned in two halls gets two rows. Within a hall the
  // periods come in order of their end, which makes the last one seen the latest.
  const halls = new Map<string, Map<string, Earned>>();
  for (const { ref, people } of settled) {
    const rows = halls.get(ref.group_no) ?? new Map<string, Earned>();
    halls.set(ref.group_no, rows);
    for (const latest of people) {
      let row = rows.get(latest.uid);
      if (!row) {
        row = { latest, period_refs: [], categories: new Map() };
        rows.set(latest.uid, row);
      }
      row.latest = latest;
      row.period_refs.push(ref);
      // Previews are kept apart and leave the categories alone, so the categories belong to
      // `calculated`.
      if (ref.status === 'preview') row.preview = (row.preview ?? 0n) + latest.total;
      else {
        row.calculated = (row.calculated ?? 0n) + latest.total;
        for (const [category, cents] of latest.categories)
          row.categories.set(category, (row.categories.get(category) ?? 0n) + cents);
      }
    }
  }
  return [...halls.values()].flatMap((rows) => [...rows.values()]);
}

function categoriesOf(earned: Pick<Earned, 'categories'>[]): FinanceReport['categories'] {
  const names = new Set(earned.flatMap(({ categories }) => [...categories.keys()]));
  return [...names].map((category) => ({
    category,
    amounts: { calculated: textOf(sum(earned.map(({ categories }) => categories.get(category)))) },
  }));
}

/** Whoever got most stands first. */
function membersOf(earned: Earned[]): FinanceReportMember[] {
  // Sorts a copy. Whoever has just a preview ranks as 0, and equal amounts are ordered by uid, so
  // the order is the same on every request and pages neither repeat nor skip a person. Each row
  // has at least one period, because `earnedBy` adds one as it creates the row.
  return earned
    .toSorted(({ calculated: a = 0n, latest }, { calculated: b = 0n, latest: other }) =>
      a === b ? latest.uid.localeCompare(other.uid) : a < b ? 1 : -1,
    )
    .map(({ latest: { uid, display_name }, period_refs, calculated, preview, categories }) => ({
      group_no: period_refs[0]!.group_no,
      uid,
      display_name,
      categories: categoriesOf([{ categories }]),
      amounts: { calculated: textOf(calculated), preview: textOf(preview) },
      period_refs,
    }));
}
