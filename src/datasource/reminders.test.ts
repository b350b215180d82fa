// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { APIClient } from '../base/Service/APIClient';
import { rememberCompletedMentionReminders } from '../base/Service/MentionReminderState';
import { ZRApp } from '../base/Service/ZRApp';
import { im } from '../im';
import { Channel } from '../im/Channel';
import { Conversation } from '../im/Conversation';
import { syncReminders } from './reminders';

const post = vi.spyOn(APIClient.shared, 'post');
const reminder = (version: unknown, id: unknown = version) => ({
  id,
  version,
  channel_id: 'g1',
  channel_type: 2,
  message_seq: 5,
  reminder_type: 1,
});
const page = (first: number, count: number) =>
  Array.from({ length: count }, (_, index) => reminder(first + index));
const cursors = () => post.mock.calls.map(([, body]) => (body as { version: number }).version);

beforeEach(() => {
  post.mockReset();
  ZRApp.loginInfo.uid = 'me';
});

it('asks on from the highest version until a page is short', async () => {
  vi.spyOn(im.conversationManager, 'conversations', 'get').mockReturnValue([
    new Conversation(new Channel('g1', 2)),
    new Conversation(new Channel('u1', 1)),
    new Conversation(new Channel('g2', 2)),
  ]);
  post.mockResolvedValueOnce(page(1, 100).reverse()).mockResolvedValueOnce(page(101, 3));
  expect(await syncReminders(0)).toHaveLength(103);
  expect(cursors()).toEqual([0, 100]);
  expect(post).toHaveBeenLastCalledWith('message/reminder/sync', {
    version: 100,
    limit: 100,
    channel_ids: ['g1', 'g2'],
  });
});

it('ends on an empty page after a full one', async () => {
  post.mockResolvedValueOnce(page(8, 100)).mockResolvedValueOnce([]);
  expect(await syncReminders(7)).toHaveLength(100);
  expect(cursors()).toEqual([7, 107]);
});

it.each([
  ['an old version', [reminder(8), reminder(7)], '提醒同步游标无效，请重试'],
  ['a version as text', [reminder('8', 1)], '提醒同步游标无效，请重试'],
  ['no id', [reminder(8, 0)], '提醒同步游标无效，请重试'],
  ['an empty element', [null], '提醒同步游标无效，请重试'],
  ['something else than a list', { list: [] }, '提醒同步返回的数据不完整'],
])('refuses a page with %s', async (_, reply, message) => {
  post.mockResolvedValue(reply);
  await expect(syncReminders(7)).rejects.toThrow(message);
});

it('never hands reminders to another account', async () => {
  post.mockImplementation(async () => {
    ZRApp.loginInfo.uid = 'another';
    return [reminder(8)];
  });
  await expect(syncReminders(7)).rejects.toThrow('账号已切换，停止旧账号的提醒同步');
});

it('keeps done what the user has cleared meanwhile', async () => {
  rememberCompletedMentionReminders('me', new Channel('g1', 2), [8], 5);
  post.mockResolvedValue([reminder(8), reminder(9)]);
  expect((await syncReminders(7)).map(({ done }) => done)).toEqual([true, false]);
});
