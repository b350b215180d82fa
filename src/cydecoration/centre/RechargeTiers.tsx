/*
 * Fetches the recharge tiers and draws them as a row of toggle buttons. The hook keeps the list
 * and whether buying is closed; the component has no state of its own, so the caller passes the
 * list in and stores the choice that comes back.
 */
import { useEffect, useState } from 'react';
import type { WalletApiClient } from '../../cywallet/api/WalletApiClient';
import type { RechargeSKU } from '../../cywallet/model/records';

interface Tiers {
  items: RechargeSKU[];
  /** Nothing can be bought at present. */
  isClosed: boolean;
}

export function useRechargeTiers(repository: WalletApiClient): Tiers {
  // Empty but not closed, so that loading isn't mistaken for a closed shop.
  const [tiers, setTiers] = useState<Tiers>({ items: [], isClosed: false });
  useEffect(() => {
    // The request itself isn't cancelled, so this flag drops an answer that comes after unmounting
    // or for a former repository.
    let isHere = true;
    const take = (next: Tiers) => {
      if (isHere) setTiers(next);
    };
    // A failed request counts as closed. The sort works on a copy and leaves the answer's own
    // array alone.
    repository.listRechargeSKUs().then(
      ({ items, recharge_enabled }) =>
        take({ items: items.toSorted((a, b) => a.sort_order - b.sort_order), isClosed: !recharge_enabled }),
      () => take({ items: [], isClosed: true }),
    );
    return () => {
      isHere = false;
    };
  }, [repository]);
  return tiers;
}

interface TiersProps {
  items: RechargeSKU[];
  selected?: string;
  disabled?: boolean;
  onChoose: (tier: RechargeSKU) => void;
}

/** What can be bought, as the service writes it. */
export function RechargeTiers({ items, selected, disabled, onChoose }: TiersProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid everywhere
    <div className="zr-decoration-tiers" role="group" aria-label="充值金额选择">
      {items.map((tier) => (
        <button
          key={tier.sku_no}
          type="button"
          className="zr-decoration-choice is-tier"
          aria-pressed={tier.sku_no === selected}
          disabled={disabled}
          onClick={() => onChoose(tier)}
        >
          <strong>{tier.coin_amount} CV币</strong>
          <span>¥{tier.price_amount}</span>
        </button>
      ))}
    </div>
  );
}
