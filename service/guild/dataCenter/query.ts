import type { DataCenterParam, DataScope } from '../../../src/hall/core/records/dataCenter.ts';
import { denied, hallMember, invalid } from '../../hall/access.ts';
import { factsOf } from '../../hall/facts.ts';
import { nameIn } from '../../hall/lookups.ts';
import { type Fact, hallRows } from '../../hall/rows.ts';
import { Fields } from '../../http/fields.ts';
import type { Store } from '../../store/Store.ts';

/** Which facts somebody asks about. */
export interface FactQuery {
  groupNo: string;
  scope: DataScope;
  from: number;
  /** Exclusive. */
  to: number;
  matches: (fact: Fact) => boolean;
}

/**
 * Whoever has ended a group keeps the role of its owner in the record of what they were: it is good for this alone,
 * since somebody has to know what is still to be paid.
 */
export function allowedScopes(store: Store, uid: string, groupNo: string): DataScope[] {
  return store.memberRecord(groupNo, uid)?.role ? ['all', 'mine'] : ['mine'];
}

const servedHalls = (store: Store, uid: string) => hallRows(store).by.hallsOfPeople.get(uid) ?? new Set();

export const hasLeft = (store: Store, uid: string, groupNo: string) => !store.isMember(groupNo, uid);

/** Whoever has left a hall still finds there what he did and earned, also once its group has ended. */
const maySee = (store: Store, uid: string, groupNo: string) =>
  !hasLeft(store, uid, groupNo) ||
  servedHalls(store, uid).has(groupNo) ||
  allowedScopes(store, uid, groupNo).includes('all');

/** The halls whose numbers somebody may see. */
export const readableHalls = (store: Store, uid: string): string[] =>
  [...store.groups.entries()].map(([no]) => no).filter((no) => maySee(store, uid, no));

export function hallReader(store: Store, uid: string, groupNo: string): void {
  // Its refusal says why.
  if (!maySee(store, uid, groupNo)) hallMember(store, uid, groupNo);
}

export function readQuery(store: Store, uid: string, groupNo: string, query: unknown): FactQuery {
  hallReader(store, uid, groupNo);
  const fields = new Fields<DataCenterParam>(query);
  const scope = fields.text('scope', 'mine') === 'all' ? 'all' : 'mine';
  if (!allowedScopes(store, uid, groupNo).includes(scope)) throw denied('没有权限查看所有成员的数据');
  const list = (name: 'host_uids' | 'metric_keys') => fields.text(name, '').split(',').filter(Boolean);
  const target = scope === 'mine' ? uid : fields.text('target_uid', '');
  const [hosts, metrics] = [list('host_uids'), list('metric_keys')];
  const gear = fields.text('gear_id', '');
  const slot = fields.text('slot_id', '');
  const period = fields.text('period_key', '');
  const keyword = fields.text('keyword', '').trim().toLowerCase();
  const known = new Map<string, boolean>();
  const isFound = (member: string) => {
    const found =
      known.get(member) ?? `${nameIn(store, groupNo, member)}\n${member}`.toLowerCase().includes(keyword);
    known.set(member, found);
    return found;
  };
  return {
    groupNo,
    scope,
    ...readRange(fields),
    matches: (fact) =>
      (!target || fact.uid === target) &&
      (!hosts.length || hosts.includes(fact.primary_host_uid!) || hosts.includes(fact.secondary_host_uid!)) &&
      (!metrics.length || metrics.includes(fact.metric_key)) &&
      (!gear || fact.gear_id === gear) &&
      (!slot || fact.slot_id === slot) &&
      (!period || fact.period_key === period) &&
      (!keyword || isFound(fact.uid)),
  };
}

export function readRange(fields: Fields<{ start_at?: unknown; end_at?: unknown }>): {
  from: number;
  to: number;
} {
  const [from, to] = [fields.time('start_at'), fields.time('end_at')];
  if (!(from < to)) throw invalid('查询时间范围无效');
  return { from, to };
}

const times = new WeakMap<Fact, number>();

/** When it happened. A year has many facts, which are asked about again and again and never change in place. */
export function timeOf(fact: Fact): number {
  const known = times.get(fact);
  if (known !== undefined) return known;
  const at = Date.parse(fact.occurred_at);
  times.set(fact, at);
  return at;
}

/** Those that match and happened in this time, also revoked ones. */
export function factsIn(store: Store, { groupNo, matches }: FactQuery, from: number, to: number): Fact[] {
  return factsOf(store, groupNo).filter((fact) => {
    const at = timeOf(fact);
    return at >= from && at < to && matches(fact);
  });
}

/** What counts. */
export const countedFacts = (store: Store, query: FactQuery, from = query.from, to = query.to) =>
  factsIn(store, query, from, to).filter(({ revoked }) => !revoked);
