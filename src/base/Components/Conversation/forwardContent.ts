import { im } from '../../../im';
import { MediaMessageContent, type MessageContent } from '../../../im/MessageContent';

/** The content for another chat. Its quote has no place there, so it loses its sequence. */
export function forwardContent(content: MessageContent): MessageContent {
  // Only the original knows the file that is still to be uploaded.
  if (content instanceof MediaMessageContent && !content.remoteUrl) return content;
  const payload = im.encodeContent(content);
  if (payload.reply) payload.reply = { ...payload.reply, message_seq: 0 };
  return im.decodeContent(payload);
}
