import { MAINLAND_MOBILE_PATTERN, PHONE_ZONE } from './loginConstants';

export const PASSWORD_RULES = ['长度为8～14个字符', '字母/数字以及标点符号至少包含2种', '不允许有空格、中文'];

/** The same for somebody who pressed the button all the same. */
export const PASSWORD_REFUSAL = '密码需为 8～14 位，且字母、数字、标点符号至少包含 2 种，不允许空格或中文';

export function isMainlandMobile(phone: string): boolean {
  return MAINLAND_MOBILE_PATTERN.test(phone);
}

/** A phone number without the spaces and hyphens that people write into it. */
export function normalizePhone(text: string): string {
  return text.replace(/[\s-]/g, '');
}

/** The account as the service knows it: phone numbers with their country code, anything else as typed. */
export function normalizeAccount(text: string): string {
  const typed = text.trim();
  const joined = typed.replace(/\s/g, '');
  if (joined.startsWith('+')) return `00${joined.slice(1)}`;
  if (joined.startsWith('00')) return joined;
  return isMainlandMobile(joined) ? PHONE_ZONE + joined : typed;
}

export function isRegisterPasswordValid(password: string): boolean {
  const kinds = [/[a-z]/i, /\d/, /[^a-z\d]/i].filter((kind) => kind.test(password));
  return /^[!-~]{8,14}$/.test(password) && kinds.length >= 2;
}
