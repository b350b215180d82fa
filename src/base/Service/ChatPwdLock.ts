import type { Channel, ChannelInfo } from '../../im/Channel';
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

export function unlockChatPwd(channel: Channel): void {
  unlocked.add(channel.getChannelKey());
}

export function resetChatPwdUnlocks(): void {
  unlocked.clear();
}

/** Compares digests: the code itself is known to the user alone. */
export function isChatPwd(code: string): boolean {
  return chatPwdDigest(code, ZRApp.loginInfo.uid) === ZRApp.loginInfo.chatPwd;
}
