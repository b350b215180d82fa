import { im } from '../../im';
import type { Channel, ChannelInfo } from '../../im/Channel';
import { ConversationAction } from '../../im/Conversation';
import { chatPwdDigest } from '../Utils/chatPwdDigest';
import { ZRApp } from './ZRApp';

/** Chats opened with the chat password. Only in memory: every load of the page locks them again. */
const unlocked = new Set<string>();

/** Whether the chat must stay hidden until the chat password has been entered. */
export function channelNeedsChatPwdUnlock(channel: Channel, info?: ChannelInfo): boolean {
  return info?.orgData.chat_pwd_on === 1 && ZRApp.loginInfo.chatPwd !== '' && !isChatPwdUnlocked(channel);
}

export function isChatPwdUnlocked(channel: Channel): boolean {
  return unlocked.has(channel.getChannelKey());
}

/** Whether nothing of the chat may show elsewhere either. As long as its info isn't there, it may be locked. */
export function hidesContent(channel: Channel): boolean {
  const info = im.channelManager.getChannelInfo(channel);
  const isKnown = info && !info.orgData.isStandIn;
  if (isKnown) return channelNeedsChatPwdUnlock(channel, info);
  return ZRApp.loginInfo.chatPwd !== '' && !isChatPwdUnlocked(channel);
}

export function unlockChatPwd(channel: Channel): void {
  unlocked.add(channel.getChannelKey());
  const conversation = im.conversationManager.findConversation(channel);
  // Its line in the list may show its content from now on.
  if (conversation)
    im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
}

export function resetChatPwdUnlocks(): void {
  unlocked.clear();
}

/** Compares digests: the code itself is known to the user alone. */
export function isChatPwd(code: string): boolean {
  return chatPwdDigest(code, ZRApp.loginInfo.uid) === ZRApp.loginInfo.chatPwd;
}
