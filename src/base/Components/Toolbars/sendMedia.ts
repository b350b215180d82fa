import { type Message, MessageStatus } from '../../../im/Message';
import type { MediaMessageContent } from '../../../im/MessageContent';
import type { ConversationContext } from '../../Service/ConversationContext';

/** What can't leave yet waits in the chat; no dialog waits with it for longer than this. */
export const PATIENCE_MS = 5000;

/** What failed stays in the chat: sent once more from its dialog, it has to be the same message. */
const failed = new WeakMap<MediaMessageContent, Message>();

/** Sends a content with a file and waits a while for the file. Rejects when it did not arrive. */
export async function sendMedia(
  context: ConversationContext,
  content: MediaMessageContent,
): Promise<Message> {
  const known = failed.get(content);
  // Its end is awaited below.
  if (known) context.resendMessage(known).catch(() => {});
  const message = known ?? context.startSending(content);
  await Promise.race([message.uploaded, new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))]);
  if (message.status === MessageStatus.Fail) {
    failed.set(content, message);
    await message.acknowledged;
  }
  return message;
}
