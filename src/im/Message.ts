import type { Channel } from './Channel';
import { MessageText } from './contents/MessageText';
import type { MessageContent } from './MessageContent';
import { SettingBit } from './wire';

export enum MessageStatus {
  /** Not yet acknowledged by the service. */
  Wait = 0,
  Normal = 1,
  Fail = 2,
}

export class MessageHeader {
  /** The message counts as unread and may notify. */
  reddot = false;
  /** The service doesn't keep the message. */
  noPersist = false;
}

export class Setting {
  receiptEnabled = false;
  signal = false;

  static fromByte(byte: number): Setting {
    const setting = new Setting();
    setting.receiptEnabled = (byte & SettingBit.receipt) !== 0;
    setting.signal = (byte & SettingBit.signal) !== 0;
    return setting;
  }

  toByte(): number {
    return (this.receiptEnabled ? SettingBit.receipt : 0) | (this.signal ? SettingBit.signal : 0);
  }
}

/** What happened to a message after it was sent. */
export class MessageExtra {
  messageID = '';
  messageSeq = 0;
  readed = false;
  readedAt?: Date;
  readedCount = 0;
  unreadCount = 0;
  revoke = false;
  revoker = '';
  extraVersion = 0;
  editedAt = 0;
  isEdit = false;
  contentEdit?: MessageContent;
  contentEditData?: Uint8Array;
}

/** Why the service finally refused a message. */
export class SendRefused extends Error {
  constructor(
    readonly reasonCode: number,
    message: string,
  ) {
    super(message);
  }

  /** The same text under the name that errors of requests have. */
  get msg(): string {
    return this.message;
  }
}

/** Its writer has taken the message back before it had left, and needn't be told that it wasn't sent. */
export class SendCancelled extends SendRefused {}

export class Message {
  header = new MessageHeader();
  setting = new Setting();
  clientSeq = 0;
  /** Decimal text; "" until the service has acknowledged the message. */
  messageID = '';
  messageSeq = 0;
  clientMsgNo = '';
  fromUID = '';
  channel!: Channel;
  /** Seconds. */
  timestamp = 0;
  content!: MessageContent;
  status = MessageStatus.Normal;
  /** Only on an own one: the newest message of its chat when it was written; 0 when unknown. */
  writtenAfter = 0;
  /** Only on an own one: since when it could leave, in milliseconds by this computer's clock. */
  readyAt = 0;
  voicePlaying = false;
  voiceReaded = false;
  reactions: unknown[] = [];
  isDeleted = false;
  remoteExtra = new MessageExtra();

  /** Only on a record that this page sent: settles when its upload has ended, whether well or not. */
  uploaded?: Promise<void>;
  /** Only on a record that this page sent: resolves when acknowledged, rejects with `SendRefused`. */
  acknowledged?: Promise<void>;

  get contentType(): number {
    return this.content.contentType;
  }

  /**
   * The content as it reads now, for all that show it or send it on. An edited text keeps the mentions and the quote
   * of its first version, and burns after reading if that one did.
   */
  get shownContent(): MessageContent {
    const { content, remoteExtra } = this;
    const { isEdit, contentEdit } = remoteExtra;
    if (!isEdit || !(content instanceof MessageText) || !(contentEdit instanceof MessageText)) return content;
    const { mention, reply, flame } = content.contentObj;
    Object.assign(contentEdit.contentObj, { mention, reply, flame });
    return Object.assign(contentEdit, { mention: content.mention, reply: content.reply });
  }
}

/** Outcome of a send, after it has been written into the message's own record. */
export interface SendAck {
  message: Message;
  /** 1 is success; see `Reason`. */
  reasonCode: number;
}
