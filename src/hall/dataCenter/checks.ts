import { typedNumber } from '../../base/Utils/typedNumber';

/** What may be typed about facts; page and service judge alike. */

const CONTROL = /\p{Cc}/u;
const MOST_CHARACTERS = 255;
const NUMBER = /^-?(0|[1-9]\d{0,15})(\.\d{1,2})?$/;

export const isValidTextValue = (text: string) =>
  text.trim() !== '' && [...text].length <= MOST_CHARACTERS && !CONTROL.test(text);

export const isValidRecordValue = (value: string, isText: boolean) =>
  isText ? isValidTextValue(value) : NUMBER.test(value);

export const plainRecordValue = (text: string, isText: boolean) => (isText ? text : typedNumber(text));

/** What is wrong with a number, whatever may still follow. */
export function recordValueFault(value: string, isText: boolean): string {
  const isBegun = isText || /^-?(\d{1,16}\.?)?$/.test(value);
  return isBegun || NUMBER.test(value) ? '' : '数值最多 16 位整数、2 位小数';
}

/** Bytes of UTF-8; endless for half a character. */
function sizeOf(text: string): number {
  return /\p{Surrogate}/u.test(text) ? Infinity : new TextEncoder().encode(text).length;
}

const isPlain = (text: string, most: number) =>
  text !== '' && text === text.trim() && sizeOf(text) <= most && !CONTROL.test(text);

const MOST_REASON_BYTES = 500;
export const isValidCorrectionReason = (reason: string) => isPlain(reason, MOST_REASON_BYTES);

/** Reasons are sent without the blanks and line breaks around them. */
export const isValidReason = (reason: string) => isValidTextValue(reason.trim());

/** What is said while somebody types, since a button that waits tells nothing. */
export function reasonFault(reason: string): string {
  const text = reason.trim();
  if (/[\n\r]/.test(text)) return '原因不能包含换行';
  if (CONTROL.test(text)) return '原因不能包含控制字符';
  return [...text].length > MOST_CHARACTERS ? `原因最多 ${MOST_CHARACTERS} 个字符` : '';
}
export const correctionReasonFault = (reason: string) =>
  sizeOf(reason.trim()) > MOST_REASON_BYTES ? `修正原因最多 ${MOST_REASON_BYTES} 字节，约 166 个汉字` : '';
export const isValidUid = (uid: string) => isPlain(uid, 40);

export const MOST_HOUR_CHANGES = 1000;
