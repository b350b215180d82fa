import {
  formatScaledDecimal,
  multiplyDigitsByInt,
  parseDecimalString,
  trimDecimalZeros,
} from '../../src/base/Utils/decimals.ts';
import type { DecimalText } from '../../src/hall/core/records/common.ts';
import type { HallStatisticMethod } from '../../src/hall/core/records/settings.ts';

/** Chinese input often writes numbers in full width. */
export const plainNumber = (text: string) =>
  text.replace(/[０-９＋－．]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0));

const amount = /^[+-]?\d+(\.\d+)?$/;
/** A group's number and how many times, such as "666+2"; either may be missing and is 1 then. */
const counted = /^(\d+(?:\.\d+)?)?(?:\+(\d{1,6}))?$/;

/** What a report adds for each of its members; nothing when its value is no number. */
export function numericValue(method: HallStatisticMethod, value: string): DecimalText | undefined {
  if (method === 'text') return '0';
  if (method === 'numeric_sum') return amount.test(value || '1') ? plain(value || '1', 1) : undefined;
  const [all, number = '1', times = '1'] = counted.exec(value) ?? [];
  return all === undefined ? undefined : plain(number, Number(times));
}

function plain(text: string, factor: number): DecimalText {
  const { negative, digits, scale } = parseDecimalString(text);
  return trimDecimalZeros(
    formatScaledDecimal({ negative, digits: multiplyDigitsByInt(digits, factor) }, scale),
  );
}
