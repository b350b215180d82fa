/*
 * Words the notice by comparing the revoker with the sender and with the logged-in user.
 */
import { im } from '../../im';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import type { MessageWrap } from '../Service/Model';
import { ZRApp } from '../Service/ZRApp';

/** What stands in the place of a message that somebody took back. */
export function revokeTip({ fromUID, revoker }: MessageWrap): string {
  const own = revoker === ZRApp.loginInfo.uid;
  const who = own ? '你' : title(revoker);
  if (revoker === fromUID) return `${who}撤回了一条消息`;
  // Only when the reader took back somebody else's message is the sender named as well.
  return own ? `${who}撤回了成员“${title(fromUID)}”的一条消息` : `${who}撤回了一条成员消息`;
}

function title(uid: string): string {
  const person = new Channel(uid, ChannelTypePerson);
  const info = im.channelManager.getChannelInfo(person);
  // Until info is there the name reads "--"; an empty uid asks for nothing.
  if (!info && uid) im.channelManager.needChannelInfo(person);
  return info?.title || '--';
}
