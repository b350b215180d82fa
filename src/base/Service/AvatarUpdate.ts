import { im } from '../../im';
import { Channel } from '../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';
import { ZRApp } from './ZRApp';

const subscribers = new Set<(channel: Channel) => void>();

/** Called with each channel whose picture has changed. */
export function subscribeAvatarUpdate(subscriber: (channel: Channel) => void): () => void {
  subscribers.add(subscriber);
  return () => subscribers.delete(subscriber);
}

/** The user's picture has changed: draws it again everywhere. Rejects when the user's info can't be read. */
export async function refreshUserAvatar(uid: string): Promise<void> {
  if (!uid) return;
  try {
    await refresh(new Channel(uid, ChannelTypePerson));
  } finally {
    ZRApp.dataSource.notifyContactsChange();
  }
}

export async function refreshGroupAvatar(groupNo: string): Promise<void> {
  if (groupNo) await refresh(new Channel(groupNo, ChannelTypeGroup));
}

async function refresh(channel: Channel): Promise<void> {
  ZRApp.shared.changeChannelAvatarTag(channel);
  for (const subscriber of [...subscribers]) subscriber(channel);
  const info = im.channelManager.getChannelInfo(channel);
  if (info) im.channelManager.notifyListeners(info);
  await im.channelManager.fetchChannelInfo(channel);
}
