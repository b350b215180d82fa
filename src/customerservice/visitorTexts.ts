/*
 * Words the facts about a visitor for display, each function on its own and with a fixed text
 * where a fact is missing.
 */
import { dateFormat } from '../base/Utils/timeText';
import type { ChannelData } from '../im/records';

const UNKNOWN = '未知';
/**
 * Empty and absent words are dropped before joining, so 'macOS' without a version gets no trailing
 * space.
 */
const joined = (...words: (string | undefined)[]) => words.filter(Boolean).join(' ') || UNKNOWN;

/** `lastOffline` in seconds; 0 for somebody who was never seen. */
export function statusText(online: boolean, lastOffline: number): string {
  if (online) return '在线状态：在线';
  const time = new Date(lastOffline * 1000);
  // NaN already fails the first test; a number too large for a date passes it and is caught by the
  // second.
  const isKnown = lastOffline > 0 && !Number.isNaN(time.getTime());
  return isKnown ? `最后在线：${dateFormat(time, 'yyyy-MM-dd hh:mm')}` : '在线状态：离线';
}

export function addressText({ ip_address, address }: ChannelData): string {
  return address ? `${ip_address || UNKNOWN}（${address}）` : ip_address || UNKNOWN;
}

export function registeredText({ created_at }: ChannelData): string {
  return created_at || UNKNOWN;
}

export function deviceText({ device }: ChannelData): string {
  return joined(device?.device, device?.model);
}

export function systemText({ device }: ChannelData): string {
  return joined(device?.os, device?.version);
}
