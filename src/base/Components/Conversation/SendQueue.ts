import { im } from '../../../im';
import type { Channel } from '../../../im/Channel';
import { ConversationAction } from '../../../im/Conversation';
import { Listeners } from '../../../im/Listeners';
import { type Message, MessageStatus, type SendAck } from '../../../im/Message';
import { failedAfter } from '../../../im/mergeConversation';
import { timeLeft } from '../../../im/Outbox';
import { needsUpload } from '../../../im/upload';
import { EndpointID, MessageReasonCode } from '../../Service/Const';
import { MessageWrap } from '../../Service/Model';
import { onConnected } from '../../Service/onConnected';
import { ZRApp } from '../../Service/ZRApp';
import { KeptMessages, type Unsent } from './KeptMessages';

/** The user is out of it, or it has ended. */
const hasNoChat: number[] = [
  MessageReasonCode.reasonSubscriberNotExist,
  MessageReasonCode.reasonChannelNotExist,
];

/**
 * What was sent, from wherever, and hasn't reached the service: the pages of its chats lack it. It stays, on the device
 * too, until the service has it or its writer deletes it.
 */
export class SendQueue {
  private readonly unsent = new Map<string, Unsent>();
  private readonly kept = new KeptMessages();
  private readonly uploading = new Set<Message>();
  /** Told when one was deleted in another window: the open chat still shows it. */
  readonly deletions = new Listeners<[Message]>();

  constructor() {
    im.chatManager.addMessageListener((message) => this.take(message));
    im.chatManager.addMessageStatusListener((ack) => this.answered(ack));
  }

  /** Sends what an earlier page had to leave behind; what was refused, or is too old for that, shows as failed. */
  start(): void {
    window.addEventListener('beforeunload', (event) => {
      const isLost = this.uploading.size > 0 || this.kept.isIncomplete();
      if (isLost && ZRApp.shared.isLogined()) event.preventDefault();
    });
    window.addEventListener('pagehide', () => this.leave());
    ZRApp.endpointManager.setMethod(EndpointID.clearChannelMessages, this.clear);
    im.conversationManager.addConversationListener(({ channel }, action) => {
      if (action === ConversationAction.remove) this.kept.close(channel);
    });
    this.kept.onDeleted((clientMsgNo) => this.deletedElsewhere(clientMsgNo));
    this.kept.onLeft((clientMsgNos) => this.takeOver(clientMsgNos));
    onConnected(() => this.dateBack());
    for (const { message, reasonCode, isClosed } of this.kept.all()) {
      this.unsent.set(message.clientMsgNo, { message, reasonCode });
      if (reasonCode === MessageReasonCode.reasonUnknown && timeLeft(message) > 0) {
        im.chatManager.goOn(message);
      } else if (!isClosed && !hasNoChat.includes(reasonCode)) im.conversationManager.take(message);
    }
  }

  /** Rows of all that is on its way, and of what has failed. */
  rows(channel: Channel): MessageWrap[] {
    return this.of(channel).map(({ message, reasonCode }) => {
      const row = new MessageWrap(message);
      row.reasonCode = reasonCode;
      return row;
    });
  }

  /** They are unsent no longer. Only another window may know of some. */
  remove(clientMsgNos: Iterable<string>): void {
    for (const clientMsgNo of clientMsgNos) {
      this.unsent.delete(clientMsgNo);
      this.kept.remove(clientMsgNo);
    }
  }

  /** By the user: everywhere. */
  delete(messages: Message[]): void {
    for (const { clientMsgNo } of messages) {
      this.remove([clientMsgNo]);
      this.kept.tellDeleted(clientMsgNo);
    }
  }

  /** The user has cleared the chat: what was in it then isn't sent any more. */
  readonly clear = (channel: Channel): void => {
    const { clearedBefore = Number.POSITIVE_INFINITY } =
      im.conversationManager.findConversation(channel) ?? {};
    const messages = this.of(channel).map(({ message }) => message);
    const cleared = messages.filter(({ clientSeq }) => clientSeq < clearedBefore);
    this.delete(cleared);
    for (const message of cleared) im.chatManager.cancel(message);
  };

  private async take(message: Message): Promise<void> {
    const { clientMsgNo, fromUID, status } = message;
    if (fromUID !== im.config.uid) return;
    if (status !== MessageStatus.Wait) {
      // Another window has sent it after all.
      this.remove([clientMsgNo]);
      return;
    }
    const unsent = { message, reasonCode: MessageReasonCode.reasonUnknown };
    this.unsent.set(clientMsgNo, unsent);
    this.uploading.add(message);
    await message.uploaded;
    this.uploading.delete(message);
    this.keep(unsent);
  }

  private answered({ message, reasonCode }: SendAck): void {
    const unsent = this.unsent.get(message.clientMsgNo);
    if (reasonCode === MessageReasonCode.reasonSuccess) this.remove([message.clientMsgNo]);
    else if (unsent) {
      unsent.reasonCode = reasonCode;
      this.keep(unsent);
    }
  }

  /** What still waits needn't wait for the next page if there is another window. */
  private leave(): void {
    const messages = [...this.unsent.values()].map(({ message }) => message);
    const waiting = messages.filter(({ status }) => status === MessageStatus.Wait);
    if (waiting.length > 0) this.kept.tellLeft(waiting.map(({ clientMsgNo }) => clientMsgNo));
  }

  /** Several windows may do so, also the one that has gone, if it was only loaded anew: the service takes each once. */
  private takeOver(clientMsgNos: string[]): void {
    for (const { message, reasonCode } of this.kept.all()) {
      const { clientMsgNo } = message;
      if (!clientMsgNos.includes(clientMsgNo) || this.unsent.has(clientMsgNo)) continue;
      if (timeLeft(message) > 0) im.chatManager.goOn(message);
      // The other window was frozen for hours: nobody expects it any more.
      else this.unsent.set(clientMsgNo, { message, reasonCode });
    }
  }

  /** In another window. */
  private async deletedElsewhere(clientMsgNo: string): Promise<void> {
    const message = this.unsent.get(clientMsgNo)?.message;
    if (!message) return;
    this.remove([clientMsgNo]);
    this.deletions.tell(message);
    im.chatManager.cancel(message);
    const conversation = im.conversationManager.findConversation(message.channel);
    if (conversation?.lastMessage !== message) return;
    // Only the service knows what stands before it in a chat that isn't open.
    conversation.lastMessage = undefined;
    // Without a line the next one brings it.
    await im.conversationManager.sync().catch(() => {});
    const left = this.of(message.channel).at(-1)?.message;
    if (!conversation.lastMessage || failedAfter(left, conversation.lastMessage)) {
      conversation.lastMessage = left;
    }
    im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  }

  /** What was written while the computer's clock was ahead would stand below all that comes for hours. */
  private dateBack(): void {
    const now = Math.floor(im.connectManager.now() / 1000);
    for (const unsent of this.unsent.values()) {
      const { message } = unsent;
      if (message.timestamp <= now) continue;
      message.timestamp = now;
      this.keep(unsent);
      const conversation = im.conversationManager.findConversation(message.channel);
      if (conversation?.lastMessage !== message) continue;
      conversation.timestamp = now;
      im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
    }
  }

  /** Without its file there is nothing that could be sent later. */
  private keep(unsent: Unsent): void {
    const { message } = unsent;
    if (this.unsent.get(message.clientMsgNo) === unsent && !needsUpload(message)) this.kept.add(unsent);
  }

  private of(channel: Channel): Unsent[] {
    return [...this.unsent.values()].filter(({ message }) => message.channel.isEqual(channel));
  }
}
