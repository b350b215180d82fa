import { expect } from '@playwright/test';
import { sumOf } from '../../service/finance/money.ts';
import type { SeedName } from '../../service/seed/people.ts';
import type { WalletBillPage, WalletOverview } from '../../src/cywallet/model/records.ts';
import type { DataCenterRecord, DataCenterTable } from '../../src/hall/core/records/dataCenter.ts';
import type { BenefitSettlement, FinanceReport } from '../../src/hall/core/records/finance.ts';
import type { ReportFeedItem } from '../../src/hall/core/records/reports.ts';
import type { HallCycleRuntimeContext, HallTopCard } from '../../src/hall/core/records/runtime.ts';
import type { Corvale } from '../fixture.ts';
import { HALL, type HallGuest } from './HallGuest.ts';

/** Owns the hall, and so may read everything. */
const owner: SeedName = '沈星野';

interface Page<Item> {
  items: Item[];
  next_cursor?: string;
}

/** Fails unless what the service holds agrees with itself and with what people know that they did. */
export async function checkBooks(corvale: Corvale, people: HallGuest[], since: number): Promise<void> {
  const read = <Answer>(path: string, name = owner) => corvale.request(name, 'GET', path) as Promise<Answer>;
  const all = async <Item>(path: string, name = owner): Promise<Item[]> => {
    const items: Item[] = [];
    for (let cursor: string | undefined = ''; cursor !== undefined; ) {
      const page: Page<Item> = await read(`${path}&limit=100&cursor=${encodeURIComponent(cursor)}`, name);
      items.push(...page.items);
      cursor = page.next_cursor || undefined;
    }
    return items;
  };
  const fresh = (at: string) => Date.parse(at) >= since;
  const at = `hall/groups/${HALL}`;

  const context = await read<HallCycleRuntimeContext>(`${at}/runtime-context`);
  const bindings = [
    context.serving_binding,
    context.booking_binding,
    ...(context.supplemental_bindings ?? []),
  ];
  for (const cycle of bindings.flatMap((binding) => binding?.cycle ?? [])) {
    const { memberships, standby_memberships, max_member_count } = cycle;
    const uids = [...memberships, ...standby_memberships].map(({ uid }) => uid);
    expect(uids.length, `nobody has two places in ${cycle.cycle_id}`).toBe(new Set(uids).size);
    const positions = memberships.map(({ position }) => position).sort((a, b) => a - b);
    expect(positions).toEqual(positions.map((_, index) => index + 1));
    const paid = memberships.filter(({ bought_slot }) => !bought_slot);
    expect(paid.length).toBeLessThanOrEqual(max_member_count);
  }

  const cards = await all<HallTopCard>(`${at}/top-cards?`);
  const reports = (await all<ReportFeedItem>(`${at}/report-submissions?`)).flatMap(
    ({ submission }) => submission ?? [],
  );
  const day = (ms: number) => new Date(ms + 8 * 3_600_000).toISOString().slice(0, 10);
  const now = Date.parse(context.server_time);
  const range = `scope=all&start_at=${new Date(since).toISOString()}&end_at=${new Date(now + 1).toISOString()}`;
  const centre = `hall/data-center/groups/${HALL}`;
  const facts = await all<DataCenterRecord>(`${centre}/records?${range}`);

  for (const { name, uid, reports: made, cards: used, orders, redeemed } of people) {
    const own = cards.filter(({ owner_uid }) => owner_uid === uid);
    const spent = own.filter((card) => card.status === 'used').length;
    expect(spent, `${name} lost no card`).toBeLessThanOrEqual(used.length);

    const held = reports.filter((one) => one.member_uids.includes(uid) && fresh(one.created_at));
    expect(held.map(({ report_id }) => report_id).sort(), `reports of ${name}`).toEqual([...made].sort());
    const counted = facts.filter((fact) => fact.uid === uid && made.includes(fact.source_id));
    expect(counted.map(({ source_id }) => source_id).sort(), `facts of ${name}`).toEqual([...made].sort());

    const bills = await all<WalletBillPage['items'][number]>('wallet/bills?', name);
    const { balance } = await read<WalletOverview>('wallet/overview', name);
    expect(sumOf(bills.map(({ amount }) => amount)) || '0.00', `balance of ${name}`).toBe(balance);
    const billed = (type: string) =>
      bills.filter((bill) => bill.entry_type === type && fresh(bill.created_at)).length;
    expect([billed('recharge'), billed('consume')], `bills of ${name}`).toEqual([orders.length, redeemed]);
  }

  const { items } = await read<DataCenterTable>(`${centre}/summaries?${range}&page=1&limit=100`);
  for (const { uid, display_name, metrics } of items) {
    for (const { key, numeric_value } of metrics) {
      const own = facts.filter((fact) => fact.uid === uid && fact.metric_key === key && !fact.revoked);
      const sum = own.reduce((total, fact) => total + Number(fact.numeric_value || 0), 0);
      expect(Number(numeric_value || 0), `${key} of ${display_name}`).toBeCloseTo(sum, 6);
    }
  }

  const report = await read<FinanceReport>(
    `hall/finance/report?group_nos=${HALL}&start_date=${day(since)}&end_date=${day(now + 86_400_000)}&granularity=day&scope=all&page=1&limit=20`,
  );
  for (const period of report.periods.filter(({ status }) => status === 'issued')) {
    const { window_id, cycle, start_at } = period;
    const which = window_id ? `windows/${window_id}?` : `settlements?cycle=${cycle}&at=${start_at}&`;
    const { total, members } = await read<BenefitSettlement>(
      `hall/finance/groups/${HALL}/${which}scope=all&page=1&limit=100`,
    );
    for (const member of members ?? []) {
      const paid = member.lines.filter(({ matched }) => matched).map(({ amount }) => amount);
      expect(sumOf(paid) || '0.00', `${period.key}: ${member.display_name}`).toBe(member.total);
    }
    expect(sumOf((members ?? []).map((member) => member.total)) || '0.00', period.key).toBe(total);
  }
}
