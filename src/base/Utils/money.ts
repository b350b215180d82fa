/** Sums of money: decimal texts with at most two decimals, computed with as whole hundredths. */

/** Undefined for a text that is no sum, or has more than 13 digits before the point. */
export function parseMoneyHundredths(text: string): number | undefined {
  const money = split(text);
  if (!money || money.whole.length > 13) return undefined;
  const value = Number(money.whole) * 100 + Number(money.fraction.padEnd(2, '0'));
  return money.negative ? 0 - value : value;
}

export function formatMoneyHundredths(hundredths: number): string {
  return (hundredths / 100).toFixed(2);
}

export function subtractMoney(a: string, b: string): string | undefined {
  const from = parseMoneyHundredths(a);
  const taken = parseMoneyHundredths(b);
  return from === undefined || taken === undefined ? undefined : formatMoneyHundredths(from - taken);
}

export type CustomAmount =
  { amount: string; reason?: undefined } | { reason: 'empty' | 'format' | 'below_min' | 'above_max' };

/** The amount that the user typed, with two decimals, or why it can't be taken. Both bounds are allowed. */
export function validateCustomRechargeAmount(input: string, min: string, max: string): CustomAmount {
  const typed = input.trim();
  if (!typed) return { reason: 'empty' };
  const [amount, least, most] = [typed, min, max].map(parseMoneyHundredths);
  if (!/^\d/.test(typed) || amount === undefined || least === undefined || most === undefined) {
    return { reason: 'format' };
  }
  if (amount < least) return { reason: 'below_min' };
  if (amount > most) return { reason: 'above_max' };
  return { amount: formatMoneyHundredths(amount) };
}

/** The shortest form of a sum; any other text stays as it is. */
export function displayAmount(text: string): string {
  const money = split(text);
  if (!money) return text;
  const fraction = money.fraction.replace(/0+$/, '');
  return (money.negative ? '-' : '') + money.whole + (fraction && `.${fraction}`);
}

export function isPositiveMoney(text: string): boolean {
  return (parseMoneyHundredths(text) ?? 0) > 0;
}

function split(text: string): { negative: boolean; whole: string; fraction: string } | undefined {
  const match = /^([+-]?)(\d+)(?:\.(\d{1,2}))?$/.exec(text.trim());
  if (!match) return undefined;
  return { negative: match[1] === '-', whole: match[2].replace(/^0+(?=\d)/, ''), fraction: match[3] ?? '' };
}
