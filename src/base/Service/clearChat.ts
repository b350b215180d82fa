import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import { ConversationAction } from '../../im/Conversation';
import { nextClientSeq } from '../../im/numbers';
import { failureMessage } from '../Utils/Failure';
import { EndpointID } from './Const';
import { ZRApp } from './ZRApp';

/**
 * Removes all messages of a chat for this user: on the service, in the list, and in the open chat. Rejects with a text
 * for the user.
 */
export async function clearChat(channel: Channel): Promise<void> {
  const conversation = im.conversationManager.findConversation(channel);
  if (!conversation) return;
  const { newestSeq, lastMessage } = conversation;
  // On a slow line people go on writing before the answer is there.
  conversation.clearedBefore = nextClientSeq();
  try {
    await ZRApp.conversationProvider.clearConversationMessages(conversation);
  } catch (failure) {
    throw new Error(failureMessage(failure, '清空聊天记录失败，请重试'));
  }
  // What has arrived meanwhile stays, also at the service.
  const hasArrived = lastMessage && lastMessage.messageSeq > newestSeq;
  if (conversation.lastMessage === lastMessage && !hasArrived) conversation.lastMessage = undefined;
  const left = conversation.lastMessage;
  conversation.unread = Math.min(conversation.unread, conversation.newestSeq - newestSeq);
  ZRApp.endpointManager.invoke(EndpointID.clearChannelMessages, channel);
  // One that was cancelled there may have become the last message again.
  conversation.lastMessage = left;
  // It stood before one that wasn't sent: only the service knows it.
  const isUnknown = !conversation.lastMessage && conversation.newestSeq > newestSeq;
  if (isUnknown) await im.conversationManager.sync().catch(() => {});
  im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
}
