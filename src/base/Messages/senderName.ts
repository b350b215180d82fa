import { im } from '../../im';
import type { ChannelInfo } from '../../im/Channel';
import { ChannelTypeGroup } from '../../im/wire';
import type { MessageWrap } from '../Service/Model';
import { ZRApp } from '../Service/ZRApp';

/** The name above a sender's bubbles: as the group knows them, else as the reader does. */
export function senderName(message: MessageWrap, info: ChannelInfo | undefined): string {
  if (message.channel.channelType === ChannelTypeGroup) {
    const member = im.channelManager.getSubscribe(message.channel, message.fromUID);
    const name = member?.remark || member?.name;
    if (name) return name;
  }
  return displayName(info) || (message.send ? ZRApp.loginInfo.name : '');
}

export function displayName(info: ChannelInfo | undefined): string {
  return info?.orgData.displayName || info?.title || '';
}
