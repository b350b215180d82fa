/*
 * Answers the wallet's requests: balance, tiers, bills, and the making, reading and canceling of
 * recharge orders. An order is checked and priced here, then stored as `created`; no route here
 * adds coins, so the balance moves only through the ledger. Each reply about an order goes through
 * `view`, which works out expiry from the clock, and orders found by number or request pass
 * `mine`, which hides those of other people.
 */
import {
  formatMoneyHundredths as format,
  parseMoneyHundredths,
  validateCustomRechargeAmount,
} from '../../src/base/Utils/money.ts';
import { COINS_PER_YUAN } from '../../src/cywallet/model/prices.ts';
import type {
  RechargeOrderReply,
  RechargeOrderRequest,
  RechargeSKUList,
  WalletBillPage,
  WalletOverview,
} from '../../src/cywallet/model/records.ts';
import { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import type { Routes } from '../http/server.ts';
import type { Order } from './rows.ts';
import { walletRows } from './rows.ts';
import { rechargeTiers } from './tiers.ts';

const AGREEMENT_VERSION = '2026-01';
const PAYABLE_MS = 15 * 60_000;
const MOST_BILLS = 100;

/**
 * A missing sum counts as 0, as with the discount of most tiers, and so does one that can't be
 * parsed.
 */
const hundredths = (sum = '0') => parseMoneyHundredths(sum) ?? 0;

/** Coins and the orders that buy them. */
export const walletRoutes: Routes = (api, { store, clock }) => {
  const rows = walletRows(store);
  // Looks at orders in whatever status, so even a canceled or failed one counts as agreement. With
  // a new AGREEMENT_VERSION, everybody is asked again.
  const mustAgree = (uid: string) =>
    ![...rows.orders.values()].some((order) => order.uid === uid && order.agreement === AGREEMENT_VERSION);

  function view(order: Order): RechargeOrderReply {
    // One reading of the clock serves both the server time and the status, so a reply can't
    // contradict itself at the moment of expiry.
    const now = clock.now();
    return { schema_version: 1, server_time: new Date(now).toISOString(), order: orderView(order, now) };
  }

  // Gives the same 404 for an order that doesn't exist and for somebody else's, so the reply
  // doesn't tell which it was.
  function mine(uid: string, order: Order | undefined): Order {
    if (order?.uid !== uid) throw new Refusal('充值订单不存在或已失效', 404);
    return order;
  }

  api.get('/wallet/overview', async ({ uid, protocol, host }): Promise<WalletOverview> => {
    const url = `${protocol}://${host}/api/web/wallet_agreement.html`;
    return {
      balance: format(rows.balanceOf(uid)),
      recharge_enabled: rechargeTiers.recharge_enabled,
      agreement: { version: AGREEMENT_VERSION, need_ack: mustAgree(uid), url },
    };
  });

  api.get('/wallet/recharge/skus', async (): Promise<RechargeSKUList> => rechargeTiers);

  api.get('/wallet/bills', async ({ uid, query }): Promise<WalletBillPage> => {
    const fields = new Fields(query);
    // Limits outside 1 to 100 are moved to the nearest bound instead of being refused.
    const limit = Math.min(Math.max(fields.int('limit', 20), 1), MOST_BILLS);
    const all = rows.entriesOf(uid);
    const cursor = fields.text('cursor', '');
    // Entries are stored oldest first, and the cursor names the oldest bill of the page before.
    // Its index is the exclusive end of this page, so no bill comes twice, and entries added in
    // the meantime don't shift the pages. An unknown cursor gives -1 and is refused.
    const end = cursor ? all.findIndex(({ no }) => no === cursor) : all.length;
    if (end < 0) throw new Refusal('请求参数不正确');
    // With 25 entries and a limit of 10, the pages are the indexes 15 to 24, 5 to 14 and 0 to 4,
    // each turned newest first. The bound of 0 matters for the last, where 5 - 10 would otherwise
    // count from the array's end.
    const page = all.slice(Math.max(0, end - limit), end).reverse();
    const hasMore = end > limit;
    return {
      items: page.map(({ no, type, amount, at }) => ({
        ledger_no: no,
        entry_type: type,
        amount: format(amount),
        created_at: new Date(at).toISOString(),
      })),
      next_cursor: hasMore ? page.at(-1)!.no : '',
      has_more: hasMore,
    };
  });

  /** An order keeps the id of its request for good: however late that is repeated, it makes no second one. */
  api.post('/wallet/recharge/orders', async ({ uid, body }) => {
    const fields = new Fields<RechargeOrderRequest>(body);
    const requestID = fields.text('request_id', undefined, 128);
    // Comes before all other checks: a repeated request gets its first order back in its present
    // status, even if the other fields differ now.
    const known = rows.orderByRequest(uid, requestID);
    if (known) return view(known);

    const channel = fields.text('channel');
    if (channel !== 'wechat' && channel !== 'alipay') throw new Refusal('不支持这种支付方式');
    const agreement = fields.text('agreement_version', '');
    // A blank version passes only for somebody who agreed in an earlier order; a version other
    // than the current one is refused in either case.
    if (agreement !== AGREEMENT_VERSION && (agreement || mustAgree(uid))) {
      throw new Refusal('请先阅读并同意《付款授权服务协议》');
    }
    // The counter keeps numbers apart that are made in the same millisecond.
    const no = `R${clock.now()}${store.next()}`;
    const order: Order = {
      no,
      uid,
      request_id: requestID,
      channel,
      ...bought(fields),
      status: 'created',
      expires_at: clock.now() + PAYABLE_MS,
      agreement,
    };
    return view(rows.orders.put(no, order));
  });

  type WithNo = { Params: { no: string } };
  api.post<WithNo>('/wallet/recharge/orders/:no/cancel', async ({ uid, params }) => {
    const order = mine(uid, rows.orders.get(params.no));
    // Only `created` orders change; others are returned as they are, so canceling twice or after
    // payment does no harm. One that has expired is still `created` in its row and does become
    // canceled.
    return view(order.status === 'created' ? rows.orders.patch(order.no, { status: 'canceled' }) : order);
  });

  api.get<WithNo>('/wallet/recharge/orders/:no', async ({ uid, params }) =>
    view(mine(uid, rows.orders.get(params.no))),
  );

  api.get<WithNo>('/wallet/recharge/orders/by-request-id/:no', async ({ uid, params }) =>
    view(mine(uid, rows.orderByRequest(uid, params.no))),
  );
};

/** What a request asks for: a tier, or an amount in yuan. */
function bought(fields: Fields<RechargeOrderRequest>): Pick<Order, 'coins' | 'price' | 'discount'> {
  const { items, custom } = rechargeTiers;
  // Equal means both or neither are there, and exactly one of them must be.
  if (fields.has('sku_no') === fields.has('custom_amount')) throw new Refusal('请求参数不正确');
  if (fields.has('sku_no')) {
    const tier = items.find(({ sku_no }) => sku_no === fields.text('sku_no'));
    if (!tier) throw new Refusal('该充值挡位已下架，请重新选择');
    return {
      coins: hundredths(tier.coin_amount),
      price: hundredths(tier.price_amount),
      discount: hundredths(tier.discount_amount),
    };
  }
  const typed = validateCustomRechargeAmount(
    fields.text('custom_amount'),
    custom.min_amount,
    custom.max_amount,
  );
  if (typed.reason) throw new Refusal(`请输入 ${custom.min_amount}～${custom.max_amount} 之间的金额`);
  const price = hundredths(typed.amount);
  // 12.50 yuan are 1250 hundredths, which at ten coins a yuan give 12500 hundredths, shown as
  // 125.00 coins.
  return { coins: price * COINS_PER_YUAN, price, discount: 0 };
}

/**
 * Expiry is worked out here at each reading and not written to the row. `expires_at` itself is
 * already too late.
 */
function orderView(order: Order, now: number): RechargeOrderReply['order'] {
  const { no, status, coins, price, discount, expires_at } = order;
  return {
    order_no: no,
    status: status === 'created' && now >= expires_at ? 'expired' : status,
    // No payment app takes this for a bill.
    channel_payload: { code_url: `corvale-local-order:${no}` },
    expire_at: new Date(expires_at).toISOString(),
    coin_amount: format(coins),
    price_amount: format(price),
    pay_amount: format(price - discount),
    discount_amount: format(discount),
  };
}
