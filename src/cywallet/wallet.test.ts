// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { WalletApiClient } from './api/WalletApiClient';
import { WalletApiError } from './api/WalletApiError';
import { normalizeRechargeOrder, payableFor, rechargeOrderDiscount } from './model/order';
import { coinsFor, tierPrice } from './model/prices';
import type { RechargeOrder, RechargeOrderRequest, RechargeSKU } from './model/records';
import { createWalletRequestId } from './model/requestId';
import { WalletAccountStore } from './state/WalletAccountStore';
import {
  type RechargeInput,
  type RechargeSessionOptions,
  WalletRechargeSession,
} from './state/WalletRechargeSession';
import { WalletPageVM } from './views/WalletPageVM';

/**
 * Builds what a failed request rejects with. Without data there is no response in it; with no
 * arguments at all it plays an answer that never arrived, which the session reports as status 0.
 */
const rejection = (status?: number, data?: object, msg = '未知错误') => ({
  error: { response: data && { status, data } },
  msg,
  status,
});

// Code and message in the body win, and a status in the body beats the one of the response: 500
// with 429 inside counts as 429. An empty body falls back to msg, and a value of another shape
// becomes status 0 with the general message.
it.each([
  [
    rejection(409, { code: 'WALLET_RECHARGE_DISABLED', msg: '暂停充值' }),
    409,
    'WALLET_RECHARGE_DISABLED',
    '暂停充值',
    true,
  ],
  [rejection(503), 503, 'WALLET_REQUEST_FAILED', '支付通道暂未开放，请稍后再试', true],
  [
    rejection(404, {}, '请求地址没有找到（404）'),
    404,
    'WALLET_REQUEST_FAILED',
    '请求地址没有找到（404）',
    false,
  ],
  [rejection(500, { status: 429 }), 429, 'WALLET_REQUEST_FAILED', '操作过于频繁，请稍后重试', false],
  ['gone', 0, 'WALLET_REQUEST_FAILED', '钱包请求失败，请稍后重试', false],
])('explains %o', (caught, status, code, message, channelUnavailable) => {
  expect(WalletApiError.from(caught)).toMatchObject({ status, code, message, channelUnavailable });
});

it('reads orders bare and in an envelope', () => {
  const order = { order_no: 'o', pay_amount: '5.40' };
  // The envelope's schema_version moves onto the order, and a missing price is filled from
  // pay_amount.
  expect(normalizeRechargeOrder({ schema_version: 2, order })).toMatchObject({
    ...order,
    schema_version: 2,
    price_amount: '5.40',
  });
  expect(normalizeRechargeOrder({ ...order, price_amount: '6' })).toMatchObject({ price_amount: '6' });
  // An empty answer is read as an order with version 0 and doesn't throw.
  expect(normalizeRechargeOrder(null).schema_version).toBe(0);
  expect(rechargeOrderDiscount({ price_amount: '6', pay_amount: '5.4' } as RechargeOrder)).toBe('0.60');
});

// The clock here reads 20:05. An end at 20:15 leaves ten minutes, 600,000 ms, and one at 20:04
// gives 0, not a negative number. An end at 18:15 lies before the third argument, 20:00, so
// without a lag there is no answer. The lag is added to the clock: minus two hours makes it 18:05,
// again ten minutes before 18:15, while plus eleven minutes makes it 20:16, past 20:15.
it.each([
  ['is left', '20:15:00', undefined, 600_000],
  ['is over', '20:04:00', undefined, 0],
  ["can't be told by a clock that is hours ahead", '18:15:00', undefined, undefined],
  ["is the service's, whatever the clock here says", '18:15:00', -7_200_000, 600_000],
  ["is over by the service's clock alone", '20:15:00', 660_000, 0],
])('the time to pay %s', (_name, end, clockLag, left) => {
  const at = (clock: string) => `2026-03-04T${clock}+08:00`;
  expect(payableFor({ expire_at: at(end), clockLag }, Date.parse(at('20:05:00')), at('20:00:00'))).toBe(left);
});

// Ten coins to the yuan, with the upper limit included. Too little, a third decimal and no text
// each give undefined.
it.each([
  ['12.5', '125'],
  ['500', '5000'],
  ['0.99', undefined],
  ['12.345', undefined],
  ['', undefined],
])('%s yuan buy %s coins', (typed, coins) => {
  expect(coinsFor(typed, { min_amount: '1.00', max_amount: '500.00' })).toBe(coins);
});

it('a tier costs its price without the discount', () => {
  // 6.00 less 0.60 is 5.40, shown without its trailing zero.
  expect(tierPrice({ price_amount: '6.00', discount_amount: '0.60' })).toBe('5.4');
  expect(tierPrice({ price_amount: '6.00', discount_amount: '0.00' })).toBe('6');
});

it('keeps what stands in an address inside its place', async () => {
  const get = vi.fn(async () => ({}));
  await new WalletApiClient({ get, post: get } as never).getRechargeOrder('a/b?c');
  // Unescaped, the slash would add a segment to the path and the question mark would begin a
  // query.
  expect(get).toHaveBeenCalledWith('wallet/recharge/orders/a%2Fb%3Fc', expect.anything());
});

it('never gives two attempts one id', () => {
  const ids = Array.from({ length: 50 }, createWalletRequestId);
  // The fifty are made back to back, so a reading of the clock alone would repeat and shrink the
  // set.
  expect(new Set(ids).size).toBe(50);
  expect(ids[0]).toMatch(/^web-wallet-[a-z0-9]+-[a-z0-9]{5}-[a-z0-9]{10}$/);
});

it('keeps the newest balance of the account that is logged in', async () => {
  let uid = 'a';
  // Holds the resolver of each request in the order of asking, so that the test decides which
  // answer comes first.
  const replies: ((balance: string) => void)[] = [];
  const getOverview = () =>
    new Promise((reply) => {
      replies.push((balance) => reply({ balance }));
    });
  const store = new WalletAccountStore({ getOverview } as never, () => uid);
  const [first, second] = [store.refresh(), store.refresh()];
  // The later request is answered first. Each caller still gets its own answer, but the older one
  // no longer replaces the snapshot.
  replies[1]!('2');
  replies[0]!('1');
  expect([(await first).balance, (await second).balance]).toEqual(['1', '2']);
  expect(store.getSnapshot()?.balance).toBe('2');
  const late = store.refresh();
  // An answer already under way when the store is invalidated reaches its caller and isn't kept.
  store.invalidate();
  replies[2]!('3');
  await late;
  expect(store.getSnapshot()?.balance).toBe('2');
  const other = store.refresh();
  // The account changes before the answer: 4 isn't kept for b, and the 2 that was read for a is no
  // longer shown.
  uid = 'b';
  replies[3]!('4');
  await other;
  expect(store.getSnapshot()).toBeUndefined();
});

// Runs real sessions against a small service made of maps. orders is what the service knows,
// stored is what the browser keeps, and asked lists the requests sent. Sessions opened one after
// another share stored, which is how a reload or a second window is played.
describe('the recharge journal', () => {
  const tier = (skuNo: string, channel: 'wechat' | 'alipay' = 'wechat'): RechargeInput => ({
    key: `${channel}|sku:${skuNo}`,
    channel,
    skuNo,
  });
  const refused = (status: number, code = '') => rejection(status, { code, msg: '不行' });

  let stored: Map<string, string>;
  let isFull: boolean;
  let uid: string;
  let orders: Map<string, RechargeOrder>;
  let asked: string[];
  /** What the next request of this kind is answered with instead. */
  let failures: Record<string, unknown>;
  let sessions: WalletRechargeSession[];

  // Notes the request, then throws the failure set for its kind or answers from orders, with 404
  // for an unknown id.
  const reach = (kind: string, id: string) => {
    asked.push(`${kind} ${id}`);
    const failure = failures[kind];
    // Removed before it is thrown, so a failure strikes once and the next request succeeds.
    delete failures[kind];
    if (failure) throw failure;
    const order = orders.get(id);
    if (!order) throw refused(404);
    // A copy, because tests change orders in place and a session must learn of that only by
    // asking.
    return { ...order };
  };
  const repository = {
    async createRechargeOrder({ request_id: id }: RechargeOrderRequest) {
      // Unlike create, lost lets the order be made and then swallows the answer.
      const { lost } = failures;
      delete failures.lost;
      // The same id never makes a second order, and a create failure means that none was made.
      if (!failures.create && !orders.has(id)) {
        // The order number equals the request id, so tests can tell which attempt an order came
        // from.
        orders.set(id, { order_no: id, status: 'created', expire_at: '' } as RechargeOrder);
      }
      const order = reach('create', id);
      if (lost) throw lost;
      return order;
    },
    cancelRechargeOrder: async (id: string) => {
      const order = orders.get(id)!;
      // Only an unpaid order can be canceled. A paid one comes back as paid, which is how the
      // session finds out.
      if (order.status === 'created' && !failures.cancel) order.status = 'canceled';
      return reach('cancel', id);
    },
    getRechargeOrder: async (id: string) => reach('poll', id),
    getRechargeOrderByRequestId: async (id: string) => reach('find', id),
  };
  const open = (from: RechargeSessionOptions['repository'] = repository) => {
    const session = new WalletRechargeSession({
      repository: from,
      // Read at each call, so a test changes the account by assigning uid.
      getAccountUID: () => uid,
      storage: {
        getItem: (key) => stored.get(key) ?? null,
        setItem: (key, value) => {
          if (isFull) throw new Error('full');
          stored.set(key, value);
        },
        removeItem: (key) => void stored.delete(key),
      },
    });
    sessions.push(session);
    return session;
  };

  beforeEach(() => {
    // Before any session is opened, so that its poll timers are fake ones.
    vi.useFakeTimers();
    stored = new Map();
    isFull = false;
    uid = 'a';
    orders = new Map();
    asked = [];
    failures = {};
    sessions = [];
  });
  afterEach(() => {
    for (const session of sessions) session.dispose();
    vi.useRealTimers();
  });

  it('finds the order of an answer that was lost after a reload, and makes no second one', async () => {
    failures.lost = rejection();
    const first = open();
    expect(await first.start(tier('1'))).toBeUndefined();
    // The fate of the first attempt is open, so another tier is refused until that is cleared up.
    expect(await first.start(tier('2'))).toBeUndefined();
    expect(first.getSnapshot().error?.code).toBe('WALLET_RECOVERY_REQUIRED');
    const next = open();
    // The new session has only the stored record, and finds the order by the request id in it.
    const { order, intent } = await next.restore();
    expect(order?.order_no).toBe(intent?.requestId);
    expect(orders.size).toBe(1);
    orders.get(order!.order_no)!.status = 'paid';
    // One poll interval. The paid status ends the polling, hence no timer is left.
    await vi.advanceTimersByTimeAsync(3000);
    expect(next.getSnapshot().order?.status).toBe('paid');
    expect(vi.getTimerCount()).toBe(0);
  });

  it('sends the old id again when the service never heard of the attempt', async () => {
    // Here the order was not made, so the search after the reload gets a 404, yet the record stays
    // and retry can reuse its id.
    failures.create = rejection();
    await open().start(tier('1'));
    const next = open();
    expect((await next.restore()).error?.status).toBe(404);
    expect((await next.retry())?.order_no).toBe(next.getSnapshot().intent?.requestId);
    expect(orders.size).toBe(1);
  });

  it('sends nothing that it could not write down', async () => {
    isFull = true;
    const session = open();
    await session.start(tier('1'));
    expect(session.getSnapshot().error?.code).toBe('WALLET_STORAGE_UNAVAILABLE');
    // The record is written before the request goes out; if writing fails, nothing is sent.
    expect(asked).toEqual([]);
    isFull = false;
    const { requestId } = session.getSnapshot().intent!;
    // The id of the blocked attempt is used once storage works again.
    expect((await session.start(tier('1')))?.order_no).toBe(requestId);
  });

  // The first two are clear refusals: no order exists, the record is deleted and another channel
  // can be tried. After the others an order may exist, so the record stays and blocks a different
  // attempt.
  it.each([
    [refused(422), true],
    [refused(500, 'WALLET_CHANNEL_NOT_CONFIGURED'), true],
    [refused(409), false],
    [refused(429), false],
    [rejection(), false],
  ])('after %o another attempt is possible: %s', async (failure, possible) => {
    failures.create = failure;
    const session = open();
    await session.start(tier('1'));
    expect(session.getSnapshot().error).toBeDefined();
    expect(stored.size).toBe(possible ? 0 : 1);
    expect((await session.start(tier('1', 'alipay'))) !== undefined).toBe(possible);
  });

  it('closes a pending order before it makes another, and makes none when it was paid', async () => {
    const session = open();
    const first = await session.start(tier('1'));
    const second = await session.start(tier('2'));
    expect(orders.get(first!.order_no)?.status).toBe('canceled');
    // Paid without the session knowing. Its try to cancel for tier 3 brings back the paid order,
    // so no new one is made and that isn't an error.
    orders.get(second!.order_no)!.status = 'paid';
    expect(await session.start(tier('3'))).toBeUndefined();
    expect(session.getSnapshot()).toMatchObject({ order: { status: 'paid' }, error: undefined });
    // Once paid, the same tier may be bought again: tiers 1, 2 and 2 make three orders.
    expect(await session.start(tier('2'))).toBeDefined();
    expect(orders.size).toBe(3);
  });

  it('leaves the journal to the window that has ordered last', async () => {
    const first = open();
    await first.start(tier('1'));
    const second = open();
    await second.restore();
    // Cancels the order of the first window and puts its own into the shared record.
    const order = await second.start(tier('2'));
    await vi.advanceTimersByTimeAsync(3000);
    expect(first.getSnapshot().order?.status).toBe('canceled');
    // The first window still holds the old order; marking it must not overwrite the newer record.
    first.markTerminalNotified();
    expect((await open().restore()).order).toEqual(order);
  });

  it('shows the order for what was chosen last, however fast', async () => {
    const items = ['1', '2'].map((sku_no) => ({ sku_no }) as RechargeSKU);
    const client = {
      getOverview: async () => ({ recharge_enabled: true }),
      listRechargeSKUs: async () => ({ recharge_enabled: true, items }),
    } as never;
    const page = new WalletPageVM(client, new WalletAccountStore(client, () => uid), open());
    page.didMount();
    await page.load();
    // The second choice arrives while the first order is being made, so the page postpones it and
    // orders it once the session has finished loading.
    for (const sku of items) page.choose({ kind: 'sku', sku });
    await vi.advanceTimersByTimeAsync(0);
    expect(page.recharge).toMatchObject({ intent: { skuNo: '2' }, order: { status: 'created' } });
    expect([...orders.values()].map(({ status }) => status)).toEqual(['canceled', 'created']);
    page.didUnMount();
  });

  it('makes no other order while it is unknown how the last one ended', async () => {
    const session = open();
    await session.start(tier('1'));
    // Neither the cancel nor the look that follows it gets an answer, so the old order might still
    // be paid.
    failures = { cancel: rejection(), poll: rejection() };
    expect(await session.start(tier('2'))).toBeUndefined();
    expect(session.getSnapshot().error?.code).toBe('WALLET_CLOSE_UNCONFIRMED');
    // The next poll succeeds, since each failure strikes once, and that clears the error.
    await vi.advanceTimersByTimeAsync(3000);
    expect(session.getSnapshot().error).toBeUndefined();
  });

  it('whoever has paid sees it, also when the line has swallowed one look at the order', async () => {
    // The first look never settles; unless the wait for it is given up, the second would never be
    // sent.
    const looks = [new Promise(() => {}), Promise.resolve({ order_no: 'o', status: 'paid' })];
    const client = { get: () => looks.shift(), post: async () => ({ order_no: 'o', status: 'created' }) };
    const session = open(new WalletApiClient(client as never));
    await session.start(tier('1'));
    await vi.advanceTimersByTimeAsync(30_000);
    expect(session.getSnapshot().order?.status).toBe('paid');
  });

  it('asks again later after a failure, and seldom while the page is hidden', async () => {
    const session = open();
    await session.start(tier('1'));
    const polls = () => asked.filter((request) => request.startsWith('poll')).length;
    failures.poll = rejection();
    await vi.advanceTimersByTimeAsync(3000);
    expect([polls(), session.getSnapshot().error?.status]).toEqual([1, 0]);
    // After a failure the wait grows from 3 seconds to at least 8.
    await vi.advanceTimersByTimeAsync(7999);
    expect(polls()).toBe(1);
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    document.dispatchEvent(new Event('visibilitychange'));
    // Hiding the page replaces the poll that was one millisecond away with a wait of at least 15
    // seconds.
    await vi.advanceTimersByTimeAsync(14_999);
    expect(polls()).toBe(1);
    hidden.mockReturnValue(false);
    document.dispatchEvent(new Event('visibilitychange'));
    // Coming back into sight asks at once, without the clock moving.
    expect(polls()).toBe(2);
    hidden.mockRestore();
  });

  it('drops the answer for an account that has left, whose record stays', async () => {
    const session = open();
    const making = session.start(tier('1'));
    // Switched while the request is under way: the caller gets nothing and b sees an empty
    // snapshot, but the record under a's key is kept for a's return.
    uid = 'b';
    expect(await making).toBeUndefined();
    expect(session.getSnapshot()).toEqual({ loading: false, terminalNotified: false });
    uid = 'a';
    expect((await session.restore()).order).toBeDefined();
  });

  it('buys nothing over a record that it cannot read', async () => {
    stored.set('wallet:recharge-session:a', '{"version":3}');
    const session = open();
    expect((await session.restore()).error?.code).toBe('WALLET_RECOVERY_UNREADABLE');
    expect(await session.start(tier('1'))).toBeUndefined();
    // An unreadable record may stand for an open order, so neither a search nor a new order is
    // sent.
    expect(asked).toEqual([]);
  });

  it('remembers across pages that the end was told', async () => {
    const session = open();
    const order = await session.start(tier('1'));
    orders.get(order!.order_no)!.status = 'paid';
    // Fetches the paid status without waiting for the timer.
    await session.pollNow();
    session.markTerminalNotified();
    // The mark is stored with the record, so a page opened later doesn't announce the payment
    // again.
    expect((await open().restore()).terminalNotified).toBe(true);
  });
});
