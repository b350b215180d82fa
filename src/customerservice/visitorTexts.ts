import dayjs from 'dayjs';

/** What is known of a visitor; the service leaves out what it doesn't know. */
export interface VisitorRecord {
  displayName?: string;
  address?: string;
  email?: string;
  phone?: string;
  ip_address?: string;
  created_at?: string;
  device?: { device?: string; model?: string; os?: string; version?: string };
}

const UNKNOWN = '未知';
const joined = (...words: (string | undefined)[]) => words.filter(Boolean).join(' ') || UNKNOWN;

/** `lastOffline` in seconds; 0 for somebody who was never seen. */
export function statusText(online: boolean, lastOffline: number): string {
  if (online) return '在线状态：在线';
  const time = dayjs(lastOffline * 1000);
  const isKnown = lastOffline > 0 && time.isValid();
  return isKnown ? `最后在线：${time.format('YYYY-MM-DD HH:mm')}` : '在线状态：离线';
}

export function addressText({ ip_address, address }: VisitorRecord): string {
  return address ? `${ip_address || UNKNOWN}（${address}）` : ip_address || UNKNOWN;
}

export function registeredText({ created_at }: VisitorRecord): string {
  return created_at || UNKNOWN;
}

export function deviceText({ device }: VisitorRecord): string {
  return joined(device?.device, device?.model);
}

export function systemText({ device }: VisitorRecord): string {
  return joined(device?.os, device?.version);
}
