/** What may stand in a code field: the first six digits of whatever was typed or pasted. */
export function codeDigits(text: string): string {
  return text.replace(/\D/g, '').slice(0, 6);
}

export function isCode(text: string): boolean {
  return /^\d{6}$/.test(text);
}

/** The first thing that keeps a new chat password from being saved; "" when nothing does. */
export function newCodeError(loginPwd: string, code: string, repeated: string): string {
  if (!loginPwd) return '请输入登录密码';
  if (!isCode(code)) return '聊天密码需为 6 位数字';
  if (repeated !== code) return '两次输入的聊天密码不一致';
  return '';
}
