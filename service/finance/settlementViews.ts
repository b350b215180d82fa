/*
 * Turns settlement results into what clients are shown: one period, the history of its
 * calculations, or an overview of several halls. Nothing is stored here, though the result of a
 * period not yet issued is calculated on the way. Each view first narrows the members by `ownRows`
 * and only then adds up, so that somebody with a limited scope gets totals of his own row alone.
 * Amounts travel as text and are added by the money helpers.
 */
import type { DataScope } from '../../src/hall/core/records/dataCenter.ts';
import type {
  BenefitSettlement,
  SettlementHistory,
  SettlementMember,
  SettlementOverview,
} from '../../src/hall/core/records/finance.ts';
import { iso } from '../hall/rounds.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { centsOf, moneyText, sumOf } from './money.ts';
import type { Period } from './periods.ts';
import { calculationsOf, type Result, resultOf } from './settlements.ts';

/**
 * Only these two statuses need an explanation. For the others the lookup gives undefined, and the
 * view leaves out `message` altogether.
 */
const messages: Record<string, string> = {
  no_rules: '该周期没有适用的福利规则',
  configuration_required: '福利规则尚未配置自动计算，补齐后从下一周期开始计算',
};

/** Everybody sees his own row. */
export const ownRows = <Row extends { uid: string }>(members: Row[], scope: DataScope, uid: string) =>
  scope === 'all' ? members : members.filter((member) => member.uid === uid);

/** Settlements keep names as they were; the number that people can be told apart by never changes. */
export const numbered = <Row extends { uid: string }>(store: Store, members: Row[]) =>
  members.map((member) => ({ ...member, short_no: store.users.get(member.uid)?.short_no ?? '' }));

/**
 * With no row left the total still reads "0.00", which the history needs for its subtraction.
 */
export const totalOf = (members: SettlementMember[]) => sumOf(members.map(({ total }) => total)) || '0.00';

/** A page beyond the end is the last one. */
export function pageIn<Item>(items: Item[], page: number, limit: number) {
  // With 45 items and a limit of 20 there are 3 pages: page 9 becomes 3 and shows the last 5, page
  // 0 becomes 1. An empty list still has one page. The limit must be above zero.
  const last = Math.max(1, Math.ceil(items.length / limit));
  const shown = Math.min(Math.max(1, page), last);
  return {
    items: items.slice((shown - 1) * limit, shown * limit),
    pagination: { page: shown, limit, total: items.length },
  };
}

export function settlementView(
  { store, clock }: Service,
  period: Period,
  result: Result,
  who: { uid: string; scope: DataScope },
  page: number,
  limit: number,
): BenefitSettlement {
  const { status, revision } = result;
  // Narrowed before paging: the total below covers all rows that the viewer may see, not just
  // those on this page.
  const members = ownRows(result.members, who.scope, who.uid);
  const { items, pagination } = pageIn(members, page, limit);
  // Recalculating hangs on the role in the group, not on the scope. It also needs a period that
  // has been issued and is over.
  const manages = !!store.member(period.group_no, who.uid)?.role;
  return {
    status,
    ...(messages[status] && { message: messages[status] }),
    total: status === 'issued' || status === 'preview' ? totalOf(members) : '',
    revision,
    start_at: iso(period.start),
    end_at: iso(period.end),
    permissions: { can_recalculate: manages && status === 'issued' && period.end <= clock.now() },
    members: numbered(store, items),
    pagination,
  };
}

export function historyView(
  store: Store,
  period: Period,
  who: { uid: string; scope: DataScope },
  page: number,
  limit: number,
): SettlementHistory {
  const calculations = calculationsOf(store, period);
  // Kept from the oldest to the newest, because each change is measured against the entry before
  // it.
  const totals = calculations.map(({ members }) => totalOf(ownRows(members, who.scope, who.uid)));
  // Totals of 100, 120 and 110 give changes of 100, 20 and -10; the first is compared with "0.00".
  // Who asked for a calculation and why is shown only to those who see all rows.
  const rows = calculations.map(({ revision, at, actor_uid, reason }, index) => ({
    revision,
    is_current: index === calculations.length - 1,
    total: totals[index]!,
    change_amount: moneyText(centsOf(totals[index]!) - centsOf(totals[index - 1] ?? '0.00')),
    calculated_at: iso(at),
    ...(who.scope === 'all' && { actor_uid, reason }),
  }));
  // Reversed only now, as the indexes above need the old order. `rows` is a new array, so the
  // stored calculations keep theirs.
  return pageIn(rows.reverse(), page, limit);
}

/** The same for several halls and periods, each `[hall, period]` with its result. */
export function overviewView(
  { store, clock }: Service,
  halls: { group_no: string; scope: DataScope; periods: Period[] }[],
  uid: string,
): SettlementOverview {
  // One cell for each hall and period. Every figure below is added up from these, so a preview is
  // calculated only once per cell.
  const cells = halls.flatMap(({ group_no, scope, periods }) =>
    periods.map((period) => {
      // Without a revision there is always a result, if only an empty one, hence the `!`.
      const { status, members } = resultOf(store, period)!;
      const own = ownRows(members, scope, uid);
      const ended = period.end <= clock.now();
      // A period is missing when it is over but was never issued, though the hall had rules. One
      // without rules is counted separately.
      const isMissing = ended && (status === 'configuration_required' || status === 'preview');
      return { group_no, start: period.start, end: period.end, status, isMissing, members: own };
    }),
  );
  // Used for the whole, for each hall and for each point of the trend. Issued money and previews
  // are never mixed in one sum.
  const sums = (some: typeof cells) => ({
    calculated_total: sumOf(some.filter((one) => one.status === 'issued').map((one) => totalOf(one.members))),
    preview_total: sumOf(some.filter((one) => one.status === 'preview').map((one) => totalOf(one.members))),
    missing_periods: some.filter((one) => one.isMissing).length,
    no_rules_periods: some.filter((one) => one.status === 'no_rules').length,
  });
  // Lines that didn't match are left out, so a category appears only if some rule in it applied.
  // Each line takes along the status of its cell, by which `categorySum` separates issued from
  // preview.
  const lines = cells.flatMap(({ status, members }) =>
    members.flatMap((member) =>
      member.lines.filter((line) => line.matched).map((line) => ({ ...line, status })),
    ),
  );
  const categorySum = (category: string, status: string) =>
    sumOf(
      lines
        .filter((line) => line.category === category && line.status === status)
        .map(({ amount }) => amount),
    );
  // Halls share starts, so duplicates are removed. The comparison is needed because a plain sort
  // would order numbers as text.
  const starts = [...new Set(cells.map(({ start }) => start))].sort((a, b) => a - b);
  return {
    ...sums(cells),
    calculated_periods: cells.filter(({ status }) => status === 'issued').length,
    preview_periods: cells.filter(({ status }) => status === 'preview').length,
    groups: halls.map(({ group_no }) => ({
      group_no,
      ...sums(cells.filter((one) => one.group_no === group_no)),
    })),
    trend: starts.map((start) => {
      // Never empty, as each start was taken from a cell. The end comes from the first of them, so
      // periods that start together are expected to end together.
      const some = cells.filter((one) => one.start === start);
      return { start_at: iso(start), end_at: iso(some[0]!.end), ...sums(some) };
    }),
    categories: [...new Set(lines.map(({ category }) => category))].map((category) => ({
      category,
      calculated_total: categorySum(category, 'issued'),
      preview_total: categorySum(category, 'preview'),
    })),
  };
}
