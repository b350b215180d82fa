/*
 * Plays typing in one group on a fake clock, to pin down whose row shows, how long it lasts and
 * how often listeners hear of it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Channel } from '../../im/Channel';
import { MessageContentTypeConst } from './Const';
import { TypingManager } from './TypingManager';
import { ZRApp } from './ZRApp';

beforeEach(() => {
  vi.useFakeTimers();
  ZRApp.loginInfo.uid = 'me';
});
afterEach(() => vi.useRealTimers());

test('the first who types stays until 8 s have passed without a word of it', () => {
  const manager = new TypingManager();
  const group = new Channel('g1', 2);
  const heard: boolean[] = [];
  manager.addTypingListener((_, typing) => heard.push(typing));

  manager.addTyping(group, 'me', '我');
  expect(manager.hasTyping(group)).toBe(false);
  manager.addTyping(group, 'u1', '张三');
  vi.advanceTimersByTime(7000);
  manager.addTyping(group, 'u2', '李四');
  // The word from u2 at 7000 ms has restarted u1's 8000 ms, so the row ends at 15000; this stops
  // at 14999.
  vi.advanceTimersByTime(7999);
  expect(manager.getFakeTypingMessage(group)).toMatchObject({
    fromUID: 'u1',
    clientMsgNo: 'u1',
    contentType: MessageContentTypeConst.typing,
  });
  vi.advanceTimersByTime(1);
  expect(manager.getFakeTypingMessage(group)).toBeUndefined();
  expect(heard).toEqual([true, false]);
});
