import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';

/** Who wrote a message; "" until that is known, which draws the search again. */
export function senderTitle(uid: string): string {
  const sender = new Channel(uid, ChannelTypePerson);
  const info = im.channelManager.getChannelInfo(sender);
  if (!info) im.channelManager.needChannelInfo(sender);
  return info?.title ?? '';
}
