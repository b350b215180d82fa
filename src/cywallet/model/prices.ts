/*
 * Works out what a tier costs and how many coins a custom amount buys, as texts ready to show.
 * Sums go through the money helpers as decimal texts or whole hundredths.
 */
import {
  displayAmount,
  formatMoneyHundredths,
  isPositiveMoney,
  parseMoneyHundredths,
  subtractMoney,
  validateCustomRechargeAmount,
} from '../../base/Utils/money';
import type { RechargeSKU, RechargeSKUList } from './records';

export const COINS_PER_YUAN = 10;

/** What the user pays for a tier. */
export function tierPrice({
  price_amount,
  discount_amount,
}: Pick<RechargeSKU, 'price_amount' | 'discount_amount'>): string {
  // With no positive discount this is false, and the full price is shown.
  const reduced = isPositiveMoney(discount_amount ?? '') && subtractMoney(price_amount, discount_amount!);
  return displayAmount(reduced || price_amount);
}

/** What a custom amount buys; nothing for one that can't be taken. */
export function coinsFor(
  typed: string,
  { min_amount, max_amount }: Pick<RechargeSKUList['custom'], 'min_amount' | 'max_amount'>,
): string | undefined {
  const { amount = '' } = validateCustomRechargeAmount(typed, min_amount, max_amount) as { amount?: string };
  // Counts in hundredths: "12.50" gives 1250, times 10 is 12500, which stands for 125 coins. An
  // amount that can't be read counts as 0, and so buys nothing.
  const coins = (parseMoneyHundredths(amount) ?? 0) * COINS_PER_YUAN;
  if (coins <= 0 || !Number.isSafeInteger(coins)) return undefined;
  return displayAmount(formatMoneyHundredths(coins));
}
