import {
  formatScaledDecimal,
  parseDecimalString,
  trimDecimalZeros,
} from '../../../src/base/Utils/decimals.ts';
import type { DecimalText } from '../../../src/hall/core/records/common.ts';
import {
  type DataCenterMetricValue,
  type DataCenterRow,
  type DataCenterStatisticCard,
  FactSource,
  type MetricDefinition,
} from '../../../src/hall/core/records/dataCenter.ts';
import { micMetrics, unitOf } from '../../hall/facts.ts';
import { nameIn } from '../../hall/lookups.ts';
import { beijingDay, DAY, dayStart, HOUR } from '../../hall/rounds.ts';
import { type Fact, hallRows } from '../../hall/rows.ts';
import { statisticTypesOf } from '../../hall/settings.ts';
import type { Store } from '../../store/Store.ts';
import { countedFacts, type FactQuery, timeOf } from './query.ts';

/** All that a hall counts: the lineup by itself, and what members report. */
export function metricsOf(store: Store, groupNo: string): MetricDefinition[] {
  const counted = Object.values(micMetrics);
  const reported = statisticTypesOf(store, groupNo)
    .filter(({ type_id }) => !(type_id in micMetrics))
    .map(({ type_id, name, business_unit, method, enabled }) => ({
      ...{ key: type_id, name, business_unit, method, source: 'report' },
      status: enabled ? 'active' : 'inactive',
      authority_profile: 'report_submission',
    }));
  return [...counted, ...reported].map(complete);
}

function complete(metric: MetricDefinition): MetricDefinition {
  return {
    status: 'active',
    snapshot_status: '',
    authority_profile: '',
    ...metric,
    column_id: metric.key,
    unit: unitOf(metric),
    value_type: metric.method === 'text' ? 'text' : 'number',
  };
}

/** Those of today, and whatever has been deleted since but still has facts here. */
export function columnsOf(store: Store, groupNo: string, facts: Fact[]): MetricDefinition[] {
  const metrics = new Map(metricsOf(store, groupNo).map((metric) => [metric.key, metric]));
  for (const fact of facts) {
    if (metrics.has(fact.metric_key)) continue;
    const gone = {
      key: fact.metric_key,
      name: fact.metric_name_snapshot,
      business_unit: fact.business_unit_snapshot,
      method: fact.statistic_method,
      source: 'report',
      status: 'inactive',
    };
    metrics.set(fact.metric_key, complete(gone));
  }
  return [...metrics.values()];
}

export function sum(facts: Fact[]): DecimalText {
  // The same few numbers come thousands of times.
  const counts = new Map<string, number>();
  for (const { numeric_value: text } of facts) counts.set(text, (counts.get(text) ?? 0) + 1);
  const values = [...counts].map(([text, count]) => ({ ...parseDecimalString(text), count }));
  const scale = values.reduce((most, value) => Math.max(most, value.scale), 0);
  const total = values.reduce((all, { negative, digits, scale: own, count }) => {
    const value = BigInt(digits) * 10n ** BigInt(scale - own) * BigInt(count);
    return negative ? all - value : all + value;
  }, 0n);
  const digits = String(total < 0n ? -total : total);
  return trimDecimalZeros(formatScaledDecimal({ negative: total < 0n, digits }, scale));
}

/** Items by what they have in common, in the order in which each group begins. */
function grouped<Item>(items: Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}

const byMetric = (facts: Fact[]) => grouped(facts, ({ metric_key }) => metric_key);

function valuesOf(facts: Fact[]): DataCenterMetricValue[] {
  return [...byMetric(facts)].map(([key, own]) => ({
    column_id: key,
    key,
    numeric_value: sum(own),
    record_count: String(own.length),
  }));
}

/**
 * The rows of a table. A page shows few of many: `groups` only brings the facts of each row into order, and `row`
 * adds those of one up.
 */
export interface Rows {
  groups(store: Store, facts: Fact[]): Fact[][];
  row(store: Store, facts: Fact[]): DataCenterRow;
}

/** One row for each person, whoever did most first. */
export const summary: Rows = {
  groups: (_, facts) => [...grouped(facts, ({ uid }) => uid).values()].sort((a, b) => b.length - a.length),
  row(store, facts) {
    const { group_no, uid } = facts[0]!;
    return { uid, display_name: nameIn(store, group_no, uid), metrics: valuesOf(facts) };
  },
};

/** One row for each person and hour, the latest hour first. What belongs to no hour makes a row for its day. */
export const daily: Rows = {
  groups: (store, facts) =>
    [...grouped(facts, ({ period_key }) => period_key).values()]
      .map((own) => ({ own, start: startOf(store, own[0]!) }))
      .sort((a, b) => b.start - a.start)
      .flatMap(({ own }) => [...grouped(own, ({ uid }) => uid).values()]),
  row(store, facts) {
    const { period_key: key, slot_id } = facts[0]!;
    return { ...summary.row(store, facts), period: { key, label: periodLabel(store, facts[0]!), slot_id } };
  },
};

function startOf(store: Store, fact: Fact): number {
  const { group_no, slot_id } = fact;
  const at = timeOf(fact);
  if (!slot_id) return dayStart(beijingDay(at));
  // Hours of service begin on the hour, also those that aren't settled yet.
  return hallRows(store).hours.get(`${group_no}|${slot_id}`)?.start ?? Math.floor(at / HOUR) * HOUR;
}

function periodLabel(store: Store, fact: Fact): string {
  const start = startOf(store, fact);
  const beijing = (time: number) => new Date(time + 8 * HOUR).toISOString();
  const clock = (time: number) => beijing(time).slice(11, 16);
  const day = beijing(start).slice(5, 10).replace('-', '/');
  // The last hour of a day ends at 24:00.
  const end = clock(start + HOUR).replace('00:', '24:');
  return fact.slot_id ? `${day} ${clock(start)}-${end}` : day;
}

/** Sums of the whole range; the change compares its last day, as far as it has come, with the day before. */
export function cardsOf(
  store: Store,
  query: FactQuery,
  facts: Fact[],
  metrics: MetricDefinition[],
  now: number,
): DataCenterStatisticCard[] {
  const from = Math.max(query.from, dayStart(beijingDay(query.to - 1)));
  const to = Math.min(query.to, Math.max(now, from));
  const all = byMetric(facts);
  const last = byMetric(countedFacts(store, query, from, to));
  // The running hour isn't settled yet, so that of yesterday doesn't count either.
  const settled = Math.floor(now / HOUR) * HOUR - DAY;
  const before = byMetric(
    countedFacts(store, query, from - DAY, to - DAY).filter(
      (fact) => fact.source_type !== FactSource.settledHour || timeOf(fact) < settled,
    ),
  );
  return metrics.map(({ column_id, key, name, unit, status, snapshot_status, method }) => {
    const value = (own: Fact[] = []) => (method === 'text' ? String(own.length) : sum(own));
    return {
      ...{ column_id, key, name, unit, status, snapshot_status },
      current_value: value(all.get(key)),
      ...changeOf(value(last.get(key)), value(before.get(key))),
    };
  });
}

function changeOf(
  today: DecimalText,
  yesterday: DecimalText,
): Pick<DataCenterStatisticCard, 'comparable' | 'change_percent' | 'change_direction'> {
  if (yesterday === '0') return { comparable: false, change_percent: null };
  // A share for people to read: beyond fifteen digits nothing changes in its one decimal.
  const percent = ((Number(today) - Number(yesterday)) / Math.abs(Number(yesterday))) * 100;
  const change_direction = percent > 0 ? 'up' : percent < 0 ? 'down' : undefined;
  return { comparable: true, change_percent: Math.abs(percent).toFixed(1), change_direction };
}
