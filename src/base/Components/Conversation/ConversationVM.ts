import { flushSync } from 'react-dom';
import { im } from '../../../im';
import { ConnectStatus } from '../../../im/api';
import type { Channel } from '../../../im/Channel';
import { type Conversation, ConversationAction, type Reminder } from '../../../im/Conversation';
import type { CMDContent } from '../../../im/contents/CMDContent';
import { MessageText } from '../../../im/contents/MessageText';
import { type Message, MessageStatus, type SendAck } from '../../../im/Message';
import type { MessageContent } from '../../../im/MessageContent';
import { MergeforwardContent } from '../../Messages/Contents/MergeforwardContent';
import { EndpointID, MessageContentTypeConst, MessageReasonCode } from '../../Service/Const';
import { isCleared } from '../../Service/commands';
import { MessageWrap } from '../../Service/Model';
import { ProhibitwordsService } from '../../Service/ProhibitwordsService';
import { ProviderListener } from '../../Service/Provider';
import { sendSetting } from '../../Service/sendSetting';
import { forwardToChats } from '../../Service/sendToChats';
import { TypingManager } from '../../Service/TypingManager';
import { ZRApp } from '../../Service/ZRApp';
import { afterPaint } from '../../Utils/afterPaint';
import { failureMessage, logFailure, wasUnheard } from '../../Utils/Failure';
import { toast } from '../Look/toast';
import { DisplayRows } from './DisplayRows';
import { ExtrasSync } from './ExtrasSync';
import { openingSeq } from './firstPage';
import { GroupMembers } from './GroupMembers';
import { MessagePages } from './MessagePages';
import { ReadState } from './ReadState';
import { SendQueue } from './SendQueue';

/** Before a page is asked for again that could not be had. */
const PAUSE_AFTER_FAILURE_MS = 2000;
/** The same after a refusal, which seldom changes. */
const PAUSE_AFTER_REFUSAL_MS = 60_000;
/** After so long people see what they have written, also without the page that it belongs to. */
const NEWEST_WITHIN_MS = 1000;
/** A message that the service has told of is here by then, if it comes at all. */
const ARRIVAL_MS = 2000;
/** Where a chat that stays open all day stops growing, and what it keeps then at its end. */
const MOST_ROWS = 1500;
const KEPT_ROWS = 500;
/** Rows out of sight that are drawn in one go, after those in sight. */
const MORE_ROWS = 100;

type ShownField = 'showScrollToBottomBtn' | 'isFileOver' | 'selectMessage' | 'currentReplyMessage';

/** What the view model needs of the view that shows its rows. */
export interface MessageListHandle {
  scrollToRow(row: MessageWrap): void;
  scrollToEnd(animated: boolean): void;
  /** Stays at the end, if it was there, when rows have come above. */
  keepEnd(): void;
  redraw(row: MessageWrap): void;
  /** The rows in sight, the topmost first. */
  inSight(): MessageWrap[];
  /** How many rows can be in sight. */
  capacity(): number;
}

/** The open conversation: its messages, what the user has seen of them, and what is chosen. */
export class ConversationVM extends ProviderListener {
  static readonly sendQueue = new SendQueue();

  /** As shown, with dates and the line above what is new. */
  messages: MessageWrap[] = [];
  /** Why the first page could not be had. */
  failure = '';
  /** The line above what is new follows this message. */
  initLocateMessageSeq = 0;
  showScrollToBottomBtn = false;
  /** The end of the list is in sight, or nearly: only then does it follow what comes. */
  isNearEnd = true;
  /** New messages are read out, pages that were asked for aren't. */
  announces = false;
  selectMessage?: Message;
  selectUID = '';
  currentReplyMessage?: Message;
  editOn = false;
  isFileOver = false;

  list?: MessageListHandle;
  /** Runs once, when the first page is in the document. */
  onFirstMessagesLoaded?: () => void;
  /** Runs whenever another page may be asked for. */
  onIdle?: () => void;
  /** Runs when the message of the message menu was taken back. */
  onSelectRevoked?: () => void;

  readonly read: ReadState;
  readonly members: GroupMembers;
  private readonly pages: MessagePages;
  private readonly display = new DisplayRows();
  private readonly revokers = new Map<string, string>();
  private typingRow?: MessageWrap;
  /** What came after this message came while nobody looked at the page; 0 for nothing. */
  private watchedUpTo = 0;
  private reminders?: Reminder[];
  /** Until it is known that the service doesn't have them. */
  private readonly deletedUnsent = new Set<Message>();
  /** Of the group, as far as its members are known: of a very large one only some are. */
  private membership: 'unknown' | 'in' | 'out' = 'unknown';
  private readonly extras: ExtrasSync;
  /** From the arrival of a page until its rows are in the document. */
  private isDrawing = false;
  private retry?: ReturnType<typeof setTimeout>;
  private missing?: ReturnType<typeof setTimeout>;
  /** Asks again for the page of what the user has just written. */
  private toNewest?: ReturnType<typeof setTimeout>;
  /** Shows it below the loaded rows if its page doesn't come. */
  private withoutNewest?: ReturnType<typeof setTimeout>;
  /** The rows before this one are above the list's edge. They are drawn once the others have been painted. */
  private drawnFrom = 0;
  private cancelMore = () => {};

  constructor(
    readonly channel: Channel,
    /** The message to open the conversation at; 0 for the usual place. */
    private readonly startSeq: number,
  ) {
    super();
    this.read = new ReadState(channel);
    this.members = new GroupMembers(channel, (renamed) => this.onRenamed(renamed));
    this.pages = new MessagePages(channel, {
      sendQueue: ConversationVM.sendQueue,
      newestSeq: () => this.read.newestSeq,
      prepare: (row) => this.prepare(row),
    });
    this.extras = new ExtrasSync(
      channel,
      () => this.pages.rows,
      (row) => this.redrawAround(row),
    );
  }

  get loading(): boolean {
    return this.pages.isLoading || this.isDrawing;
  }

  /** Newer messages exist than those that are loaded. */
  get pullupHasMore(): boolean {
    return this.pages.hasNewer;
  }

  /** Its first page is there. */
  get isOpen(): boolean {
    return this.pages.isOpen;
  }

  get pulldownFinished(): boolean {
    return !this.pages.hasOlder;
  }

  // Coming and going

  override didMount(): void {
    im.connectManager.addConnectStatusListener(this.onConnectStatus);
    im.conversationManager.addConversationListener(this.onConversation);
    im.chatManager.addMessageListener(this.onMessage);
    im.chatManager.addCMDListener(this.onCommand);
    im.chatManager.addMessageStatusListener(this.onAck);
    ConversationVM.sendQueue.deletions.add(this.onDeletion);
    ZRApp.endpointManager.setMethod(EndpointID.clearChannelMessages, this.clear);
    TypingManager.shared.addTypingListener(this.onTyping);
    this.members.start();
    this.read.enter();
    this.typingRow = this.newTypingRow();
    this.openFirstPage();
  }

  override didUnMount(): void {
    im.connectManager.removeConnectStatusListener(this.onConnectStatus);
    im.conversationManager.removeConversationListener(this.onConversation);
    im.chatManager.removeMessageListener(this.onMessage);
    im.chatManager.removeCMDListener(this.onCommand);
    im.chatManager.removeMessageStatusListener(this.onAck);
    ConversationVM.sendQueue.deletions.remove(this.onDeletion);
    // Nobody shows the messages now, but failed ones must not come back when the chat is opened again.
    ZRApp.endpointManager.setMethod(EndpointID.clearChannelMessages, ConversationVM.sendQueue.clear);
    TypingManager.shared.removeTypingListener(this.onTyping);
    this.members.stop();
    clearTimeout(this.retry);
    clearTimeout(this.missing);
    clearTimeout(this.toNewest);
    clearTimeout(this.withoutNewest);
    this.cancelMore();
  }

  // Pages

  async openFirstPage(): Promise<void> {
    this.failure = '';
    // Whoever has written before there was a page wants to see it.
    const seq = this.pages.rows.length > 0 ? 0 : this.startSeq || undefined;
    this.showWrittenSoon();
    try {
      await this.requestMessagesOfFirstPage(seq, () => this.onFirstMessagesLoaded?.());
    } catch (failure) {
      this.failure = failureMessage(failure);
      this.notifyListener();
    }
  }

  /** Loads and shows the page of a message, the newest page for 0, or where the user left off. */
  requestMessagesOfFirstPage(seq?: number, done?: () => void): Promise<void> {
    this.initLocateMessageSeq = seq ?? this.read.browseToMessageSeq ?? 0;
    return this.syncMessages(seq ?? this.openingSeq(), done);
  }

  async syncMessages(seq: number, done?: () => void): Promise<void> {
    clearTimeout(this.toNewest);
    const request = this.pages.open(seq);
    this.notifyListener();
    if (!(await request)) return;
    this.extras.startFrom(this.pages.rows);
    const { rows } = this.pages;
    const target = seq > 0 ? rows.find((row) => row.messageSeq >= seq) : undefined;
    const fillsList = rows.length - (this.list?.capacity() ?? rows.length);
    clearTimeout(this.withoutNewest);
    // With the row before it, since its form depends on that one.
    this.drawnFrom = Math.max(0, target ? Math.min(rows.indexOf(target) - 1, fillsList) : fillsList);
    const drawn = () => {
      if (target) this.list?.scrollToRow(target);
      else this.list?.scrollToEnd(false);
      done?.();
    };
    // At once, since the user is waiting for it.
    flushSync(() => this.showPage(drawn));
  }

  pulldownMessages(): Promise<void> {
    return this.extend(() => this.pages.older(), this.keepEnd);
  }

  pullupMessages(): Promise<void> {
    return this.extend(() => this.pages.newer());
  }

  /** Back to the newest message. */
  async onDownArrow(): Promise<void> {
    if (this.pages.hasNewer) await this.requestMessagesOfFirstPage(0);
    else this.list?.scrollToEnd(true);
  }

  // Rows

  findMessageWithMessageSeq(seq: number): MessageWrap | undefined {
    return this.pages.rows.findLast((row) => row.messageSeq === seq);
  }

  findMessageWithClientMsgNo(clientMsgNo: string): MessageWrap | undefined {
    return this.pages.rows.findLast((row) => row.clientMsgNo === clientMsgNo);
  }

  /** Sequence of the last message that is loaded. */
  lastLoadedSeq(): number {
    return this.pages.rows.findLast((row) => row.messageSeq > 0)?.messageSeq ?? 0;
  }

  /** Lets a row flash. */
  remindOf(seq: number): void {
    const row = this.findMessageWithMessageSeq(seq);
    if (!row) return;
    row.locateRemind = true;
    this.list?.redraw(row);
  }

  /** Shows a quoted message: at once when it is loaded, else with its page. */
  async locateMessage(seq: number): Promise<void> {
    const row = this.findMessageWithMessageSeq(seq);
    if (row && this.drawnFrom === 0) this.list?.scrollToRow(row);
    else await this.requestMessagesOfFirstPage(seq);
    this.remindOf(seq);
  }

  async locateReminder(reminder: Reminder): Promise<void> {
    await this.syncMessages(reminder.messageSeq);
    if (this.findMessageWithMessageSeq(reminder.messageSeq)) this.remindOf(reminder.messageSeq);
    // Its message is gone, so it could never be seen.
    else this.read.markRemindersDone((one) => one === reminder);
  }

  /** To be called whenever other rows are in sight than before. */
  markSeen(): void {
    if (!this.isOpen || !this.list || document.hidden) return;
    this.read.markSeen(this.list.inSight().filter((row) => !this.pages.isBeyond(row)));
  }

  // Sending, deleting, choosing

  /** The row appears at once. The record tells how the sending ends. */
  sendMessage(content: MessageContent, channel: Channel): Message {
    return im.chatManager.send(content, channel, sendSetting(channel));
  }

  /** The row moves to the end; the service still takes the message as the same one. */
  resendMessage(message: Message): void {
    // It may have gone out while the user was asked.
    if (message.status !== MessageStatus.Fail) return;
    this.deleteMessagesFromLocal([message]);
    im.chatManager.resend(message);
  }

  /** Sends what is chosen as one bundle. */
  sendMergeforward(channels: Channel[]): void {
    const chosen = this.getCheckedMessages();
    const messages = chosen.map(({ message }) => message);
    const users = chosen.map(({ fromUID, from, send }) => {
      return { uid: fromUID, name: from?.title || (send ? ZRApp.loginInfo.name : '') };
    });
    forwardToChats(() => [new MergeforwardContent(this.channel.channelType, users, messages)], channels);
  }

  revokeMessage(message: Message): Promise<unknown> {
    return ZRApp.conversationProvider.revokeMessage(message);
  }

  deleteMessages(messages: Message[]): void {
    const stored = messages.filter(({ messageID }) => messageID);
    const last = this.read.conversation?.lastMessage;
    ZRApp.conversationProvider.deleteMessages(stored).catch((failure) => {
      toast.error(failureMessage(failure, '消息删除失败，请重试'));
      this.pages.bringBack(stored.map((message) => new MessageWrap(message)));
      this.refreshMessages();
      const { conversation } = this.read;
      if (!conversation || !last || !stored.includes(last)) return;
      if (last.messageSeq < conversation.newestSeq) return;
      conversation.lastMessage = last;
      im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
    });
    const unsent = messages.filter((message) => !stored.includes(message));
    ConversationVM.sendQueue.delete(unsent);
    this.deleteMessagesFromLocal(messages);
    this.lookForDeleted(unsent);
  }

  deleteMessagesFromLocal(messages: Message[]): void {
    if (messages.length === 0) return;
    const gone = new Set(messages.map(({ clientMsgNo }) => clientMsgNo));
    ConversationVM.sendQueue.remove(gone);
    this.pages.remove(gone);
    const last = this.pages.rows.at(-1)?.message;
    for (const message of messages) ZRApp.shared.notifyMessageDeleteListener(message, last);
    this.refreshMessages(() => this.onIdle?.());
  }

  setEditOn(editOn: boolean): void {
    if (!editOn) for (const row of this.getCheckedMessages()) row.checked = false;
    this.editOn = editOn;
    if (editOn && this.selectMessage) this.checkedMessage(this.selectMessage, true);
    this.notifyListener();
  }

  checkedMessage({ clientMsgNo }: Message, checked: boolean): void {
    const row = this.findMessageWithClientMsgNo(clientMsgNo);
    if (!row) return;
    row.checked = checked;
    this.list?.redraw(row);
  }

  getCheckedMessages(): MessageWrap[] {
    return this.pages.rows.filter((row) => row.checked);
  }

  /** For the plain fields that the view shows. */
  change(fields: Partial<Pick<ConversationVM, ShownField>>): void {
    Object.assign(this, fields);
    this.notifyListener();
  }

  // What happens meanwhile

  /** A chat that was opened without a network. */
  private readonly onConnectStatus = (status: ConnectStatus) => {
    if (status !== ConnectStatus.Connected) return;
    if (this.failure) this.openFirstPage();
    this.lookForDeleted();
  };

  /** What was deleted as unsent may have arrived, and only its answer was lost. Then others see it, and its writer must. */
  private async lookForDeleted(unsent: Message[] = []): Promise<void> {
    for (const message of unsent) this.deletedUnsent.add(message);
    for (const message of this.deletedUnsent) {
      const page = await this.pages.after(message.writtenAfter).catch(() => undefined);
      // The next connection may tell.
      if (!page) return;
      this.deletedUnsent.delete(message);
      const arrived = page.find((one) => one.clientMsgNo === message.clientMsgNo && !one.isDeleted);
      if (arrived && this.pages.add(new MessageWrap(arrived))) this.refreshMessages();
    }
  }

  private readonly onMessage = (message: Message) => {
    const { channel, header, contentType } = message;
    if (!channel.isEqual(this.channel) || header.noPersist) return;
    if (contentType === MessageContentTypeConst.rtcData) return;
    const row = new MessageWrap(message);
    if (header.reddot && !row.send) this.read.needSetUnread = true;
    else this.read.leaveOut(row.messageSeq);
    this.appendMessage(row);
  };

  private appendMessage(row: MessageWrap): void {
    const isJustWritten = row.status === MessageStatus.Wait;
    // The list of chats may know less of this one.
    if (isJustWritten && !this.pullupHasMore) {
      row.message.writtenAfter = Math.max(row.message.writtenAfter, this.lastLoadedSeq());
    }
    const follows = isJustWritten || this.isNearEnd;
    const isUnwatched = document.hidden && this.isNearEnd && !row.send;
    if (isUnwatched && this.read.unreadCount === 0) this.watchedUpTo = this.lastLoadedSeq();
    // Whoever reads further up gets what comes as a page, like everything else below.
    if (!follows && this.pages.rows.length >= MOST_ROWS) this.pages.leaveEnd();
    const isShown = this.pages.add(row);
    this.announces = true;
    if (follows && !this.editOn && this.pages.rows.length > MOST_ROWS) this.pages.keepNewest(KEPT_ROWS);
    // Seen as soon as it is drawn: a badge would only flash.
    if (isShown && (row.send || (follows && !document.hidden))) this.read.seen(row.messageSeq);
    this.read.refreshNewMsgCount();
    if (isShown) {
      this.refreshMessages(() => {
        if (isUnwatched) this.showFirstUnwatched();
        else if (follows) this.list?.scrollToEnd(true);
        // Where the list stays, the button over it may be due.
        if (isUnwatched || !follows) this.onIdle?.();
      });
    }
    if (isJustWritten && this.pullupHasMore) this.showNewest();
    else if (isJustWritten && !this.isOpen && (this.failure || this.startSeq || this.openingSeq())) {
      this.openFirstPage();
    }
  }

  /** The list follows what comes no further than that: whoever comes back goes on reading there. */
  private showFirstUnwatched(): void {
    const first = this.pages.rows.find(({ messageSeq }) => messageSeq > this.watchedUpTo);
    if (first) this.list?.scrollToRow(first.preMessage ?? first);
  }

  /** Whoever writes wants to see it, if need be once the connection is back. */
  private showNewest(): void {
    this.showWrittenSoon();
    this.requestMessagesOfFirstPage(0).catch((failure) => {
      logPageFailure(failure);
      this.toNewest = setTimeout(() => this.showNewest(), pauseAfter(failure));
    });
  }

  /** What the user has just written, unless its page is there by then. */
  private showWrittenSoon(): void {
    clearTimeout(this.withoutNewest);
    this.withoutNewest = setTimeout(() => {
      if (this.pages.addWritten()) this.refreshMessages(() => this.list?.scrollToEnd(true));
    }, NEWEST_WITHIN_MS);
  }

  /** The record has its outcome already. */
  private readonly onAck = ({ message, reasonCode }: SendAck) => {
    if (!message.channel.isEqual(this.channel)) return;
    const row = this.findMessageWithClientMsgNo(message.clientMsgNo);
    if (row) row.reasonCode = reasonCode;
    if (reasonCode === MessageReasonCode.reasonSuccess) {
      // While newer pages are missing, it says nothing about what came before it.
      if (this.isOpen && !this.pullupHasMore) this.read.seen(message.messageSeq);
      else this.read.leaveOut(message.messageSeq);
      this.read.refreshNewMsgCount();
      // A page that was asked for just before lacks the message.
      if (row ? this.pages.settle(row) : this.pages.add(new MessageWrap(message))) this.refreshMessages();
    } else if (row && this.pages.settle(row)) this.refreshMessages();
    if (row) this.list?.redraw(row);
  };

  private readonly onDeletion = (message: Message) => {
    if (!message.channel.isEqual(this.channel)) return;
    this.deleteMessagesFromLocal([message]);
    this.lookForDeleted([message]);
  };

  private readonly onCommand = (message: Message) => {
    const command = message.content as CMDContent;
    const revoked = command.read('messageRevoke');
    const cleared = command.read('unreadClear');
    if (revoked) {
      const id = String(revoked.message_id);
      // A page on its way may still hold it as it was.
      this.revokers.set(id, message.fromUID);
      const row = this.pages.rows.find(({ messageID }) => messageID === id);
      if (row) this.redrawAround(row);
    } else if (cleared && message.channel.isEqual(this.channel)) {
      const messages = this.pages.rows.map((row) => row.message);
      this.deleteMessagesFromLocal(messages.filter((one) => isCleared(one, cleared)));
    } else if (command.read('syncMessageExtra') && message.channel.isEqual(this.channel)) {
      this.extras.run();
    }
  };

  private readonly onTyping = (channel: Channel, typing: boolean) => {
    if (!channel.isEqual(this.channel)) return;
    const row = typing && !this.showScrollToBottomBtn ? this.newTypingRow() : undefined;
    if (!row && !this.typingRow) return;
    this.typingRow = row;
    this.announces = false;
    const follows = row && this.isNearEnd;
    if (this.isOpen) this.refreshMessages(() => follows && this.list?.scrollToEnd(false));
  };

  private readonly onConversation = (conversation: Conversation) => {
    if (!conversation.channel.isEqual(this.channel)) return;
    this.read.followUnread(conversation.unread);
    if (conversation.reminders !== this.reminders) {
      // The message of a new reminder is often in sight already.
      this.reminders = conversation.reminders;
      this.markSeen();
    }
    this.notifyListener();
    // A sync may tell of a message before it arrives. Only one that never does was lost.
    this.missing ??= setTimeout(() => {
      this.missing = undefined;
      if (!this.pages.missesNewest()) return;
      this.extras.run();
      this.onIdle?.();
    }, ARRIVAL_MS);
  };

  /** Whoever is let in again finds what was said meanwhile. */
  private followMembership(): void {
    const { all } = this.members;
    const isIn = all.some(({ uid }) => uid === ZRApp.loginInfo.uid);
    const isBack = isIn && (this.membership === 'out' || !!this.failure);
    if (isIn) this.membership = 'in';
    else if (this.membership === 'in' && all.length > 0) this.membership = 'out';
    if (!isBack) return;
    // The list of chats missed it, too.
    im.conversationManager.sync();
    if (this.failure) this.openFirstPage();
    else this.showNewest();
  }

  private readonly onRenamed = (uids: Set<string>) => {
    this.followMembership();
    for (const row of this.pages.rows) if (uids.has(row.fromUID)) this.list?.redraw(row);
    this.notifyListener();
  };

  private readonly clear = (channel: Channel) => {
    ConversationVM.sendQueue.clear(channel);
    if (!channel.isEqual(this.channel)) return;
    this.pages.clear();
    this.drawnFrom = 0;
    this.read.seen(this.read.newestSeq);
    this.read.refreshNewMsgCount();
    this.refreshMessages();
    // What arrived while the service was clearing is left.
    this.showNewest();
  };

  // Drawing

  private readonly keepEnd = () => this.list?.keepEnd();

  private async extend(load: () => Promise<boolean>, drawn?: () => void): Promise<void> {
    try {
      if (await load()) this.showPage(drawn);
    } catch (failure) {
      logPageFailure(failure);
      this.isDrawing = true;
      this.retry = setTimeout(() => this.pageShown(), pauseAfter(failure));
    }
  }

  private showPage(drawn?: () => void): void {
    this.isDrawing = true;
    this.announces = false;
    this.refreshMessages(() => {
      drawn?.();
      this.pageShown();
    });
  }

  private pageShown(): void {
    this.isDrawing = this.drawnFrom > 0;
    if (this.isDrawing) {
      this.cancelMore = afterPaint(() => {
        this.drawnFrom = Math.max(0, this.drawnFrom - MORE_ROWS);
        this.showPage(this.keepEnd);
      });
    } else this.onIdle?.();
  }

  private refreshMessages(drawn?: () => void): void {
    const rows = this.pages.rows.slice(this.drawnFrom);
    const shown = this.typingRow && !this.pullupHasMore ? [...rows, this.typingRow] : rows;
    const readUpTo = this.read.orgUnreadCount > 0 ? this.initLocateMessageSeq : 0;
    this.messages = this.display.build(shown, this.watchedUpTo || readUpTo);
    this.notifyListener(drawn);
  }

  /** A row's form depends on its neighbours'. */
  private redrawAround(row: MessageWrap): void {
    this.prepare(row);
    if (row.revoke) this.letGo(row);
    else if (this.currentReplyMessage?.clientMsgNo === row.clientMsgNo)
      this.change({ currentReplyMessage: row.message });
    for (const one of [row.preMessage, row, row.nextMessage]) if (one) this.list?.redraw(one);
  }

  /** What was taken back must not go out again in a quote or a forwarded message. */
  private letGo(row: MessageWrap): void {
    row.checked = false;
    const { clientMsgNo } = row;
    if (this.selectMessage?.clientMsgNo === clientMsgNo) this.onSelectRevoked?.();
    if (this.currentReplyMessage?.clientMsgNo === clientMsgNo)
      this.change({ currentReplyMessage: undefined });
  }

  private prepare(row: MessageWrap): void {
    const revoker = this.revokers.get(row.messageID);
    if (revoker !== undefined) Object.assign(row, { revoke: true, revoker });
    const { content, remoteExtra } = row;
    const isMasked = [content, content.reply?.content, remoteExtra.contentEdit].map(maskWords).includes(true);
    if (isMasked) row.resetParts();
  }

  private openingSeq(): number {
    return openingSeq({
      unread: this.read.orgUnreadCount,
      browseTo: this.read.browseToMessageSeq ?? 0,
      keepMessageSeq: im.conversationManager.getExtra(this.channel)?.keepMessageSeq ?? 0,
    });
  }

  private newTypingRow(): MessageWrap | undefined {
    const message = TypingManager.shared.getFakeTypingMessage(this.channel);
    return message && new MessageWrap(message);
  }
}

/** Tells whether there was something to mask. */
function maskWords(content?: MessageContent): boolean {
  if (!(content instanceof MessageText)) return false;
  const { text } = content;
  content.text = ProhibitwordsService.shared.filter(text);
  return content.text !== text;
}

const pauseAfter = (failure: unknown) =>
  wasUnheard(failure) ? PAUSE_AFTER_FAILURE_MS : PAUSE_AFTER_REFUSAL_MS;

const logPageFailure = (failure: unknown) => logFailure('消息加载失败', failure);
