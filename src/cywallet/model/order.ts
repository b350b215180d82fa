import { subtractMoney } from '../../base/Utils/money';
import type { RechargeOrder } from './records';

const recordOf = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};

/** Services send an order bare or in an envelope, and some only name what is paid. */
export function normalizeRechargeOrder(reply: unknown): RechargeOrder {
  const envelope = recordOf(reply);
  const order = typeof envelope.order === 'object' && envelope.order ? recordOf(envelope.order) : envelope;
  const { schema_version } = envelope;
  return {
    ...order,
    schema_version: Number.isFinite(schema_version) ? schema_version : 0,
    price_amount: order.price_amount ?? order.pay_amount,
  } as RechargeOrder;
}

export function isRechargeOrderPending(order: RechargeOrder | undefined): order is RechargeOrder {
  return order?.status === 'created' || order?.status === 'paying';
}

export function rechargeOrderDiscount(order: RechargeOrder): string {
  return order.discount_amount ?? subtractMoney(order.price_amount, order.pay_amount) ?? '0.00';
}
