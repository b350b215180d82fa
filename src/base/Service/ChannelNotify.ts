import type { Channel } from '../../im/Channel';
import { ChannelTypeGroup } from '../../im/wire';
import { ZRApp } from './ZRApp';

/** What a chat may do on this device when something happens in it. */
export type ChannelNotifyKey = 'sound' | 'effect';

export const channelNotifyKeys: readonly ChannelNotifyKey[] = ['sound', 'effect'];
export const channelNotifyTitles: Record<ChannelNotifyKey, string> = { sound: '声音', effect: '特效' };

export type ChannelNotifyListener = (channel: Channel, key: ChannelNotifyKey, on: boolean) => void;

const subscribers = new Set<ChannelNotifyListener>();

function storageKey({ channelType, channelID }: Channel, key: ChannelNotifyKey): string {
  return `channelnotify:${ZRApp.loginInfo.uid}:${channelType}:${channelID}:${key}`;
}

/** On until it was switched off on this device. */
export function getChannelNotify(channel: Channel, key: ChannelNotifyKey): boolean {
  try {
    return (ZRApp.loginInfo.getStorageItem(storageKey(channel, key)) || '1') === '1';
  } catch {
    return true;
  }
}

/** Throws when the browser refuses the write; then nothing has changed. */
export function setChannelNotify(channel: Channel, key: ChannelNotifyKey, on: boolean): void {
  ZRApp.loginInfo.setStorageItem(storageKey(channel, key), on ? '1' : '0');
  for (const subscriber of [...subscribers]) subscriber(channel, key, on);
}

export function subscribeChannelNotify(subscriber: ChannelNotifyListener): () => void {
  subscribers.add(subscriber);
  return () => subscribers.delete(subscriber);
}

/** The switches that stand in the settings list itself; groups have them on a page of their own. */
export function getChannelSidebarNotifyKeys(channel: Channel): ChannelNotifyKey[] {
  return channel.channelType === ChannelTypeGroup ? [] : [...channelNotifyKeys];
}
