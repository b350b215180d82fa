import { im } from '../../im';
import { Channel, type ChannelInfo } from '../../im/Channel';
import type { Conversation, ConversationExtra, Reminder } from '../../im/Conversation';
import type { MessageText } from '../../im/contents/MessageText';
import {
  type Message,
  type MessageExtra,
  type MessageHeader,
  MessageStatus,
  type Setting,
} from '../../im/Message';
import type { MessageContent } from '../../im/MessageContent';
import { ChannelTypePerson, ContentType } from '../../im/wire';
import { MessageContentTypeConst, MessageReasonCode, OrderFactor } from './Const';
import { type Part, splitText } from './MessageParts';
import { ZRApp } from './ZRApp';

/** A conversation as the list shows it. The record belongs to the connection client. */
export class ConversationWrap {
  constructor(readonly conversation: Conversation) {}

  get channel(): Channel {
    return this.conversation.channel;
  }
  /** The cached info; never asks for it. */
  get channelInfo(): ChannelInfo | undefined {
    return im.channelManager.getChannelInfo(this.channel);
  }
  get unread(): number {
    return this.conversation.unread;
  }
  get timestamp(): number {
    return this.conversation.timestamp;
  }
  set timestamp(timestamp: number) {
    this.conversation.timestamp = timestamp;
  }
  get lastMessage(): Message | undefined {
    return this.conversation.lastMessage;
  }
  set lastMessage(message: Message | undefined) {
    this.conversation.lastMessage = message;
  }
  get remoteExtra(): ConversationExtra | undefined {
    return this.conversation.remoteExtra;
  }
  get reminders(): Reminder[] {
    return this.conversation.reminders;
  }
  get simpleReminders(): Reminder[] {
    return this.conversation.simpleReminders;
  }
  get extra(): Record<string, unknown> {
    return this.conversation.extra;
  }

  isEqual(other: ConversationWrap | null | undefined): boolean {
    return this.conversation.isEqual(other?.conversation);
  }
}

/** A message's place in a run of messages of one sender. */
export enum BubblePosition {
  unknown = 0,
  first = 1,
  middle = 2,
  last = 3,
  single = 4,
}

/** A message as the message list shows it: the record with what only the view needs. */
export class MessageWrap {
  /** Chosen while messages are being selected. */
  checked = false;
  /** The row flashes once, after a jump to it. */
  locateRemind = false;
  /** The neighbours in the displayed list. */
  preMessage?: MessageWrap;
  nextMessage?: MessageWrap;
  voiceBuff?: Uint8Array;
  /** Sort key; the view model gives messages without a sequence one of their own. */
  order: number;
  private failureReason?: number;
  private cachedParts?: Part[];

  constructor(readonly message: Message) {
    this.order = message.messageSeq * OrderFactor;
  }

  get header(): MessageHeader {
    return this.message.header;
  }
  get setting(): Setting {
    return this.message.setting;
  }
  get clientSeq(): number {
    return this.message.clientSeq;
  }
  get messageID(): string {
    return this.message.messageID;
  }
  get messageSeq(): number {
    return this.message.messageSeq;
  }
  get clientMsgNo(): string {
    return this.message.clientMsgNo;
  }
  get fromUID(): string {
    return this.message.fromUID;
  }
  get channel(): Channel {
    return this.message.channel;
  }
  get timestamp(): number {
    return this.message.timestamp;
  }
  get content(): MessageContent {
    return this.message.content;
  }
  get contentType(): number {
    return this.message.contentType;
  }
  get status(): MessageStatus {
    return this.message.status;
  }
  set status(status: MessageStatus) {
    this.message.status = status;
  }
  get voicePlaying(): boolean {
    return this.message.voicePlaying;
  }
  get voiceReaded(): boolean {
    return this.message.voiceReaded;
  }
  get reactions(): unknown[] {
    return this.message.reactions;
  }
  get isDeleted(): boolean {
    return this.message.isDeleted;
  }
  set isDeleted(isDeleted: boolean) {
    this.message.isDeleted = isDeleted;
  }
  get remoteExtra(): MessageExtra {
    return this.message.remoteExtra;
  }
  get unreadCount(): number {
    return this.remoteExtra.unreadCount;
  }
  get readedCount(): number {
    return this.remoteExtra.readedCount;
  }
  set readedCount(count: number) {
    this.remoteExtra.readedCount = count;
  }
  get revoke(): boolean {
    return this.remoteExtra.revoke;
  }
  set revoke(revoke: boolean) {
    this.remoteExtra.revoke = revoke;
  }
  get revoker(): string {
    return this.remoteExtra.revoker;
  }
  set revoker(uid: string) {
    this.remoteExtra.revoker = uid;
  }

  /** The sender's cached info; never asks for it. */
  get from(): ChannelInfo | undefined {
    return im.channelManager.getChannelInfo(new Channel(this.fromUID, ChannelTypePerson));
  }

  /** The user's own message. */
  get send(): boolean {
    return this.fromUID === ZRApp.loginInfo.uid;
  }

  /** Why the last send was refused; 1 for a message that has arrived. */
  get reasonCode(): number {
    if (this.status === MessageStatus.Normal) return MessageReasonCode.reasonSuccess;
    return this.failureReason || MessageReasonCode.reasonUnknown;
  }
  set reasonCode(reasonCode: number) {
    this.failureReason = reasonCode;
  }

  /** The message burns after reading. */
  get flame(): boolean {
    return this.content.flame;
  }

  /** The text, cut into what is drawn differently; empty for all other contents. */
  get parts(): Part[] {
    this.cachedParts ??= this.split();
    return this.cachedParts;
  }

  /** Call after the text has changed. */
  resetParts(): void {
    this.cachedParts = this.split();
  }

  get bubblePosition(): BubblePosition {
    const previous = this.continuesWith(this.preMessage);
    const next = this.continuesWith(this.nextMessage);
    if (previous) return next ? BubblePosition.middle : BubblePosition.last;
    return next ? BubblePosition.first : BubblePosition.single;
  }

  private continuesWith(neighbour: MessageWrap | undefined): boolean {
    return (
      !!neighbour &&
      neighbour.contentType !== MessageContentTypeConst.time &&
      !neighbour.revoke &&
      neighbour.fromUID === this.fromUID
    );
  }

  private split(): Part[] {
    if (this.contentType !== ContentType.text) return [];
    const { text = '', mention } = this.message.shownContent as Partial<MessageText>;
    return splitText(text, mention?.uids);
  }
}
