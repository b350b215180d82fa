import { type Message, MessageStatus } from '../../../im/Message';
import type { MediaMessageContent } from '../../../im/MessageContent';
import type { ConversationContext } from '../../Service/ConversationContext';

/**
 * Sends a content with a file and waits for the file only: the message itself waits in the chat for as long as
 * the line is down, which would keep a dialog open. Rejects when the file did not arrive.
 */
export async function sendMedia(
  context: ConversationContext,
  content: MediaMessageContent,
): Promise<Message> {
  const message = context.startSending(content);
  await message.uploaded;
  if (message.status === MessageStatus.Fail) await message.acknowledged;
  return message;
}
