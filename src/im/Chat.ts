/*
 * Carries messages between the app and the service in both directions. An outgoing message is
 * entered in `open` under its client number, given to the outbox (after an upload if it needs one)
 * and shown to the message listeners while it still waits. An answer finds it again by that
 * number, changes its status, tells the status listeners and settles its `acknowledged` promise.
 * Registration has to come before the outbox, because answers and failures are both looked up in
 * `open`. Incoming messages are decoded first; commands go to their own listeners, and the rest
 * pass through the conversations before any listener hears of them.
 */
import type { ChatManager, IMConfig, IMProvider, MessageListener, MessageTask, SendAckListener } from './api';
import { Channel } from './Channel';
import type { ContentRegistry } from './ContentRegistry';
import type { Conversations } from './Conversations';
import { Listeners } from './Listeners';
import {
  Message,
  type MessageExtra,
  MessageHeader,
  MessageStatus,
  SendCancelled,
  type SendRefused,
  Setting,
} from './Message';
import type { MessageContent } from './MessageContent';
import { newClientMsgNo, nextClientSeq } from './numbers';
import { type Line, Outbox } from './Outbox';
import { sendRefused } from './refusals';
import { needsUpload, upload } from './upload';
import { looseEnd } from './warn';
import { ContentType, type Payload, Reason, type SendAckFrame, type WireMessage } from './wire';

/** How the service answered a send; an own message that comes back as an event is an answer, too. */
type Answer = Pick<SendAckFrame, 'client_msg_no' | 'message_id' | 'message_seq' | 'timestamp' | 'reason'>;

/**
 * One attempt at sending. `accept` and `refuse` settle the `acknowledged` promise of the message,
 * and `task` is filled in only once an upload has started, so that `cancel` can stop it.
 */
interface Sent {
  message: Message;
  task?: MessageTask;
  accept(): void;
  refuse(failure: SendRefused): void;
}

/** The road of a message out and in. */
export class Chat implements ChatManager {
  private readonly messageListeners = new Listeners<Parameters<MessageListener>>();
  private readonly commandListeners = new Listeners<Parameters<MessageListener>>();
  private readonly ackListeners = new Listeners<Parameters<SendAckListener>>();
  private readonly outbox: Outbox;
  /** Own messages that the service may still have: one given up after a long silence can turn out well. */
  private readonly open = new Map<string, Sent>();
  /** Numbers of acknowledged messages: the service brings them again with whatever was missed. */
  private readonly done = new Set<string>();

  constructor(
    private readonly config: IMConfig,
    private readonly provider: IMProvider,
    private readonly contents: ContentRegistry,
    private readonly conversations: Conversations,
    private readonly line: Line,
  ) {
    // The entry stays in `open` when the outbox gives up. A late acknowledgement therefore still
    // finds the message and can turn it from Fail to Normal.
    this.outbox = new Outbox(line, ({ clientMsgNo }, reason) => {
      const sent = this.open.get(clientMsgNo);
      if (sent) this.refuse(sent, reason);
    });
  }

  send(content: MessageContent, channel: Channel, setting = new Setting()): Message {
    // Encoding comes first: if it throws, no message has been created, registered or shown yet.
    const payload = this.contents.encode(content);
    // Whoever forwards, quotes or keeps the message reads the payload, as with a received one.
    if (Object.keys(content.contentObj).length === 0) content.contentObj = payload;
    const message = this.newMessage(content, channel, setting);
    this.putOut(message, payload);
    return message;
  }

  resend(message: Message): void {
    // Only a failed message may go out again; one that is still waiting would otherwise be
    // registered and queued twice. The client number stays the same, so an answer to the earlier
    // attempt counts for this one too.
    if (message.status !== MessageStatus.Fail) return;
    this.date(message);
    this.goOn(message);
  }

  goOn(message: Message): void {
    message.status = MessageStatus.Wait;
    message.clientSeq = nextClientSeq();
    // Takes the payload kept on the content, without encoding again. `send` fills it in if it was
    // empty, and a finished upload replaces it with one that names the file.
    this.putOut(message, message.content.contentObj as Payload);
  }

  cancel(message: Message): void {
    const sent = this.open.get(message.clientMsgNo);
    sent?.task?.cancel();
    // One that was still uploading: refused later, it would be the last message of its chat again.
    if (sent) this.refuse(sent, Reason.unknown, new SendCancelled(Reason.unknown, ''));
    this.outbox.drop(message);
  }

  addMessageListener(listener: MessageListener): void {
    this.messageListeners.add(listener);
  }

  removeMessageListener(listener: MessageListener): void {
    this.messageListeners.remove(listener);
  }

  addCMDListener(listener: MessageListener): void {
    this.commandListeners.add(listener);
  }

  removeCMDListener(listener: MessageListener): void {
    this.commandListeners.remove(listener);
  }

  addMessageStatusListener(listener: SendAckListener): void {
    this.ackListeners.add(listener);
  }

  removeMessageStatusListener(listener: SendAckListener): void {
    this.ackListeners.remove(listener);
  }

  syncMessageExtras(channel: Channel, extraVersion: number, limit = 100): Promise<MessageExtra[]> {
    // The async wrapper turns an exception thrown directly by the hook into a rejected promise. A
    // hook that isn't set, or that yields nothing, gives an empty list.
    const sync = async () =>
      (await this.provider.syncMessageExtraCallback?.(channel, extraVersion, limit)) ?? [];
    return looseEnd(sync());
  }

  sendAgain(): void {
    this.outbox.sendAgain();
  }

  arrived(wire: WireMessage): void {
    const message = this.read(wire);
    const isOwn = message.fromUID === this.config.uid;
    // The order of these checks matters. Commands never reach the conversations. An own message
    // still in `open` serves as its acknowledgement, and one in `done` is dropped as a repeat. An
    // own message known to neither, such as one sent from another device, is delivered like
    // anybody else's.
    if (message.contentType === ContentType.command) this.commandListeners.tell(message);
    else if (isOwn && this.open.has(message.clientMsgNo)) this.answered({ ...wire, reason: Reason.success });
    else if (!isOwn || !this.done.has(message.clientMsgNo)) this.deliver(message);
  }

  answered({ client_msg_no, message_id, message_seq, timestamp, reason }: Answer): void {
    const sent = this.open.get(client_msg_no);
    // A second answer to the same number ends here, because the first one removed the entry.
    if (!sent) return;
    this.outbox.answered(client_msg_no);
    this.open.delete(client_msg_no);
    if (reason !== Reason.success) {
      this.refuse(sent, reason);
      return;
    }
    // From here on `arrived` ignores this message when it comes back as an event. Refused numbers
    // aren't added, so a resend under the same number can still succeed.
    this.done.add(client_msg_no);
    const { message } = sent;
    message.messageID = message_id;
    message.messageSeq = message_seq;
    message.status = MessageStatus.Normal;
    // An answer without a usable time leaves the one that `date` set when sending.
    if (timestamp > 0) message.timestamp = timestamp;
    this.tellOutcome(message, Reason.success);
    // Has no effect if the message was given up before, since a promise settles only once. Status
    // and status listeners still report the late success.
    sent.accept();
  }

  private refuse(sent: Sent, reason: number, failure?: SendRefused): void {
    const { message } = sent;
    // The first failure wins. If the outbox has already given up and the service then refuses the
    // message, listeners hear one outcome and not two.
    if (message.status === MessageStatus.Fail) return;
    message.status = MessageStatus.Fail;
    this.tellOutcome(message, reason);
    sent.refuse(failure ?? sendRefused(reason, message.channel.channelType));
  }

  private tellOutcome(message: Message, reasonCode: number): void {
    // The conversations come first, so that a status listener that looks at them finds the outcome
    // already entered.
    this.conversations.settled(message);
    this.ackListeners.tell({ message, reasonCode });
  }

  private putOut(message: Message, payload: Payload): void {
    // Registers a fresh promise for every attempt. On a resend it replaces the old entry under the
    // same number, whose promise has already been rejected.
    const sent = this.expectAnswer(message);
    if (needsUpload(message)) message.uploaded = this.uploadFirst(sent);
    else {
      message.uploaded = Promise.resolve();
      this.outbox.add(message, payload);
    }
    // Comes last, so that listeners get a message whose `acknowledged` and `uploaded` promises are
    // already in place.
    this.deliver(message);
  }

  private deliver(message: Message): void {
    this.messageListeners.tell(this.conversations.take(message));
  }

  private async uploadFirst(sent: Sent): Promise<void> {
    const { message } = sent;
    const started = (task: MessageTask) => {
      sent.task = task;
    };
    if (!(await upload(message, this.provider, started))) {
      // This attempt never reached the outbox, so no answer to it can come and the entry needn't
      // be kept. If `cancel` has already refused the message, the next call changes nothing.
      this.open.delete(message.clientMsgNo);
      this.refuse(sent, Reason.unknown);
      return;
    }
    message.readyAt = Date.now();
    // Only now does the content know where its file is.
    const payload = this.contents.encode(message.content);
    message.content.contentObj = payload;
    this.outbox.add(message, payload);
  }

  private expectAnswer(message: Message): Sent {
    let sent!: Sent;
    const answer = new Promise<void>((accept, reject) => {
      // A promise runs its executor at once, so `sent` is set before the lines below use it.
      sent = {
        message,
        accept,
        refuse: reject,
      };
    });
    message.acknowledged = looseEnd(answer);
    this.open.set(message.clientMsgNo, sent);
    return sent;
  }

  private newMessage(content: MessageContent, channel: Channel, setting: Setting): Message {
    const message = new Message();
    message.header.reddot = true;
    message.setting = setting;
    message.clientSeq = nextClientSeq();
    message.clientMsgNo = newClientMsgNo();
    message.fromUID = this.config.uid;
    message.channel = channel;
    message.content = content;
    message.status = MessageStatus.Wait;
    this.date(message);
    return message;
  }

  private date(message: Message): void {
    // Whole seconds by the clock of the line, as on the wire: 1999 ms becomes 1. `readyAt` is in
    // milliseconds by the computer's own clock, so the two can't be compared directly.
    message.timestamp = Math.floor(this.line.now() / 1000);
    message.readyAt = Date.now();
  }

  private read(wire: WireMessage): Message {
    const message = new Message();
    message.header = new MessageHeader();
    message.header.reddot = wire.header.red_dot === 1;
    message.header.noPersist = wire.header.no_persist === 1;
    message.setting = Setting.fromByte(wire.setting);
    message.clientSeq = wire.client_seq;
    message.messageID = String(wire.message_id);
    message.messageSeq = wire.message_seq;
    message.clientMsgNo = wire.client_msg_no;
    message.fromUID = wire.from_uid;
    message.channel = new Channel(wire.channel_id, wire.channel_type);
    message.timestamp = wire.timestamp;
    // `decode` doesn't throw for a payload it can't read, so such a message still arrives, with
    // unknown content.
    message.content = this.contents.decode(wire.payload);
    return message;
  }
}
