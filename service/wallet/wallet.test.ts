/*
 * Tests the wallet over HTTP against a service started afresh for each test, with the wallet's
 * samples loaded. Payment and the passing of time come from the service's control, as no request
 * can bring them about. The expected sums rest on the sample history of 知夏, so a change there has
 * to be followed here.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';

let service: TestService;
let buyer: Peer;

beforeEach(async () => {
  service = await startTestService({ samples: ['wallet'] });
  buyer = await service.login('知夏');
});
afterEach(() => service.stop());

/**
 * Calls share the request id `r-1` unless told otherwise, so a second successful call returns the
 * first order. A field changed to undefined drops out of the JSON.
 */
const order = (change: object = {}) =>
  buyer.ask('POST', 'wallet/recharge/orders', {
    request_id: 'r-1',
    channel: 'wechat',
    sku_no: 'coins_1280',
    agreement_version: '2026-01',
    ...change,
  });
const balance = async () => (await buyer.ask('GET', 'wallet/overview')).body.balance;

it('gives the coins once the order is paid, and asks for the agreement only before the first', async () => {
  expect((await buyer.ask('GET', 'wallet/overview')).body.agreement.need_ack).toBe(true);
  // A refused request stores no order, so the same id is still free for the next line.
  expect((await order({ agreement_version: '' })).status).toBe(400);
  const { order_no, status, pay_amount } = (await order()).body.order;
  // The tier costs 128 with 5 off, and no coins arrive before payment: 3286.50 is the sample
  // balance.
  expect([status, pay_amount, await balance()]).toEqual(['created', '123.00', '3286.50']);
  service.control.errands.act('wallet', order_no, '支付');
  expect(await balance()).toBe('4566.50');
  // What is paid stays paid, also for somebody who cancels in another window.
  await buyer.ask('POST', `wallet/recharge/orders/${order_no}/cancel`);
  // Repeating the request reads the order again, which shows that the cancel left it paid.
  expect((await order()).body.order).toMatchObject({ order_no, status: 'paid' });
  expect((await buyer.ask('GET', 'wallet/overview')).body.agreement.need_ack).toBe(false);
  // A paid order is no longer among the open errands, so it can't bring its 1280 coins a second
  // time.
  expect(() => service.control.errands.act('wallet', order_no, '支付')).toThrow();
});

it('closes what was not paid in time, and only for its owner', async () => {
  const { order_no } = (await order({ sku_no: undefined, custom_amount: '12.50' })).body.order;
  const path = `wallet/recharge/orders/${order_no}`;
  // Goes exactly to the end of the fifteen minutes, the first moment that counts as expired.
  service.control.advanceClock(15 * 60_000);
  expect((await buyer.ask('GET', path)).body.order).toMatchObject({
    status: 'expired',
    coin_amount: '125.00',
  });
  const other = await service.login('顾北');
  expect((await other.ask('POST', `${path}/cancel`)).status).toBe(404);
  expect((await other.ask('GET', 'wallet/recharge/orders/by-request-id/r-1')).status).toBe(404);
  // The owner can still cancel, since the row says `created` until something is written to it.
  expect((await buyer.ask('POST', `${path}/cancel`)).body.order.status).toBe('canceled');
});

// Each change is laid over a valid order. The amount of 5 would be fine alone and fails because
// the tier is still there, while 5000.01 is just over the maximum.
it.each([
  [{ sku_no: 'coins_7' }],
  [{ custom_amount: '5' }],
  [{ sku_no: undefined, custom_amount: '5000.01' }],
  [{ channel: 'cash' }],
  [{ agreement_version: '1999' }],
])('refuses an order with %o', async (change) => {
  expect((await order(change)).status).toBe(400);
});

it('lists all bills, the newest first, which add up to the balance', async () => {
  const amounts: number[] = [];
  const days: string[] = [];
  let cursor = '';
  do {
    const { body } = await buyer.ask('GET', `wallet/bills?limit=10&cursor=${cursor}`);
    for (const { amount, created_at } of body.items) {
      amounts.push(Number(amount));
      days.push(created_at);
    }
    cursor = body.next_cursor;
  } while (cursor);
  // The 25 sample entries take three pages of 10, 10 and 5; a bill lost or repeated between pages
  // would show here or in the sum.
  expect(amounts).toHaveLength(25);
  expect(amounts.reduce((sum, amount) => sum + amount).toFixed(2)).toBe(await balance());
  // ISO times in UTC sort as text in the order of time.
  expect(days).toEqual(days.toSorted().reverse());
});
