/*
 * Decides whether a message may ask for a bubble skin and collects the ids to ask with.
 * canUseAppearance checks the message itself, appearanceChannel picks the chat, and
 * appearanceProof gives undefined unless both agree. appearanceSignature joins the same inputs
 * into one string, so a caller can compare two strings instead of two messages that may have been
 * changed in place.
 */
import { Channel } from '../../im/Channel';
import { MessageStatus } from '../../im/Message';
import { ChannelTypePerson, ContentType } from '../../im/wire';
import { MessageContentTypeConst as Type } from '../Service/Const';
import type { MessageAppearanceProof } from '../Service/DecorationAppearance';
import type { MessageWrap } from '../Service/Model';
import { ZRApp } from '../Service/ZRApp';

const decorated = new Set<number>([
  ContentType.text,
  Type.image,
  Type.gif,
  Type.voice,
  Type.smallVideo,
  Type.location,
  Type.card,
  Type.file,
  Type.mergeForward,
  Type.lottieSticker,
  Type.lottieEmojiSticker,
  Type.joinOrganization,
  Type.screenshot,
]);

/** Only what the service has stored can wear a skin. */
function canUseAppearance(message: MessageWrap, hiddeBubble = false): boolean {
  // An empty messageID converts to 0 and one that isn't a number to NaN; both fail the comparison,
  // while "77" passes.
  return (
    !hiddeBubble &&
    message.status === MessageStatus.Normal &&
    !message.isDeleted &&
    !message.revoke &&
    Number(message.messageID) > 0 &&
    message.messageSeq > 0 &&
    decorated.has(message.contentType)
  );
}

/** The chat that the service knows the message by: one that names the user is the chat with the sender. */
function appearanceChannel({ channel, fromUID }: MessageWrap): Channel | undefined {
  const own = ZRApp.loginInfo.uid;
  // With "me" logged in, a message from u1 in the person chat "me" belongs to the person chat
  // "u1". Other channels pass unchanged.
  if (channel.channelType !== ChannelTypePerson || channel.channelID !== own) return channel;
  // A note to oneself or a message without a sender has no such chat, and so no proof.
  return fromUID && fromUID !== own ? new Channel(fromUID, ChannelTypePerson) : undefined;
}

/** Changes whenever the message must be asked about anew. */
export function appearanceSignature(message: MessageWrap, hiddeBubble = false): string {
  const channel = appearanceChannel(message);
  return [
    canUseAppearance(message, hiddeBubble),
    channel?.channelID ?? '',
    channel?.channelType ?? 0,
    ZRApp.shared.deviceId,
    ZRApp.loginInfo.uid,
    message.messageID,
    message.messageSeq,
    message.status,
    message.isDeleted,
    message.revoke,
    message.contentType,
    hiddeBubble,
  ].join('|');
}

export function appearanceProof(
  message: MessageWrap,
  hiddeBubble = false,
): MessageAppearanceProof | undefined {
  const channel = canUseAppearance(message, hiddeBubble) ? appearanceChannel(message) : undefined;
  return (
    channel && {
      channelID: channel.channelID,
      channelType: channel.channelType,
      deviceUUID: ZRApp.shared.deviceId,
      messageID: message.messageID,
      messageSeq: message.messageSeq,
    }
  );
}
