/*
 * Boils a conversation down to one line of text by taking the first case that fits, so the order
 * of the checks decides what shows. peopleInDigest is its counterpart: it lists the users whose
 * names that line can hold, and RowState subscribes to them so that a row is drawn again when a
 * name arrives or changes.
 */
import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { FlameMessageCell } from '../../Messages/Cells/FlameMessageCell';
import { revokeTip } from '../../Messages/revokeTip';
import { hidesContent } from '../../Service/ChatPwdLock';
import { type ConversationWrap, MessageWrap } from '../../Service/Model';
import { formatConversationDigest } from '../../Utils/conversationDigest';
import { readMarkup } from '../MessageInput/MentionDraft';

const person = (uid: string) => new Channel(uid, ChannelTypePerson);

/** The one line that stands for a conversation: its draft, or its last message. */
export function conversationDigestText({ channel, lastMessage, remoteExtra }: ConversationWrap): string {
  // Comes before the draft and the message, so that neither leaks from a hidden chat; with neither
  // there is nothing to hide, and the line stays empty.
  if ((remoteExtra?.draft || lastMessage) && hidesContent(channel)) return '聊天内容已隐藏';
  if (remoteExtra?.draft) return readMarkup(remoteExtra.draft).text;
  if (!lastMessage || lastMessage.isDeleted) return '';
  const message = new MessageWrap(lastMessage);
  if (message.revoke) return revokeTip(message);
  if (message.flame) return FlameMessageCell.tip(message);
  const { shownContent } = lastMessage;
  if (channel.channelType === ChannelTypePerson) return shownContent.conversationDigest;
  const sender = person(message.fromUID);
  // Until the sender's title is known the text stands without a name.
  im.channelManager.needChannelInfo(sender);
  return formatConversationDigest(shownContent, im.channelManager.getChannelInfo(sender)?.title);
}

/** Whose names the line may hold. */
export function peopleInDigest({ channel, lastMessage }: ConversationWrap): Channel[] {
  if (!lastMessage) return [];
  const { fromUID, remoteExtra } = lastMessage;
  // Somebody who took back their own message counts once, and an empty uid is dropped.
  if (remoteExtra.revoke) return [...new Set([fromUID, remoteExtra.revoker])].filter(Boolean).map(person);
  return channel.channelType === ChannelTypePerson ? [] : [person(fromUID)];
}
