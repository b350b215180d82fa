import type { Channel } from '../../../im/Channel';
import { im } from '../../../im/index';
import { Listeners } from '../../../im/Listeners';
import { avatarCacheSession } from '../../Service/AvatarCache';
import { subscribeAvatarUpdate } from '../../Service/AvatarUpdate';

const listeners = new Map<string, Listeners<[]>>();
let connected = false;

function tell(channel: Channel): void {
  listeners.get(channel.getChannelKey())?.tell();
}

/** One subscription for all avatars of the page: long lists hold a thousand of them. */
function connect(): void {
  connected = true;
  im.channelManager.addListener((info) => tell(info.channel));
  subscribeAvatarUpdate(tell);
  avatarCacheSession.subscribe(() => {
    for (const ofChannel of [...listeners.values()]) ofChannel.tell();
  });
}

/** Calls the listener whenever the channel's avatar may have changed; returns the way to stop. */
export function subscribeAvatar(channel: Channel, listener: () => void): () => void {
  if (!connected) connect();
  const key = channel.getChannelKey();
  const ofChannel = listeners.get(key) ?? new Listeners();
  listeners.set(key, ofChannel);
  const stop = ofChannel.add(listener);
  return () => {
    stop();
    if (ofChannel.isEmpty && listeners.get(key) === ofChannel) listeners.delete(key);
  };
}
