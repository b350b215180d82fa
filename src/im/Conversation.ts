import type { Channel } from './Channel';
import type { Message } from './Message';
import { ReminderType } from './wire';

/** What the service keeps of a conversation for this user: reading position and draft. */
export class ConversationExtra {
  channel!: Channel;
  browseTo = 0;
  keepMessageSeq = 0;
  keepOffsetY = 0;
  draft = '';
  version = 0;
}

export class Reminder {
  channel!: Channel;
  reminderID = 0;
  messageID = '';
  messageSeq = 0;
  reminderType: number = ReminderType.mentionMe;
  text = '';
  data: unknown;
  isLocate = false;
  version = 0;
  done = false;
}

export enum ConversationAction {
  add = 0,
  update = 1,
  remove = 2,
}

/** Views hold these records: syncs and reconnects change them in place and never replace them. */
export class Conversation {
  unread = 0;
  /** Seconds, of the newest report of how much is unread, from whichever page. */
  reportedAt = 0;
  /** Seconds, of the last activity. */
  timestamp = 0;
  lastMessage?: Message;
  /**
   * The highest sequence that the service is known to have given in this channel. It stays when the last
   * message is cleared, deleted, or one that isn't acknowledged yet.
   */
  newestSeq = 0;
  /** The `clientSeq` from which on own messages are newer than the user's last wish to clear the chat. */
  clearedBefore?: number;
  /** Of the open chat: what a list said when it knew of messages that have never come, or are still on their way. */
  listed?: { seq: number; unread: number };
  remoteExtra?: ConversationExtra;
  reminders: Reminder[] = [];
  private flags?: Record<string, unknown>;

  constructor(readonly channel: Channel) {}

  /** Free local flags, such as `top`. */
  get extra(): Record<string, unknown> {
    this.flags ??= {};
    return this.flags;
  }
  set extra(flags: Record<string, unknown>) {
    this.flags = flags;
  }

  /** One open reminder for each text, since a list shows every kind only once. */
  get simpleReminders(): Reminder[] {
    const texts = new Set<string>();
    return this.reminders.filter((reminder) => {
      if (reminder.done || texts.has(reminder.text)) return false;
      texts.add(reminder.text);
      return true;
    });
  }

  isEqual(other: Conversation | null | undefined): boolean {
    return !!other && this.channel.isEqual(other.channel);
  }
}
