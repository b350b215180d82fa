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
    return explained(this.client.get('wallet/overview'));
  }

  listRechargeSKUs(): Promise<RechargeSKUList> {
    return explained(this.client.get('wallet/recharge/skus', { param: { platform: 'web' } }));
  }

  listBills({ cursor, limit }: { cursor?: string; limit?: number } = {}): Promise<WalletBillPage> {
    return explained(this.client.get('wallet/bills', { param: { cursor: cursor || undefined, limit } }));
  }

  /** The same `request_id` again gives the order that the first one made. */
  createRechargeOrder(request: RechargeOrderRequest): Promise<RechargeOrder> {
    return order(this.client.post('wallet/recharge/orders', request));
  }

  cancelRechargeOrder(orderNo: string): Promise<RechargeOrder> {
    return order(this.client.post(`wallet/recharge/orders/${encodeURIComponent(orderNo)}/cancel`));
  }

  getRechargeOrder(orderNo: string): Promise<RechargeOrder> {
    return order(this.client.get(`wallet/recharge/orders/${encodeURIComponent(orderNo)}`));
  }

  getRechargeOrderByRequestId(requestId: string): Promise<RechargeOrder> {
    const path = `wallet/recharge/orders/by-request-id/${encodeURIComponent(requestId)}`;
    return order(this.client.get(path));
  }
}

async function explained<Reply>(request: Promise<Reply>): Promise<Reply> {
  try {
    return await withinTime(request, PATIENCE_MS, new Error('No answer'));
  } catch (failure) {
    throw WalletApiError.from(failure);
  }
}

const order = async (request: Promise<unknown>) => normalizeRechargeOrder(await explained(request));
