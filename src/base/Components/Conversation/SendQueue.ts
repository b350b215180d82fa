import { im } from '../../../im';
import type { Channel } from '../../../im/Channel';
import { type Message, MessageStatus, type SendAck } from '../../../im/Message';
import { MessageReasonCode } from '../../Service/Const';
import { MessageWrap } from '../../Service/Model';

const KEEP_FAILED_SECONDS = 600;

interface Entry {
  message: Message;
  reasonCode: number;
}

/** What was sent from this page and hasn't reached the service: its pages lack these messages. */
export class SendQueue {
  private readonly channels = new Map<string, Entry[]>();

  constructor() {
    im.chatManager.addMessageStatusListener((ack) => this.answered(ack));
  }

  add(message: Message): void {
    this.entries(message.channel).push({ message, reasonCode: MessageReasonCode.reasonUnknown });
  }

  /** Rows of all that is on its way, and of what has failed not long ago. */
  rows(channel: Channel): MessageWrap[] {
    const oldest = Math.floor(Date.now() / 1000) - KEEP_FAILED_SECONDS;
    const kept = this.entries(channel).filter(
      ({ message }) => message.status !== MessageStatus.Fail || message.timestamp > oldest,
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
  }

  clear(channel: Channel): void {
    this.channels.delete(channel.getChannelKey());
  }

  private answered({ message, reasonCode }: SendAck): void {
    if (reasonCode === MessageReasonCode.reasonSuccess) {
      this.remove(message.channel, new Set([message.clientMsgNo]));
      return;
    }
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
