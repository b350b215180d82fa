import { isRecord, recordOf } from '../../base/Utils/jsonValues';
import { subtractMoney } from '../../base/Utils/money';
import type { RechargeOrder } from './records';

/**
 * Services send an order bare or in an envelope, and some only name what is paid. `now` is this device's time at which
 * the reply came.
 */
export function normalizeRechargeOrder(reply: unknown, now = Date.now()): RechargeOrder {
  const envelope = recordOf(reply);
  const order = isRecord(envelope.order) ? envelope.order : envelope;
  const { schema_version, server_time } = envelope;
  const serverTime = Date.parse(String(server_time));
  return {
    ...order,
    schema_version: Number.isFinite(schema_version) ? schema_version : 0,
    price_amount: order.price_amount ?? order.pay_amount,
    clockLag: Number.isNaN(serverTime) ? undefined : serverTime - now,
  } as RechargeOrder;
}

type PendingOrder = RechargeOrder & { status: 'created' | 'paying' };

export function isRechargeOrderPending(order: RechargeOrder | undefined): order is PendingOrder {
  return order?.status === 'created' || order?.status === 'paying';
}

/**
 * Milliseconds left to pay. Where the service hasn't told its time, this device's clock counts, by which the order was
 * `askedAt`. Nothing when that clock is wrong for certain: no order ends before somebody asks for it.
 */
export function payableFor(
  { expire_at, clockLag }: Pick<RechargeOrder, 'expire_at' | 'clockLag'>,
  now: number,
  askedAt = '',
): number | undefined {
  const end = Date.parse(expire_at);
  if (clockLag === undefined && end <= Date.parse(askedAt)) return undefined;
  return Math.max(0, end - now - (clockLag ?? 0) || 0);
}

export function rechargeOrderDiscount(order: RechargeOrder): string {
  return order.discount_amount ?? subtractMoney(order.price_amount, order.pay_amount) ?? '0.00';
}
