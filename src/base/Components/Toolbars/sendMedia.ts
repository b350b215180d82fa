import { type Message, MessageStatus } from '../../../im/Message';
import type { MediaMessageContent, MessageContent } from '../../../im/MessageContent';
import type { ConversationContext } from '../../Service/ConversationContext';

/** What can't leave yet waits in the chat; no dialog waits with it for longer than this. */
export const PATIENCE_MS = 5000;

/** What failed stays in the chat: sent once more from its dialog, it has to be the same message. */
const sent = new WeakMap<MessageContent, Message>();

/** Sends a content from a dialog that stays open when it fails. */
export function sendFromDialog(context: ConversationContext, content: MessageContent): Message {
  const known = sent.get(content);
  // Whoever called follows its end.
  if (known) context.resendMessage(known).catch(() => {});
  const message = known ?? context.startSending(content);
  sent.set(content, message);
  return message;
}

/** The same with a file, for which it waits a while. Rejects when it did not arrive. */
export async function sendMedia(
  context: ConversationContext,
  content: MediaMessageContent,
): Promise<Message> {
  const message = sendFromDialog(context, content);
  await Promise.race([message.uploaded, new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))]);
  if (message.status === MessageStatus.Fail) await message.acknowledged;
  return message;
}
