/*
 * Clears a group's mention reminders on the service and then mirrors the result in the local
 * lists. The caller first captures a boundary, the newest known message, and passes it to the
 * clearing, which sends one request per account and group at a time. A reply changes local state
 * only if the same account is still signed in and every field checks out. The completed ids then
 * go to the shared reminder state, so that a late sync can't reopen them, and afterwards to the
 * lists on display. A sync in the background follows.
 */
import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import { ConversationAction, type Reminder } from '../../im/Conversation';
import type { Requests } from '../../im/requests';
import { ChannelTypeGroup, ReminderType } from '../../im/wire';
import { logFailure } from '../Utils/Failure';
import {
  isMentionReminderUpTo,
  prepareMentionReminderAccount,
  rememberCompletedMentionReminders,
} from './MentionReminderState';
import { ZRApp } from './ZRApp';

export interface MentionClearReply {
  channel_id: string;
  channel_type: number;
  up_to_message_seq: number;
  /**
   * May be below the number of completed ids but not above it: 1 with the ids [1, 2] passes, 3 is
   * refused.
   */
  cleared_count: number;
  completed_ids: number[];
  /** Other devices of the user hear of it only when they reconnect. */
  sync_pending: boolean;
}

const maxMessageSeq = 4294967295;
/**
 * Requests under way, by account and channel key. An entry goes when its request settles, also on
 * failure, so that a retry sends anew.
 */
const clearing = new Map<string, Promise<MentionClearReply>>();

/** Up to which message a clearing that starts now reaches; 0 while none is known. */
export function captureMentionClearBoundary(channel: Channel): number {
  const seq = im.conversationManager.findConversation(channel)?.newestSeq;
  return isMessageSeq(seq) ? seq : 0;
}

/**
 * Looks only at the conversation's own list; without a conversation the answer is false.
 */
export function hasPendingMentionReminders(channel: Channel): boolean {
  const reminders = im.conversationManager.findConversation(channel)?.reminders ?? [];
  return reminders.some((reminder) => !reminder.done && reminder.reminderType === ReminderType.mentionMe);
}

/** Clears a group's mention reminders up to that message, on the service and here. */
export async function clearMentionReminders(
  channel: Channel,
  upToMessageSeq: number,
): Promise<MentionClearReply> {
  // Taken before the request, so that the reply can be matched to the account that asked.
  const uid = ZRApp.loginInfo.uid;
  if (
    !uid ||
    channel.channelType !== ChannelTypeGroup ||
    !channel.channelID ||
    !isMessageSeq(upToMessageSeq)
  ) {
    throw new Error('还未取得最新消息，请稍后再清除 @ 提醒');
  }
  prepareMentionReminderAccount(uid);
  const key = `${uid}:${channel.getChannelKey()}`;
  const running = clearing.get(key);
  // The running request keeps its own boundary: a call up to 60 during one up to 50 gets the reply
  // for 50.
  if (running) return running;
  const request = clear(uid, channel, upToMessageSeq).finally(() => clearing.delete(key));
  clearing.set(key, request);
  return request;
}

async function clear(uid: string, channel: Channel, upToMessageSeq: number): Promise<MentionClearReply> {
  const reply = await ZRApp.apiClient.post<MentionClearReply>('message/reminder/mentions/clear', {
    channel_id: channel.channelID,
    channel_type: channel.channelType,
    up_to_message_seq: upToMessageSeq,
  } satisfies Requests['message/reminder/mentions/clear']);
  // After a change of account nothing may be recorded: remembering under the old uid would wipe
  // what the new account has stored.
  if (ZRApp.loginInfo.uid !== uid) return reply;
  if (!isWhole(reply, channel, upToMessageSeq)) throw new Error('清除提醒返回的数据不完整，请重试');
  rememberCompletedMentionReminders(uid, channel, reply.completed_ids, upToMessageSeq);
  markDone(channel, reply.completed_ids, upToMessageSeq);
  // Not awaited, so a failed sync doesn't fail the clearing. Called inside `then`, so that even a
  // synchronous throw ends in the log.
  Promise.resolve()
    .then(() => im.reminderManager.sync())
    .catch((failure) => logFailure('提醒同步失败', failure));
  return reply;
}

/**
 * A reminder needs both the id and the boundary: with ids [1, 2] up to 50, reminder 2 at message
 * 51 stays open.
 */
function markDone(channel: Channel, ids: number[], upToMessageSeq: number): void {
  const cleared = new Set(ids);
  const mark = (reminders: Reminder[]) => {
    for (const reminder of reminders) {
      const reached = isMentionReminderUpTo(reminder, channel.getChannelKey(), upToMessageSeq);
      if (reached && cleared.has(reminder.reminderID)) reminder.done = true;
    }
  };
  // Marked even when the conversation isn't known here.
  mark(im.reminderManager.reminders);
  const conversation = im.conversationManager.findConversation(channel);
  if (!conversation) return;
  mark(conversation.reminders);
  // A new list, so that views which compare lists see the change.
  conversation.reminders = [...conversation.reminders];
  im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
}

function isWhole(reply: MentionClearReply | undefined, channel: Channel, upToMessageSeq: number): boolean {
  if (!reply) return false;
  const { cleared_count: count, completed_ids: ids } = reply;
  return (
    reply.channel_id === channel.channelID &&
    reply.channel_type === channel.channelType &&
    reply.up_to_message_seq === upToMessageSeq &&
    Number.isInteger(count) &&
    count >= 0 &&
    Array.isArray(ids) &&
    ids.every((id) => Number.isSafeInteger(id) && id > 0) &&
    new Set(ids).size === ids.length &&
    count <= ids.length &&
    typeof reply.sync_pending === 'boolean'
  );
}

function isMessageSeq(seq: unknown): seq is number {
  return Number.isInteger(seq) && (seq as number) >= 1 && (seq as number) <= maxMessageSeq;
}
