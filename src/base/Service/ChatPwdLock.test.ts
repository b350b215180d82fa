// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { Channel, ChannelInfo } from '../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';
import { chatPwdDigest } from '../Utils/chatPwdDigest';
import { channelNeedsChatPwdUnlock, isChatPwd, resetChatPwdUnlocks, unlockChatPwd } from './ChatPwdLock';
import { ZRApp } from './ZRApp';

const group = new Channel('g1', ChannelTypeGroup);
const friend = new Channel('u2', ChannelTypePerson);
/**
 * Takes any value, so that a flag of the wrong type can be tried as well.
 */
const info = (chat_pwd_on: unknown) => Object.assign(new ChannelInfo(), { orgData: { chat_pwd_on } });

test('a locked chat stays hidden until its code has been entered, each by itself', () => {
  Object.assign(ZRApp.loginInfo, { uid: 'me', chatPwd: '' });
  // The chat's flag is on, but without a chat password there is nothing to ask for, so it stays
  // open.
  expect(channelNeedsChatPwdUnlock(group, info(1))).toBe(false);

  // The digest is made from code and uid together, so it has to be built with the uid set above.
  ZRApp.loginInfo.chatPwd = chatPwdDigest('123456', 'me');
  expect([isChatPwd('123456'), isChatPwd('123457'), isChatPwd('')]).toEqual([true, false, false]);
  expect([group, friend].map((channel) => channelNeedsChatPwdUnlock(channel, info(1)))).toEqual([true, true]);
  // Only the number 1 locks a chat; the text '1' doesn't, and neither does a missing info.
  expect(channelNeedsChatPwdUnlock(group, info('1'))).toBe(false);
  expect(channelNeedsChatPwdUnlock(group)).toBe(false);

  // A fresh object for the same group: unlocking goes by the channel's key, not by the instance.
  unlockChatPwd(new Channel('g1', ChannelTypeGroup));
  expect([group, friend].map((channel) => channelNeedsChatPwdUnlock(channel, info(1)))).toEqual([
    false,
    true,
  ]);
  resetChatPwdUnlocks();
  expect(channelNeedsChatPwdUnlock(group, info(1))).toBe(true);
});
