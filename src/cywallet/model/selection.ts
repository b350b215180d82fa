import type { RechargeChannel, RechargeSKU } from './records';

/** What the user wants to buy. A custom amount is in yuan, with two decimals. */
export type RechargeSelection = { kind: 'sku'; sku: RechargeSKU } | { kind: 'custom'; amount: string };

/** The same key means the same attempt. */
export function rechargeSelectionKey(selection: RechargeSelection, channel: RechargeChannel): string {
  return selection.kind === 'sku'
    ? `${channel}|sku:${selection.sku.sku_no}`
    : `${channel}|custom:${selection.amount}`;
}
