import { im } from '../../../im';
import type { Channel } from '../../../im/Channel';
import { type Message, MessageStatus, type SendAck } from '../../../im/Message';
import { MessageReasonCode } from '../../Service/Const';
import { MessageWrap } from '../../Service/Model';
import { ZRApp } from '../../Service/ZRApp';
import { KeptMessages } from './KeptMessages';

/** Also how old a message may be that an earlier page left behind, and that still goes out by itself. */
const KEEP_FAILED_SECONDS = 600;

interface Entry {
  message: Message;
  reasonCode: number;
  /** Seconds: since when it is here. */
  since: number;
}

const now = () => Math.floor(Date.now() / 1000);

/**
 * What was sent and hasn't reached the service: its pages lack these messages. They are kept on the device too, until
 * the service has answered.
 */
export class SendQueue {
  private readonly channels = new Map<string, Entry[]>();

  private readonly kept = new KeptMessages();
  private readonly uploading = new Set<Message>();

  constructor() {
    im.chatManager.addMessageStatusListener((ack) => this.answered(ack));
  }

  /** Sends what an earlier page had to leave behind; what has become too old for that shows as failed. */
  start(): void {
    im.chatManager.addMessageListener((message) => this.keep(message));
    window.addEventListener('beforeunload', (event) => {
      if (this.uploading.size > 0 && ZRApp.shared.isLogined()) event.preventDefault();
    });
    for (const message of this.kept.messages()) {
      const { timestamp } = message;
      this.add(message);
      if (timestamp > now() - KEEP_FAILED_SECONDS) im.chatManager.resend(message);
      // Its age counts from when it was written, however often the page is loaded.
      message.timestamp = timestamp;
    }
  }

  add(message: Message): void {
    const entry = { message, reasonCode: MessageReasonCode.reasonUnknown, since: now() };
    this.entries(message.channel).push(entry);
  }

  /** Rows of all that is on its way, and of what has failed not long ago. */
  rows(channel: Channel): MessageWrap[] {
    const oldest = now() - KEEP_FAILED_SECONDS;
    const kept = this.entries(channel).filter(
      ({ message, since }) => message.status !== MessageStatus.Fail || since > oldest,
    );
    this.channels.set(channel.getChannelKey(), kept);
    return kept.map(({ message, reasonCode }) => {
      const row = new MessageWrap(message);
      row.reasonCode = reasonCode;
      return row;
    });
  }

  remove(channel: Channel, clientMsgNos: Set<string>): void {
    const kept = this.entries(channel).filter(({ message }) => !clientMsgNos.has(message.clientMsgNo));
    this.channels.set(channel.getChannelKey(), kept);
    for (const clientMsgNo of clientMsgNos) this.kept.remove(clientMsgNo);
  }

  clear(channel: Channel): void {
    this.remove(channel, new Set(this.entries(channel).map(({ message }) => message.clientMsgNo)));
  }

  /** A file comes first: without it there is nothing that could be sent later. */
  private async keep(message: Message): Promise<void> {
    if (message.fromUID !== im.config.uid || message.status !== MessageStatus.Wait) return;
    this.uploading.add(message);
    await message.uploaded;
    this.uploading.delete(message);
    if (message.status === MessageStatus.Wait) this.kept.add(message);
  }

  private answered({ message, reasonCode }: SendAck): void {
    if (reasonCode === MessageReasonCode.reasonSuccess) {
      this.remove(message.channel, new Set([message.clientMsgNo]));
      return;
    }
    // Without an answer the service may still not have it.
    if (reasonCode !== MessageReasonCode.reasonUnknown) this.kept.remove(message.clientMsgNo);
    const entry = this.entries(message.channel).find((one) => one.message === message);
    if (entry) entry.reasonCode = reasonCode;
  }

  private entries(channel: Channel): Entry[] {
    const key = channel.getChannelKey();
    const entries = this.channels.get(key) ?? [];
    this.channels.set(key, entries);
    return entries;
  }
}
