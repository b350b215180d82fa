import type { Message } from './Message';
import { MAX_FRAME_BYTES, type Payload, Reason, type SendFrame } from './wire';

/** As long as there is a line. */
const ANSWER_LIMIT_MS = 120_000;
/** How long a message that waits for the line still leaves by itself. Later nobody expects it any more. */
export const LEAVES_WITHIN_MS = 600_000;
/** Only a computer that has slept lets a timer ring so late, or a browser that saves power. */
const LATE_MS = 10_000;

export interface Line {
  isOpen(): boolean;
  /** Does nothing while it is closed. */
  send(text: string): void;
  /** Milliseconds by the service's clock. */
  now(): number;
}

interface Waiting {
  message: Message;
  text: string;
  limit?: ReturnType<typeof setTimeout>;
}

/** Messages on their way out: kept until the service has answered, and sent again after a reconnect. */
export class Outbox {
  private readonly waiting = new Map<string, Waiting>();

  constructor(
    private readonly line: Line,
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
    const waiting = { message, text };
    this.waiting.set(message.clientMsgNo, waiting);
    this.send(waiting);
  }

  /** In the order in which they became ready. The service drops those that it already has. */
  sendAgain(): void {
    for (const waiting of [...this.waiting.values()]) {
      if (timeLeft(waiting.message) > 0) this.send(waiting);
      else this.drop(waiting.message);
    }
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

  private send(waiting: Waiting): void {
    this.line.send(waiting.text);
    this.wait(waiting, ANSWER_LIMIT_MS);
  }

  private wait(waiting: Waiting, ms: number, mayBeLate = true): void {
    clearTimeout(waiting.limit);
    const end = Date.now() + ms;
    waiting.limit = setTimeout(() => {
      const { message } = waiting;
      // After a sleep a line seems open that is long gone: the next one decides.
      if (mayBeLate && Date.now() - end > LATE_MS) this.wait(waiting, ANSWER_LIMIT_MS, false);
      // Each new connection begins the time anew, so an open one has had all of it.
      else if (this.line.isOpen() || timeLeft(message) <= 0) this.drop(message);
      else this.wait(waiting, timeLeft(message));
    }, ms);
  }
}

/** For a message that waits for the line. With a clock that was put back meanwhile nobody knows how long it has waited. */
export const timeLeft = ({ readyAt }: Message) => LEAVES_WITHIN_MS - Math.abs(Date.now() - readyAt);

function isTooLong(text: string): boolean {
  // No character takes more than three bytes for each unit of its length.
  return text.length * 3 > MAX_FRAME_BYTES && new TextEncoder().encode(text).length > MAX_FRAME_BYTES;
}
