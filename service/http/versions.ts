import { Refusal } from './Refusal.ts';

/** Refuses a write that was based on something older than `row`. Versions are digits as text. */
export function expectVersion(row: { version: string }, sent: unknown, code: string): void {
  if (typeof sent !== 'string' || !/^\d+$/.test(sent)) throw new Refusal('请求参数不正确', 422);
  if (sent !== row.version) throw new Refusal('内容已被其他设备更新，请刷新后重试', 409, { code });
}
