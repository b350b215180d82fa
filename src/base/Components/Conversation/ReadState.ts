import { im } from '../../../im';
import type { Channel } from '../../../im/Channel';
import { Conversation, ConversationAction, type Reminder } from '../../../im/Conversation';
import type { MessageWrap } from '../../Service/Model';
import { ZRApp } from '../../Service/ZRApp';
import { countNewMessages } from './newMessages';

/** What the user has seen of the open conversation. While it is open nobody else counts its new messages. */
export class ReadState {
  /** New messages below what the user has seen. */
  unreadCount = 0;
  /** The same when the conversation was opened. */
  orgUnreadCount = 0;
  /** Highest sequence that the user has seen; absent while nothing is known of the chat. */
  browseToMessageSeq?: number;
  /** Something that counts as unread has come meanwhile. */
  needSetUnread = false;

  constructor(private readonly channel: Channel) {}

  get conversation(): Conversation | undefined {
    return im.conversationManager.findConversation(this.channel);
  }

  get newestSeq(): number {
    return this.conversation?.newestSeq ?? 0;
  }

  get openReminders(): Reminder[] {
    return this.conversation?.reminders.filter(({ done }) => !done) ?? [];
  }

  enter(): void {
    const { conversation, newestSeq } = this;
    this.orgUnreadCount = conversation?.unread ?? 0;
    this.unreadCount = this.orgUnreadCount;
    if (newestSeq > 0) this.seen(newestSeq - this.unreadCount);
    im.conversationManager.openConversation = conversation ?? new Conversation(this.channel);
  }

  /** Reports what was seen. The requests survive the page. */
  leave(): void {
    const { openConversation } = im.conversationManager;
    if (openConversation?.channel.isEqual(this.channel)) im.conversationManager.openConversation = undefined;
    if (this.needSetUnread || this.orgUnreadCount > 0 || this.orgUnreadCount !== this.unreadCount) {
      ZRApp.conversationProvider.markConversationUnread(this.channel, this.unreadCount);
    }
    // Not those of the conversation: it is gone when the user has just left the group, and may come back.
    const done = im.reminderManager.reminders.filter(
      (reminder) => reminder.done && reminder.channel.isEqual(this.channel),
    );
    if (done.length > 0) im.reminderManager.done(done.map(({ reminderID }) => reminderID));
  }

  seen(seq: number): void {
    this.browseToMessageSeq = Math.max(this.browseToMessageSeq ?? 0, seq);
  }

  /** These rows are in sight. */
  markSeen(rows: MessageWrap[]): void {
    const seqs = new Set(rows.map(({ messageSeq }) => messageSeq));
    this.seen(Math.max(0, ...seqs));
    this.refreshNewMsgCount();
    this.markRemindersDone(({ messageSeq }) => seqs.has(messageSeq));
  }

  refreshNewMsgCount(): void {
    const count = countNewMessages(this.newestSeq, this.browseToMessageSeq);
    if (count !== this.unreadCount) this.setUnreadCount(count);
  }

  /** The record's count was changed by a command. */
  followUnread(unread: number): void {
    if (unread < this.unreadCount) {
      // Read on another device.
      this.unreadCount = unread;
      this.seen(this.newestSeq - unread);
    } else if (unread > this.unreadCount) {
      // The echo of what an earlier visit reported.
      this.setUnreadCount(this.unreadCount);
    }
  }

  markRemindersDone(isSeen: (reminder: Reminder) => boolean): void {
    const done = this.openReminders.filter(isSeen);
    const { conversation } = this;
    if (!conversation || done.length === 0) return;
    for (const reminder of done) reminder.done = true;
    // A new list, so that views which compare lists see the change.
    conversation.reminders = [...conversation.reminders];
    im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  }

  private setUnreadCount(count: number): void {
    this.unreadCount = count;
    const { conversation } = this;
    if (!conversation) return;
    conversation.unread = count;
    im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  }
}
