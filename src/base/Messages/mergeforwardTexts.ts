import { im } from '../../im';
import { Channel } from '../../im/Channel';
import type { Message } from '../../im/Message';
import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';
import { ProhibitwordsService } from '../Service/ProhibitwordsService';
import { dateFormat } from '../Utils/timeText';
import type { MergeforwardContent } from './Contents/MergeforwardContent';

export function bundleTitle({ channelType, users }: MergeforwardContent): string {
  if (channelType === ChannelTypeGroup) return '群的聊天记录';
  return `${users.map((user) => user.name).join('、')}的聊天记录`;
}

/** A message of a bundle in words, masked like those of the chat. */
export function bundledText({ content }: Message): string {
  return ProhibitwordsService.shared.filter(content.conversationDigest);
}

/** From the first message's day to the last one's. */
export function bundleDates(messages: Message[]): string {
  if (messages.length === 0) return '';
  const day = ({ timestamp }: Message) => dateFormat(new Date(timestamp * 1000), 'yyyy-MM-dd');
  return messages.length === 1
    ? day(messages[0])
    : `${day(messages[0])} ~ ${day(messages[messages.length - 1])}`;
}

/** Empty until the client knows the person. */
export function senderTitle(uid: string): string {
  return im.channelManager.getChannelInfo(new Channel(uid, ChannelTypePerson))?.title ?? '';
}
