import { isRecord, recordOf } from '../../base/Utils/jsonValues';
import { subtractMoney } from '../../base/Utils/money';
import type { RechargeOrder } from './records';

/** Services send an order bare or in an envelope, and some only name what is paid. */
export function normalizeRechargeOrder(reply: unknown): RechargeOrder {
  const envelope = recordOf(reply);
  const order = isRecord(envelope.order) ? envelope.order : envelope;
  const { schema_version } = envelope;
  return {
    ...order,
    schema_version: Number.isFinite(schema_version) ? schema_version : 0,
    price_amount: order.price_amount ?? order.pay_amount,
  } as RechargeOrder;
}

type PendingOrder = RechargeOrder & { status: 'created' | 'paying' };

export function isRechargeOrderPending(order: RechargeOrder | undefined): order is PendingOrder {
  return order?.status === 'created' || order?.status === 'paying';
}

export function rechargeOrderDiscount(order: RechargeOrder): string {
  return order.discount_amount ?? subtractMoney(order.price_amount, order.pay_amount) ?? '0.00';
}
