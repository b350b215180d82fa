import type { MessageContent } from '../../im/MessageContent';

type Digested = Partial<Pick<MessageContent, 'conversationDigest' | 'showSenderInConversationDigest'>>;

/** The one-line preview of a group's last message, with its sender in front. */
export function formatConversationDigest(content: Digested, senderName = ''): string {
  const digest = content.conversationDigest ?? '';
  const sender = senderName.trim();
  if (!digest || !sender || content.showSenderInConversationDigest === false) return digest;
  return `${sender}: ${digest}`;
}
