import { beforeEach, expect, test, vi } from 'vitest';
import { Channel } from '../../im/Channel';
import { Conversation, Reminder } from '../../im/Conversation';
import { ReminderType } from '../../im/wire';
import { handoffSyncedMentionReminders } from './MentionReminderState';
import {
  captureMentionClearBoundary,
  clearMentionReminders,
  hasPendingMentionReminders,
  type MentionClearReply,
} from './MentionReminders';
import { ZRApp } from './ZRApp';

const { fake } = vi.hoisted(() => ({
  fake: {
    conversation: undefined as Conversation | undefined,
    notify: vi.fn(),
    sync: vi.fn(async () => {}),
  },
}));
vi.mock('../../im', async (original) => ({
  ...(await original<typeof import('../../im')>()),
  im: {
    provider: {},
    config: {},
    conversationManager: {
      findConversation: () => fake.conversation,
      notifyConversationListeners: fake.notify,
    },
    reminderManager: { reminders: [], sync: fake.sync },
  },
}));

const group = new Channel('g1', 2);
const reminder = (reminderID: number, messageSeq: number, reminderType: number = ReminderType.mentionMe) =>
  Object.assign(new Reminder(), { reminderID, messageSeq, reminderType, channel: group });
const reply = (changes: Partial<MentionClearReply> = {}): MentionClearReply => ({
  channel_id: 'g1',
  channel_type: 2,
  up_to_message_seq: 50,
  cleared_count: 1,
  completed_ids: [1, 2],
  sync_pending: false,
  ...changes,
});
const post = vi.spyOn(ZRApp.apiClient, 'post');
const doneIDs = (reminders: Reminder[]) => reminders.filter(({ done }) => done).map((one) => one.reminderID);

beforeEach(() => {
  post.mockReset();
  ZRApp.loginInfo.uid = `user ${Math.random()}`;
  fake.conversation = new Conversation(group);
  fake.conversation.newestSeq = 50;
  fake.conversation.reminders = [
    reminder(1, 40),
    reminder(2, 51),
    reminder(3, 30),
    reminder(4, 30, ReminderType.joinGroupApply),
  ];
});

test('marks done what the service completed, up to the message; a sync from before cannot bring it back', async () => {
  expect(captureMentionClearBoundary(group)).toBe(50);
  const synced = handoffSyncedMentionReminders(ZRApp.loginInfo.uid, [reminder(1, 40), reminder(5, 45)]);
  post.mockResolvedValueOnce(reply());
  expect(await clearMentionReminders(group, 50)).toEqual(reply());

  expect(doneIDs(fake.conversation!.reminders)).toEqual([1]);
  expect(doneIDs(synced)).toEqual([1]);
  expect(doneIDs(handoffSyncedMentionReminders(ZRApp.loginInfo.uid, [reminder(1, 40)]))).toEqual([1]);
  expect(hasPendingMentionReminders(group)).toBe(true);
  expect(fake.notify).toHaveBeenCalled();
  expect(fake.sync).toHaveBeenCalled();

  // Another account's reminders of the same numbers are its own.
  expect(doneIDs(handoffSyncedMentionReminders('another', [reminder(1, 40)]))).toEqual([]);
});

test('a second clearing of the group shares the first request', async () => {
  post.mockResolvedValue(reply());
  const [first, second] = [clearMentionReminders(group, 50), clearMentionReminders(group, 60)];
  expect(await second).toEqual(await first);
  expect(post).toHaveBeenCalledTimes(1);
});

test.each([
  [new Channel('u1', 1), 50],
  [new Channel('', 2), 50],
  [group, 0],
  [group, 4294967296],
  [group, 1.5],
])('sends nothing for %o up to %s', async (channel, seq) => {
  await expect(clearMentionReminders(channel, seq)).rejects.toThrow('还未取得最新消息');
  expect(post).not.toHaveBeenCalled();
});

test.each<[string, unknown]>([
  ['no reply', undefined],
  ['another group', reply({ channel_id: 'g2' })],
  ['another boundary', reply({ up_to_message_seq: 49 })],
  ['an id twice', reply({ completed_ids: [5, 5] })],
  ['an id of 0', reply({ completed_ids: [0] })],
  ['more cleared than completed', reply({ cleared_count: 3 })],
  ['no word on the other devices', reply({ sync_pending: undefined })],
])('refuses a damaged reply: %s', async (_, damaged) => {
  post.mockResolvedValueOnce(damaged);
  await expect(clearMentionReminders(group, 50)).rejects.toThrow('清除提醒返回的数据不完整，请重试');
  expect(doneIDs(fake.conversation!.reminders)).toEqual([]);
});
