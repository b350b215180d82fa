import type { Channel } from '../../im/Channel';
import type { Reminder } from '../../im/Conversation';
import { ReminderType } from '../../im/wire';

/** A mention reminder that the user has cleared, up to that message. */
interface Completed {
  channelKey: string;
  upToMessageSeq: number;
}

let account = '';
const completed = new Map<number, Completed>();
/** Lists that a sync has just produced and that the client may not have taken over yet. */
const handoffs = new Set<Reminder[]>();

/** Forgets what belongs to another account. */
export function prepareMentionReminderAccount(uid: string): void {
  if (uid === account) return;
  account = uid;
  completed.clear();
  handoffs.clear();
}

/** Keeps these reminders done, whatever an older sync still brings. */
export function rememberCompletedMentionReminders(
  uid: string,
  channel: Channel,
  reminderIDs: number[],
  upToMessageSeq: number,
): void {
  prepareMentionReminderAccount(uid);
  for (const id of reminderIDs) {
    completed.set(id, { channelKey: channel.getChannelKey(), upToMessageSeq });
  }
  for (const reminders of handoffs) markCompleted(reminders);
}

/** For the sync, with its whole list: marks what the user has cleared meanwhile, and gives the list back. */
export function handoffSyncedMentionReminders(uid: string, reminders: Reminder[]): Reminder[] {
  prepareMentionReminderAccount(uid);
  markCompleted(reminders);
  handoffs.add(reminders);
  setTimeout(() => handoffs.delete(reminders), 0);
  return reminders;
}

export function isMentionReminderUpTo(reminder: Reminder, channelKey: string, messageSeq: number): boolean {
  return (
    reminder.reminderType === ReminderType.mentionMe &&
    reminder.channel.getChannelKey() === channelKey &&
    reminder.messageSeq > 0 &&
    reminder.messageSeq <= messageSeq
  );
}

function markCompleted(reminders: Reminder[]): void {
  for (const reminder of reminders) {
    const record = completed.get(reminder.reminderID);
    if (record && isMentionReminderUpTo(reminder, record.channelKey, record.upToMessageSeq)) {
      reminder.done = true;
    }
  }
}
