import type { Message } from './Message';
import { MAX_FRAME_BYTES, type Payload, Reason, type SendFrame } from './wire';

const ANSWER_LIMIT_MS = 120_000;

interface Waiting {
  text: string;
  limit: ReturnType<typeof setTimeout>;
}

/** Messages on their way out: kept until the service has answered, and sent again after a reconnect. */
export class Outbox {
  private readonly waiting = new Map<string, Waiting>();

  constructor(
    private readonly sendText: (text: string) => void,
    private readonly giveUp: (message: Message, reason: number) => void,
  ) {}

  add(message: Message, payload: Payload): void {
    const frame: SendFrame = {
      t: 'send',
      client_seq: message.clientSeq,
      client_msg_no: message.clientMsgNo,
      channel_id: message.channel.channelID,
      channel_type: message.channel.channelType,
      setting: message.setting.toByte(),
      payload,
    };
    const text = JSON.stringify(frame);
    if (isTooLong(text)) {
      // It would end the connection, now and again after each reconnect. Told later, like any other answer.
      queueMicrotask(() => this.giveUp(message, Reason.payloadError));
      return;
    }
    const limit = setTimeout(() => this.drop(message), ANSWER_LIMIT_MS);
    this.waiting.set(message.clientMsgNo, { text, limit });
    this.sendText(text);
  }

  /** In the order in which they became ready. The service drops those that it already has. */
  sendAgain(): void {
    for (const { text } of this.waiting.values()) this.sendText(text);
  }

  /** Waits no longer for an answer. */
  drop(message: Message): void {
    if (!this.waiting.has(message.clientMsgNo)) return;
    this.answered(message.clientMsgNo);
    this.giveUp(message, Reason.unknown);
  }

  answered(clientMsgNo: string): void {
    clearTimeout(this.waiting.get(clientMsgNo)?.limit);
    this.waiting.delete(clientMsgNo);
  }
}

function isTooLong(text: string): boolean {
  // No character takes more than three bytes for each unit of its length.
  return text.length * 3 > MAX_FRAME_BYTES && new TextEncoder().encode(text).length > MAX_FRAME_BYTES;
}
