import type { BenefitRule } from '../../src/hall/core/records/benefitRules.ts';
import type { DataScope } from '../../src/hall/core/records/dataCenter.ts';
import type { PeriodRef, SettlementCycle, WindowKind } from '../../src/hall/core/records/finance.ts';
import { settlementPeriodEnd, settlementPeriodStart } from '../../src/hall/finance/periods.ts';
import { beijingDay, DAY, dayStart, HOUR, iso } from '../hall/rounds.ts';
import { hallRows } from '../hall/rows.ts';
import { perStore } from '../store/perStore.ts';
import type { Store } from '../store/Store.ts';
import { metricsReadBy } from './calculate.ts';
import { financeRows, type RuleSet } from './rows.ts';

export const CYCLES: SettlementCycle[] = ['daily', 'weekly_monday', 'weekly_wednesday', 'monthly'];
const WEEK = 7 * DAY;

/** A period of the calendar or a window, with the rules that were in force when it began. */
export interface Period {
  group_no: string;
  /** Unique in its hall. */
  ref: string;
  kind: 'calendar' | WindowKind;
  cycle: SettlementCycle | '';
  start: number;
  end: number;
  rules: BenefitRule[];
  /** A newcomer's window is about him alone. */
  uid?: string;
}

export function currentRules(store: Store, groupNo: string): Readonly<RuleSet> {
  return (
    ruleSetAt(store, groupNo, Number.POSITIVE_INFINITY) ?? {
      group_no: groupNo,
      version: '0',
      since: 0,
      rules: [],
    }
  );
}

function ruleSetAt(store: Store, groupNo: string, at: number): RuleSet | undefined {
  return financeRows(store)
    .by.ruleSets.of(groupNo)
    .findLast(({ since }) => since <= at);
}

export function calendarPeriod(store: Store, groupNo: string, cycle: SettlementCycle, at: number): Period {
  const start = settlementPeriodStart(iso(at), cycle);
  const rules = ruleSetAt(store, groupNo, start)?.rules ?? [];
  return {
    group_no: groupNo,
    ref: `${cycle}|${start}`,
    kind: 'calendar',
    cycle,
    start,
    end: settlementPeriodEnd(start, cycle),
    rules: rules.filter((rule) => rule.settlement_cycle === cycle),
  };
}

/** A newcomer's window is nobody else's business but the managers'. */
export const mayKnow = ({ uid: newcomer }: Period, { uid, scope }: { uid: string; scope: DataScope }) =>
  scope === 'all' || !newcomer || newcomer === uid;

/** The day that a period counts for is its last one. */
export const attributionDay = ({ end }: Pick<Period, 'end'>) => beijingDay(end - 1);

/** What has begun keeps its rules, so a year of it is worked out once: until the hall gets another set of rules. */
const begun = perStore(() => new Map<string, Map<number, Period[]>>());

/** All that counts for days from `from` to before `to`, as far as it has begun by `now`. */
export function periodsIn(
  store: Store,
  groupNo: string,
  from: number,
  to: number,
  now: number,
  cycles: readonly SettlementCycle[] = [],
): Period[] {
  const sets = financeRows(store).by.ruleSets.of(groupNo).length;
  const remembering = (kind: string, find: (start: number) => Period[]) => {
    const name = `${groupNo}|${sets}|${kind}`;
    const known = begun(store).get(name) ?? new Map<number, Period[]>();
    begun(store).set(name, known);
    return (start: number): Period[] => {
      const found = known.get(start) ?? find(start);
      if (start < now) known.set(start, found);
      return found;
    };
  };
  const periods: Period[] = [];
  for (const cycle of cycles.length ? cycles : CYCLES) {
    const beginningAt = remembering(cycle, (start) => [calendarPeriod(store, groupNo, cycle, start)]);
    let start = settlementPeriodStart(iso(dayStart(from)), cycle);
    while (start < Math.min(dayStart(to), now + 1)) {
      const [period] = beginningAt(start);
      if (period!.rules.length) periods.push(period!);
      start = period!.end;
    }
  }
  if (!cycles.length) {
    const nightsFrom = remembering('night', (start) => nightsOf(store, groupNo, beijingDay(start)));
    for (let day = from - 1; day < to; day++) periods.push(...nightsFrom(dayStart(day)));
    periods.push(...newcomerWindowsOf(store, groupNo));
  }
  const [first, end] = [dayStart(from), dayStart(to)];
  return periods
    .filter((period) => period.start <= now && period.end > first && period.end <= end)
    .sort((a, b) => a.end - b.end || (a.ref < b.ref ? -1 : 1));
}

/** One window a day for each pair of hours that the rules name. */
function nightsOf(store: Store, groupNo: string, day: number): Period[] {
  const nights = new Map<string, Period>();
  for (const rule of ruleSetAt(store, groupNo, dayStart(day))?.rules ?? []) {
    const { kind, overnight } = rule.qualification_window ?? {};
    if (kind !== 'overnight' || !overnight) continue;
    const { start_hour, end_hour } = overnight;
    // Without a calculation a rule may still lack its hours.
    if (![start_hour, end_hour].every((hour) => Number.isInteger(hour) && hour >= 0 && hour <= 23)) continue;
    const ref = `overnight_${day}_${start_hour}_${end_hour}`;
    const night = nights.get(ref) ?? {
      group_no: groupNo,
      ref,
      kind,
      cycle: '' as const,
      start: dayStart(day) + start_hour * HOUR,
      end: dayStart(end_hour > start_hour ? day : day + 1) + end_hour * HOUR,
      rules: [],
    };
    night.rules.push(rule);
    nights.set(ref, night);
  }
  return [...nights.values()];
}

const newcomersOf = (store: Store, groupNo: string) =>
  [...hallRows(store).visitors.values()].filter(({ group_no }) => group_no === groupNo);

const newcomerWindowsOf = (store: Store, groupNo: string) =>
  newcomersOf(store, groupNo).flatMap(
    ({ uid, entered_at }) => newcomerWindow(store, groupNo, uid, entered_at) ?? [],
  );

function newcomerWindow(store: Store, groupNo: string, uid: string, start: number): Period | undefined {
  const set = ruleSetAt(store, groupNo, dayStart(beijingDay(start)));
  const rules = set?.rules.filter((rule) => rule.qualification_window?.kind === 'newcomer') ?? [];
  if (!rules.length) return undefined;
  const shared = { group_no: groupNo, kind: 'newcomer', cycle: '', rules, uid } as const;
  return { ...shared, ref: `newcomer_${uid}`, start, end: start + WEEK };
}

export function windowOf(store: Store, groupNo: string, id: string): Period | undefined {
  const [kind, key] = id.split('_');
  if (kind === 'overnight') return nightsOf(store, groupNo, Number(key)).find(({ ref }) => ref === id);
  const newcomer = newcomersOf(store, groupNo).find(({ uid }) => id === `newcomer_${uid}`);
  return newcomer && newcomerWindow(store, groupNo, newcomer.uid, newcomer.entered_at);
}

/** Whether a settlement has counted what somebody did then. `came`: when it was reported. */
export function isPaidFor(
  store: Store,
  groupNo: string,
  uid: string,
  metric: string,
  at: number,
  came = at,
): boolean {
  const { clocks, by } = financeRows(store);
  // The first calculation bears the time at which its period ended, but counts all that had come when it was made.
  const looked = clocks.get(groupNo)?.at ?? 0;
  const day = beijingDay(at);
  const entered = hallRows(store).visitors.get(`${groupNo}|${uid}`)?.entered_at;
  const window = entered === undefined ? undefined : newcomerWindow(store, groupNo, uid, entered);
  return [
    ...CYCLES.map((cycle) => calendarPeriod(store, groupNo, cycle, at)),
    ...nightsOf(store, groupNo, day - 1),
    ...nightsOf(store, groupNo, day),
    ...(window ? [window] : []),
  ].some(
    ({ ref, start, end, rules }) =>
      start <= at &&
      at < end &&
      by.calculations
        .of(`${groupNo}|${ref}`)
        .some((calculation) => Math.max(calculation.at, looked) >= came) &&
      metricsReadBy(rules).has(metric),
  );
}

export function periodRef(period: Period, status: PeriodRef['status'], revision: string): PeriodRef {
  const { group_no, ref, kind, cycle, start, end } = period;
  return {
    key: `${group_no}|${ref}`,
    group_no,
    attribution_date: new Date(attributionDay(period) * DAY).toISOString().slice(0, 10),
    kind,
    cycle,
    status,
    start_at: iso(start),
    end_at: iso(end),
    window_id: kind === 'calendar' ? '' : ref,
    revision,
  };
}
