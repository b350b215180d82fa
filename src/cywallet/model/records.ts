/**
 * What page and service say to each other about coins. Sums are decimal texts with at most two decimals, times
 * are ISO texts. One yuan buys ten coins.
 */

export type RechargeChannel = 'wechat' | 'alipay';

export interface WalletOverview {
  balance: string;
  recharge_enabled: boolean;
  agreement?: { version: string; need_ack: boolean; url: string };
}

export interface RechargeSKU {
  sku_no: string;
  coin_amount: string;
  price_amount: string;
  discount_amount?: string;
  sort_order: number;
}

export interface RechargeSKUList {
  recharge_enabled: boolean;
  items: RechargeSKU[];
  /** Amounts in yuan. */
  custom: { enabled: boolean; min_amount: string; max_amount: string };
}

export interface WalletBill {
  ledger_no: string;
  entry_type: string;
  amount: string;
  created_at: string;
}

export interface WalletBillPage {
  items: WalletBill[];
  next_cursor?: string;
  has_more: boolean;
}

/** A tier or an amount of the user's own, never both. */
export interface RechargeOrderRequest {
  request_id: string;
  channel: RechargeChannel;
  sku_no?: string;
  custom_amount?: string;
  agreement_version?: string;
}

/** "created" and "paying" wait for the payment; every other status is final. */
export interface RechargeOrder {
  order_no: string;
  status: string;
  /** `code_url` is the text of the payment code. */
  channel_payload?: { code_url?: string };
  expire_at: string;
  coin_amount: string;
  price_amount: string;
  pay_amount: string;
  discount_amount?: string;
  schema_version: number;
  /** How far this device's clock is behind the service's, in milliseconds, if the reply has told its time. */
  clockLag?: number;
}

/** How the service sends an order. */
export interface RechargeOrderReply {
  schema_version: number;
  server_time: string;
  order: Omit<RechargeOrder, 'schema_version' | 'clockLag'>;
}
