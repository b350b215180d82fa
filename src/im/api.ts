import type { Channel, ChannelInfo, Subscriber } from './Channel';
import type { Conversation, ConversationAction, ConversationExtra, Reminder } from './Conversation';
import type { Message, MessageExtra, SendAck, Setting } from './Message';
import type { ContentMaker, MessageContent } from './MessageContent';
import type { Payload } from './wire';

/** What the application sees of the connection client: `im` in `index.ts` is the one instance. */
export interface IMClientAPI {
  config: IMConfig;
  /** Filled by the application; each hook is read anew at every call, since one is wrapped later. */
  provider: IMProvider;
  connectManager: ConnectManager;
  chatManager: ChatManager;
  channelManager: ChannelManager;
  conversationManager: ConversationManager;
  reminderManager: ReminderManager;
  receiptManager: ReceiptManager;
  /** Makes contents of that type decode into what the maker gives. */
  registerMessageContent(contentType: number, maker: ContentMaker): void;
  /** A new content for that type; an `UnknownContent` when none is registered. */
  getMessageContent(contentType: number): MessageContent;
  /** The content of a received payload with its mention and quote. Never fails. */
  decodeContent(payload: unknown): MessageContent;
  /** The payload that this content travels as, with its "type", mention and quote. */
  encodeContent(content: MessageContent): Payload;
  /** Messages of these types change no conversation: no last message, no unread count. */
  registerSilentContentTypes(contentTypes: number[]): void;
}

export interface IMConfig {
  uid: string;
  token: string;
  /** The service's id of this device; messages name it. */
  clientMsgDeviceId: string;
}

export interface IMProvider {
  /**
   * Asked before every connection. The callback may never be called: the client then asks again later, and
   * sooner when the hook gives a promise that has ended.
   */
  connectAddrCallback?: (callback: (address: string) => void) => void;
  channelInfoCallback?: (channel: Channel) => Promise<ChannelInfo>;
  syncSubscribersCallback?: (channel: Channel, version: number) => Promise<Subscriber[]>;
  messageUploadTaskCallback?: (message: Message) => MessageTask;
  syncConversationsCallback?: () => Promise<Conversation[]>;
  syncConversationExtrasCallback?: (version: number) => Promise<ConversationExtra[]>;
  syncMessageExtraCallback?: (
    channel: Channel,
    extraVersion: number,
    limit: number,
  ) => Promise<MessageExtra[]>;
  syncRemindersCallback?: (version: number) => Promise<Reminder[]>;
  reminderDoneCallback?: (ids: number[]) => Promise<unknown>;
  messageReadedCallback?: (channel: Channel, messages: Message[]) => Promise<void>;
}

export enum ConnectStatus {
  Disconnect = 0,
  Connected = 1,
  Connecting = 2,
  ConnectKick = 3,
}
export type ConnectStatusListener = (status: ConnectStatus, reasonCode?: number) => void;

export interface ConnectManager {
  readonly status: ConnectStatus;
  /** Milliseconds by the service's clock, which the times of messages go by: the computer's may be wrong. */
  now(): number;
  connect(): void;
  disconnect(): void;
  /** Told of each real change once, and again at every reopening; never on adding. */
  addConnectStatusListener(listener: ConnectStatusListener): void;
  removeConnectStatusListener(listener: ConnectStatusListener): void;
}

export type MessageListener = (message: Message) => void;
export type SendAckListener = (ack: SendAck) => void;

export interface ChatManager {
  /**
   * Queues a message and gives its record back at once. The content is encoded before any listener runs;
   * the message listeners get the record, still waiting, before this returns.
   */
  send(content: MessageContent, channel: Channel, setting?: Setting): Message;
  /**
   * Sends a refused message again, as it was written. It keeps its number: should the service have it after
   * all, it isn't stored twice. The message listeners get the record once more.
   */
  resend(message: Message): void;
  /** The same for one that an earlier page left behind: it stays as old as it is. */
  goOn(message: Message): void;
  /** Ends a message that is still on its way, with its upload. One that the service has by now stays sent. */
  cancel(message: Message): void;
  addMessageListener(listener: MessageListener): void;
  removeMessageListener(listener: MessageListener): void;
  /** Commands: `content` is a `CMDContent`. */
  addCMDListener(listener: MessageListener): void;
  removeCMDListener(listener: MessageListener): void;
  /** Outcomes of sends of all chats, written into the record before this is called. */
  addMessageStatusListener(listener: SendAckListener): void;
  removeMessageStatusListener(listener: SendAckListener): void;
  syncMessageExtras(channel: Channel, extraVersion: number, limit?: number): Promise<MessageExtra[]>;
}

export type ChannelInfoListener = (info: ChannelInfo) => void;
export type SubscriberChangeListener = (channel: Channel) => void;

export interface ChannelManager {
  /** The cached object itself, or nothing. Never asks the service. */
  getChannelInfo(channel: Channel): ChannelInfo | undefined;
  /** Always a new request; caches the answer, tells the listeners, rejects on failure. */
  fetchChannelInfo(channel: Channel): Promise<ChannelInfo>;
  /** For views that lack an info and ask on every drawing: one request at a time, a pause after a failure. */
  needChannelInfo(channel: Channel): void;
  /** Puts only; telling the listeners is a step of its own. */
  setChannleInfoForCache(info: ChannelInfo): void;
  notifyListeners(info: ChannelInfo): void;
  addListener(listener: ChannelInfoListener): void;
  removeListener(listener: ChannelInfoListener): void;

  /** The cached members without those who left: owner, managers, others. The same array until it changes. */
  getSubscribes(channel: Channel): Subscriber[];
  getSubscribe(channel: Channel, uid: string): Subscriber | undefined;
  setSubscribesForCache(channel: Channel, members: Subscriber[]): void;
  syncSubscribes(channel: Channel): Promise<void>;
  notifySubscriberChangeListeners(channel: Channel): void;
  addSubscriberChangeListener(listener: SubscriberChangeListener): void;
  removeSubscriberChangeListener(listener: SubscriberChangeListener): void;
}

export type ConversationListener = (conversation: Conversation, action: ConversationAction) => void;

export interface ConversationManager {
  readonly conversations: Conversation[];
  /** The channel whose view is open: its unread count is left to that view. */
  openConversation?: Conversation;
  findConversation(channel: Channel): Conversation | undefined;
  getAllUnreadCount(): number;
  /** Asks the service for the whole list; known records are kept and changed in place. */
  sync(): Promise<Conversation[]>;
  removeConversation(channel: Channel): void;
  /** Enters a message into its conversation, which it lists if need be. Gives the record to go on with. */
  take(message: Message): Message;
  notifyConversationListeners(conversation: Conversation, action: ConversationAction): void;
  addConversationListener(listener: ConversationListener): void;
  removeConversationListener(listener: ConversationListener): void;

  /** Kept by channel, also before a conversation exists. */
  getExtra(channel: Channel): ConversationExtra | undefined;
  /**
   * Takes this extra as the newest and tells the listeners. While `saving` runs no sync replaces it, and later only a
   * newer version than that of the extra or of the saving's reply.
   */
  setExtra(extra: ConversationExtra, saving?: Promise<unknown>): void;
  syncExtra(): Promise<void>;
}

export interface ReminderManager {
  readonly reminders: Reminder[];
  sync(): Promise<void>;
  /** Reports these reminders as done. */
  done(ids: number[]): Promise<void>;
}

export interface ReceiptManager {
  /** Collects messages that were seen and reports them together. */
  addReceiptMessages(channel: Channel, messages: Message[]): void;
}

export enum TaskStatus {
  wait = 0,
  progress = 1,
  success = 2,
  fail = 3,
  cancel = 4,
}

/** Base of the step that uploads a media message's file before the message leaves. */
export abstract class MessageTask {
  status = TaskStatus.wait;
  /** Set by the client; `update` calls it. */
  onUpdate?: () => void;

  constructor(readonly message: Message) {}

  abstract start(): void;
  abstract suspend(): void;
  abstract resume(): void;
  abstract cancel(): void;
  abstract progress(): number;

  /** Tells the client that status or progress changed. */
  update(): void {
    this.onUpdate?.();
  }
}
