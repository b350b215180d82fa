/** Amounts have two decimals wherever they travel: added up as whole hundredths, they stay exact. */

export const centsOf = (amount: string) => BigInt(amount.replace('.', ''));

export function moneyText(cents: bigint): string {
  const digits = (cents < 0n ? -cents : cents).toString().padStart(3, '0');
  return `${cents < 0n ? '-' : ''}${digits.slice(0, -2)}.${digits.slice(-2)}`;
}

/** Nothing to add up is no amount, not 0. */
export const sumOf = (amounts: string[]) =>
  amounts.length ? moneyText(amounts.reduce((sum, amount) => sum + centsOf(amount), 0n)) : '';
