/*
 * Checks the password digest against Node's own SHA-256, and the preview line with and without a
 * usable sender.
 */
import { createHash } from 'node:crypto';
import { expect, it } from 'vitest';
import { chatPwdDigest } from './chatPwdDigest';
import { formatConversationDigest } from './conversationDigest';

it('hashes password and uid, in this order, as any service can', () => {
  expect(chatPwdDigest('123456', '用户7')).toBe(createHash('sha256').update('123456用户7').digest('hex'));
});

// A blank or missing sender leaves the text without a colon, and a content without a digest gives
// '' even when the sender is known.
it.each([
  [{ conversationDigest: '你好' }, ' 顾北 ', '顾北: 你好'],
  [{ conversationDigest: '你好' }, '  ', '你好'],
  [{ conversationDigest: '你好' }, undefined, '你好'],
  [{ conversationDigest: '加入了群聊', showSenderInConversationDigest: false }, '顾北', '加入了群聊'],
  [{}, '顾北', ''],
])('previews %j from %j', (content, sender, text) => {
  expect(formatConversationDigest(content, sender)).toBe(text);
});
