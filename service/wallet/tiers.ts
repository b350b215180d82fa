/*
 * Holds the price list for recharging, with amounts as text in coins and yuan.
 */
import type { RechargeSKUList } from '../../src/cywallet/model/records.ts';

/**
 * The number comes from the coins, so two tiers can't share an amount. A discount is taken off the
 * price: 128 less 5 leaves 123 to pay.
 */
const tier = (coin_amount: string, price_amount: string, discount_amount?: string) => ({
  sku_no: `coins_${coin_amount}`,
  coin_amount,
  price_amount,
  discount_amount,
});

export const rechargeTiers: RechargeSKUList = {
  recharge_enabled: true,
  items: [
    tier('60', '6'),
    tier('300', '30'),
    tier('680', '68'),
    tier('1280', '128', '5'),
    tier('3280', '328', '20'),
    tier('6480', '648', '50'),
  ].map((each, index) => ({ ...each, sort_order: index + 1 })),
  custom: { enabled: true, min_amount: '1', max_amount: '5000' },
};
