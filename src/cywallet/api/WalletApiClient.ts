import type { APIClient } from '../../base/Service/APIClient';
import { ZRApp } from '../../base/Service/ZRApp';
import { withinTime } from '../../im/withinTime';
import { normalizeRechargeOrder } from '../model/order';
import type {
  RechargeOrder,
  RechargeOrderRequest,
  RechargeSKUList,
  WalletBillPage,
  WalletOverview,
} from '../model/records';
import { WalletApiError } from './WalletApiError';

const PATIENCE_MS = 15_000;

/**
 * The wallet's requests. All reject with a `WalletApiError`, also when the line has swallowed the answer without a word:
 * somebody who has paid would go on seeing the code.
 */
export class WalletApiClient {
  constructor(private readonly client: Pick<APIClient, 'get' | 'post'> = ZRApp.apiClient) {}

  getOverview(): Promise<WalletOverview> {
    return explained((signal) => this.client.get('wallet/overview', { signal }));
  }

  listRechargeSKUs(): Promise<RechargeSKUList> {
    return explained((signal) =>
      this.client.get('wallet/recharge/skus', { param: { platform: 'web' }, signal }),
    );
  }

  listBills({ cursor, limit }: { cursor?: string; limit?: number } = {}): Promise<WalletBillPage> {
    const param = { cursor: cursor || undefined, limit };
    return explained((signal) => this.client.get('wallet/bills', { param, signal }));
  }

  /** The same `request_id` again gives the order that the first one made. */
  createRechargeOrder(request: RechargeOrderRequest): Promise<RechargeOrder> {
    return order((signal) => this.client.post('wallet/recharge/orders', request, { signal }));
  }

  cancelRechargeOrder(orderNo: string): Promise<RechargeOrder> {
    const path = `wallet/recharge/orders/${encodeURIComponent(orderNo)}/cancel`;
    return order((signal) => this.client.post(path, undefined, { signal }));
  }

  getRechargeOrder(orderNo: string): Promise<RechargeOrder> {
    const path = `wallet/recharge/orders/${encodeURIComponent(orderNo)}`;
    return order((signal) => this.client.get(path, { signal }));
  }

  getRechargeOrderByRequestId(requestId: string): Promise<RechargeOrder> {
    const path = `wallet/recharge/orders/by-request-id/${encodeURIComponent(requestId)}`;
    return order((signal) => this.client.get(path, { signal }));
  }
}

type Ask<Reply> = (signal: AbortSignal) => Promise<Reply>;

async function explained<Reply>(ask: Ask<Reply>): Promise<Reply> {
  const control = new AbortController();
  try {
    return await withinTime(ask(control.signal), PATIENCE_MS, new Error('No answer'));
  } catch (failure) {
    // A browser holds the same question back for a while as long as it waits for an answer to the first.
    control.abort();
    throw WalletApiError.from(failure);
  }
}

const order = async (ask: Ask<unknown>) => normalizeRechargeOrder(await explained(ask));
