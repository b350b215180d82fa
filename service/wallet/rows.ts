import type { RechargeChannel } from '../../src/cywallet/model/records.ts';
import type { Service } from '../Service.ts';
import { perStore } from '../store/perStore.ts';

/** One change of somebody's coins, in hundredths. What they have is the sum of all. */
export interface LedgerEntry {
  no: string;
  uid: string;
  type: 'recharge' | 'consume' | 'refund' | 'adjust';
  amount: number;
  at: number;
}

/** Amounts in hundredths: of coins for `coins`, of yuan for the others. */
export interface Order {
  no: string;
  uid: string;
  request_id: string;
  channel: RechargeChannel;
  coins: number;
  price: number;
  discount: number;
  /** "created" ones that were not paid in time count as expired. */
  status: 'created' | 'paid' | 'canceled' | 'failed';
  expires_at: number;
  agreement: string;
}

export const walletRows = perStore((store) => {
  const balances = new Map<string, number>();
  const entriesOf = new Map<string, LedgerEntry[]>();
  const byRequest = new Map<string, string>();
  const ledger = store.table<LedgerEntry>('walletLedger', (entry) => {
    if (!entry) return;
    balances.set(entry.uid, (balances.get(entry.uid) ?? 0) + entry.amount);
    const entries = entriesOf.get(entry.uid) ?? [];
    entries.push(entry);
    entriesOf.set(entry.uid, entries);
  });
  const orders = store.table<Order>('walletOrders', (order) => {
    if (order) byRequest.set(`${order.uid}|${order.request_id}`, order.no);
  });
  return {
    ledger,
    orders,
    /** In hundredths of a coin. */
    balanceOf: (uid: string) => balances.get(uid) ?? 0,
    /** The oldest first. */
    entriesOf: (uid: string): readonly LedgerEntry[] => entriesOf.get(uid) ?? [],
    orderByRequest: (uid: string, requestID: string) =>
      orders.get(byRequest.get(`${uid}|${requestID}`) ?? ''),
  };
});

/** Entries are only ever added. Coins that are spent are negative. */
export function addToLedger(
  { store, clock }: Pick<Service, 'store' | 'clock'>,
  entry: Pick<LedgerEntry, 'uid' | 'type' | 'amount'> & { at?: number },
): void {
  const no = `L${store.next()}`;
  walletRows(store).ledger.put(no, { no, at: clock.now(), ...entry });
}
