import type { Channel } from '../../../im/Channel';
import { im } from '../../../im/index';
import { avatarCacheSession } from '../../Service/AvatarCache';
import { subscribeAvatarUpdate } from '../../Service/AvatarUpdate';

const listeners = new Map<string, Set<() => void>>();
let connected = false;

function tell(channel: Channel): void {
  for (const listener of [...(listeners.get(channel.getChannelKey()) ?? [])]) listener();
}

/** One subscription for all avatars of the page: long lists hold a thousand of them. */
function connect(): void {
  connected = true;
  im.channelManager.addListener((info) => tell(info.channel));
  subscribeAvatarUpdate(tell);
  avatarCacheSession.subscribe(() => {
    for (const ofChannel of [...listeners.values()]) for (const listener of [...ofChannel]) listener();
  });
}

/** Calls the listener whenever the channel's avatar may have changed; returns the way to stop. */
export function subscribeAvatar(channel: Channel, listener: () => void): () => void {
  if (!connected) connect();
  const key = channel.getChannelKey();
  const ofChannel = listeners.get(key) ?? new Set();
  listeners.set(key, ofChannel.add(listener));
  return () => {
    ofChannel.delete(listener);
    if (ofChannel.size === 0 && listeners.get(key) === ofChannel) listeners.delete(key);
  };
}
