import { im } from '../../../im';
import type { Channel } from '../../../im/Channel';
import { Conversation, ConversationAction, type Reminder } from '../../../im/Conversation';
import type { MessageWrap } from '../../Service/Model';
import { ZRApp } from '../../Service/ZRApp';
import { countNewMessages } from './newMessages';

const REPORT_AFTER_MS = 2000;
/** Reports wait for a pause, and in a busy group there is none. */
const LONGEST_WAIT_MS = 10_000;
/** Times of commands are whole seconds. */
const SECOND_MS = 1000;
/** Reminders that the service is being told of: that goes on until it has heard, also when their chat is opened anew. */
const toldReminders = new Set<number>();

/** What the user has seen of the open conversation. While it is open nobody else counts its new messages. */
export class ReadState {
  /** New messages below what the user has seen. */
  unreadCount = 0;
  /** The same when the conversation was opened. */
  orgUnreadCount = 0;
  /** Highest sequence that the user has seen; absent while nothing is known of the chat. */
  browseToMessageSeq?: number;
  /** Something that counts as unread has come since the last report. */
  needSetUnread = false;
  /** Sequences of what never counts as unread: own messages and notices. */
  private leftOut: number[] = [];
  /** What the service was told last. */
  private reported?: number;
  private listed?: Conversation['listed'];
  /** Own reports come back as commands, maybe late. Times are the service's. */
  private echoes: { count: number; from: number; until: number }[] = [];
  private reportTimer?: ReturnType<typeof setTimeout>;
  private reportBy?: number;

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
    this.listed = conversation?.listed;
    this.orgUnreadCount = conversation?.unread ?? 0;
    this.unreadCount = this.orgUnreadCount;
    if (newestSeq > 0) this.seen(newestSeq - this.unreadCount);
    im.conversationManager.openConversation = conversation ?? new Conversation(this.channel);
  }

  /** Reports what was seen. The requests survive the page. */
  leave(isPageGoing = false): void {
    const { openConversation } = im.conversationManager;
    if (openConversation?.channel.isEqual(this.channel)) im.conversationManager.openConversation = undefined;
    clearTimeout(this.reportTimer);
    if (this.needSetUnread || this.orgUnreadCount > 0 || this.orgUnreadCount !== this.unreadCount)
      this.reportUnread();
    // What is being told may end with the page.
    if (isPageGoing) toldReminders.clear();
    this.reportReminders();
  }

  /** Also while the chat is open: a page may go without a word, and other devices show what is unread, too. */
  private reportSoon(): void {
    const now = performance.now();
    this.reportBy ??= now + LONGEST_WAIT_MS;
    clearTimeout(this.reportTimer);
    this.reportTimer = setTimeout(
      () => {
        this.reportBy = undefined;
        this.reportUnread();
        this.reportReminders();
      },
      Math.min(REPORT_AFTER_MS, this.reportBy - now),
    );
  }

  private reportReminders(): void {
    // Not those of the conversation: it is gone when the user has just left the group, and may come back.
    const done = im.reminderManager.reminders
      .filter((reminder) => reminder.done && reminder.channel.isEqual(this.channel))
      .map(({ reminderID }) => reminderID)
      .filter((id) => !toldReminders.has(id));
    if (done.length === 0) return;
    for (const id of done) toldReminders.add(id);
    const end = () => {
      for (const id of done) toldReminders.delete(id);
    };
    im.reminderManager.done(done).then(end, end);
  }

  private reportUnread(): void {
    if (!this.needSetUnread && this.reported === this.unreadCount) return;
    this.needSetUnread = false;
    this.reported = this.unreadCount;
    const echo = {
      count: this.unreadCount,
      from: im.connectManager.now(),
      until: Number.POSITIVE_INFINITY,
    };
    this.echoes = [...this.echoes.slice(-9), echo];
    const answered = () => {
      echo.until = im.connectManager.now();
    };
    ZRApp.conversationProvider.markConversationUnread(this.channel, echo.count).then(answered, answered);
  }

  /** This message doesn't count, wherever it stands. */
  leaveOut(seq: number): void {
    if (seq > 0) this.leftOut.push(seq);
  }

  seen(seq: number): void {
    if (seq <= 0) return;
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
    const browseTo = this.browseToMessageSeq ?? 0;
    this.leftOut = this.leftOut.filter((seq) => seq > browseTo);
    const count = countNewMessages(this.newestSeq - this.leftOut.length, this.browseToMessageSeq);
    if (count !== this.unreadCount) this.setUnreadCount(count);
    else if (this.needSetUnread) this.reportSoon();
  }

  /** The record's count was changed by a command, or a list has told of messages that were lost. */
  followUnread(unread: number): void {
    const listed = this.conversation?.listed;
    if (listed && listed !== this.listed) {
      this.listed = listed;
      // They may have been read on another device: reported as unread, they would be so on all.
      this.seen(listed.seq - listed.unread);
      this.refreshNewMsgCount();
      return;
    }
    if (unread === this.unreadCount) return;
    const at = (this.conversation?.reportedAt ?? 0) * SECOND_MS;
    const isEcho = this.echoes.some(
      ({ count, from, until }) => count === unread && at > from - SECOND_MS && at <= until,
    );
    if (!isEcho && unread < this.unreadCount) {
      // Read on another device.
      this.unreadCount = unread;
      this.seen(this.newestSeq - unread);
    } else {
      // Whoever has the chat open in another window, too, counts there what was read here. An own report may have come
      // after what that window has read.
      if (!isEcho) this.needSetUnread = true;
      this.reportSoon();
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
    this.reportSoon();
  }

  private setUnreadCount(count: number): void {
    if (count !== this.unreadCount) this.reportSoon();
    this.unreadCount = count;
    const { conversation } = this;
    if (!conversation) return;
    conversation.unread = count;
    im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  }
}
