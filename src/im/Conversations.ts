import type { ConversationListener, ConversationManager, IMConfig, IMProvider } from './api';
import type { Channel } from './Channel';
import { Conversation, ConversationAction, type ConversationExtra, type Reminder } from './Conversation';
import { ConversationExtras } from './ConversationExtras';
import { Listeners } from './Listeners';
import { type Message, MessageStatus } from './Message';
import { type Before, failedAfter, isUnsent, mergeConversation } from './mergeConversation';
import { looseEnd } from './warn';

/** Around a sync of the list: what must have happened before it, and what follows from it. */
interface SyncSteps {
  before(): Promise<void>;
  after(): void;
}

export class Conversations implements ConversationManager {
  readonly conversations: Conversation[] = [];
  openConversation?: Conversation;
  private readonly listed = new Map<string, Conversation>();
  /** Records of removed conversations: a view may still hold one when its chat comes back to life. */
  private readonly removed = new Map<string, Conversation>();
  private readonly listeners = new Listeners<Parameters<ConversationListener>>();
  private readonly extras: ConversationExtras;
  private readonly silentTypes = new Set<number>();
  /** One for each request for the list that is under way. */
  private readonly watches = new Set<Map<Conversation, Before>>();
  private next?: Promise<Conversation[]>;

  constructor(
    private readonly config: IMConfig,
    private readonly provider: IMProvider,
    private readonly remindersOf: (channel: Channel) => Reminder[],
    private readonly steps: SyncSteps,
  ) {
    this.extras = new ConversationExtras(provider, (extra) => this.attachExtra(extra));
  }

  findConversation(channel: Channel): Conversation | undefined {
    return this.listed.get(channel.getChannelKey());
  }

  getAllUnreadCount(): number {
    return this.conversations.reduce((sum, { unread }) => sum + unread, 0);
  }

  addConversationListener(listener: ConversationListener): void {
    this.listeners.add(listener);
  }

  removeConversationListener(listener: ConversationListener): void {
    this.listeners.remove(listener);
  }

  notifyConversationListeners(conversation: Conversation, action: ConversationAction): void {
    this.listeners.tell(conversation, action);
  }

  removeConversation(channel: Channel): void {
    const conversation = this.findConversation(channel);
    if (!conversation) return;
    const key = channel.getChannelKey();
    this.listed.delete(key);
    this.removed.set(key, conversation);
    this.conversations.splice(this.conversations.indexOf(conversation), 1);
    conversation.unread = 0;
    this.listeners.tell(conversation, ConversationAction.remove);
  }

  getExtra(channel: Channel): ConversationExtra | undefined {
    return this.extras.get(channel);
  }

  setExtra(extra: ConversationExtra, saving?: Promise<unknown>): void {
    this.extras.set(extra, saving);
  }

  syncExtra(): Promise<void> {
    return this.extras.sync();
  }

  addSilentTypes(contentTypes: number[]): void {
    for (const type of contentTypes) this.silentTypes.add(type);
  }

  /**
   * Enters a new message, own or received, into its conversation. Gives the record to go on with: the list
   * may already hold this message, and views must all see the same one.
   */
  take(message: Message): Message {
    if (message.header.noPersist || this.silentTypes.has(message.contentType)) return message;
    const { channel, messageSeq } = message;
    const known = this.findConversation(channel);
    const record = known ?? this.removed.get(channel.getChannelKey());
    if (record && messageSeq > 0 && messageSeq <= record.newestSeq) {
      // The list was asked for after this message was stored, so it has been counted.
      const { lastMessage } = record;
      return lastMessage?.clientMsgNo === message.clientMsgNo ? lastMessage : message;
    }
    const conversation = known ?? this.list(channel);
    const before = [...this.watches].map((watch) => this.before(watch, conversation));
    if (messageSeq === 0) message.writtenAfter = Math.max(message.writtenAfter, conversation.newestSeq);
    if (!failedAfter(conversation.lastMessage, message)) {
      conversation.lastMessage = message;
      conversation.timestamp = message.timestamp;
    }
    conversation.newestSeq = Math.max(conversation.newestSeq, messageSeq);
    if (this.countsAsUnread(message, conversation)) {
      conversation.unread += 1;
      for (const { arrived } of before) arrived.push(messageSeq);
    }
    this.listeners.tell(conversation, known ? ConversationAction.update : ConversationAction.add);
    return message;
  }

  /** An own message has been accepted or refused. */
  settled(message: Message): void {
    const conversation = this.findConversation(message.channel);
    if (!conversation || this.silentTypes.has(message.contentType)) return;
    const { lastMessage, newestSeq } = conversation;
    if (message.status === MessageStatus.Normal && message.messageSeq > newestSeq) {
      // Unless a later one is still on its way, or has failed.
      const isOver = lastMessage?.status !== MessageStatus.Wait && !failedAfter(lastMessage, message);
      if (isOver) conversation.lastMessage = message;
      conversation.newestSeq = message.messageSeq;
    }
    // What others had written before it may have come since.
    if (lastMessage && failedAfter(message, lastMessage)) conversation.lastMessage = message;
    if (conversation.lastMessage !== message) return;
    conversation.timestamp = message.timestamp;
    this.listeners.tell(conversation, ConversationAction.update);
  }

  /** Callers that wait for the same request share it; one that was already sent may be too old for them. */
  sync(): Promise<Conversation[]> {
    this.next ??= looseEnd(this.request());
    return this.next;
  }

  attachReminders(channel: Channel, reminders: Reminder[]): void {
    const conversation = this.findConversation(channel);
    if (!conversation) return;
    conversation.reminders = reminders;
    this.listeners.tell(conversation, ConversationAction.update);
  }

  private async request(): Promise<Conversation[]> {
    await this.steps.before();
    this.next = undefined;
    const watch = new Map<Conversation, Before>();
    for (const conversation of this.conversations) this.before(watch, conversation);
    this.watches.add(watch);
    const request = this.extras.startRequest();
    try {
      const answers = (await this.provider.syncConversationsCallback?.()) ?? [];
      this.merge(answers, watch, request);
    } finally {
      this.watches.delete(watch);
    }
    this.steps.after();
    return [...this.conversations];
  }

  private merge(answers: Conversation[], watch: Map<Conversation, Before>, request: number): void {
    const answered = new Set<Conversation>();
    for (const answer of answers) {
      const record = this.findConversation(answer.channel) ?? this.list(answer.channel, 'last');
      const { lastMessage, listed } = record;
      const isOpen = this.openConversation?.isEqual(record) ?? false;
      mergeConversation(record, answer, this.before(watch, record), isOpen);
      answered.add(record);
      const extra = answer.remoteExtra;
      if (extra && this.extras.take(extra, request)) record.remoteExtra = extra;
      // Whoever asked draws the list anew; only the view of the open chat has to hear of it.
      if (isOpen && (record.lastMessage !== lastMessage || record.listed !== listed))
        this.listeners.tell(record, ConversationAction.update);
    }
    for (const [conversation, before] of watch) {
      const { channel, lastMessage } = conversation;
      const isGone = lastMessage === before.lastMessage && !isUnsent(lastMessage);
      if (!answered.has(conversation) && isGone) this.removeConversation(channel);
    }
  }

  private before(watch: Map<Conversation, Before>, conversation: Conversation): Before {
    const { unread, lastMessage } = conversation;
    const known = watch.get(conversation) ?? { unread, lastMessage, arrived: [] };
    watch.set(conversation, known);
    return known;
  }

  private list(channel: Channel, place: 'first' | 'last' = 'first'): Conversation {
    const key = channel.getChannelKey();
    const conversation = this.removed.get(key) ?? new Conversation(channel);
    this.removed.delete(key);
    this.listed.set(key, conversation);
    if (place === 'first') this.conversations.unshift(conversation);
    else this.conversations.push(conversation);
    conversation.remoteExtra = this.extras.get(channel);
    conversation.reminders = this.remindersOf(channel);
    return conversation;
  }

  private countsAsUnread({ header, fromUID }: Message, conversation: Conversation): boolean {
    return header.reddot && fromUID !== this.config.uid && !this.openConversation?.isEqual(conversation);
  }

  private attachExtra(extra: ConversationExtra): void {
    const conversation = this.findConversation(extra.channel);
    if (!conversation) return;
    conversation.remoteExtra = extra;
    this.listeners.tell(conversation, ConversationAction.update);
  }
}
