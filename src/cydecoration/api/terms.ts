import type { DecorationItem, DecorationOperation, DecorationSku } from './records';

/** What getting an item on these terms means for the account. Page and service go by the same rule. */
export function decorationOperationFor(item: DecorationItem, sku: DecorationSku): DecorationOperation {
  if (item.entitlement) return 'renew';
  return sku.kind === 'permanent' && sku.price_cv === '0.00' ? 'claim' : 'redeem';
}

export function isDecorationSkuRedeemable(item: DecorationItem, sku: DecorationSku): boolean {
  const { entitlement, allowed_actions } = item;
  const isOpen =
    !entitlement ||
    (entitlement.state !== 'revoked' && entitlement.expires_at !== null && sku.kind === 'duration');
  const isAllowed = allowed_actions?.includes(decorationOperationFor(item, sku)) ?? true;
  return sku.enabled && isOpen && isAllowed;
}
