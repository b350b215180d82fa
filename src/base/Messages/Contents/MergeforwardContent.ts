import { im } from '../../../im';
import { Message } from '../../../im/Message';
import { MediaMessageContent, MessageContent } from '../../../im/MessageContent';
import { MessageContentTypeConst } from '../../Service/Const';
import { listOf, numberOf, payloadText, recordOf } from '../../Utils/jsonValues';

export interface MergeforwardUser {
  uid: string;
  name: string;
}

/** Several messages that were forwarded as one. */
export class MergeforwardContent extends MessageContent {
  /** Type of the channel that the messages come from. */
  channelType: number;
  users: MergeforwardUser[];
  private held?: Message[];

  constructor(channelType = 0, users: MergeforwardUser[] = [], messages?: Message[]) {
    super();
    this.channelType = channelType;
    this.users = users;
    this.held = messages;
  }

  get contentType(): number {
    return MessageContentTypeConst.mergeForward;
  }

  /** Decoded when first read, so that a bundle of bundles costs nothing until somebody opens it. */
  get messages(): Message[] {
    this.held ??= listOf(this.contentObj.msgs).map(decodeRecord);
    return this.held;
  }

  override get conversationDigest(): string {
    return '[合并转发]';
  }

  override decodeJSON(payload: Record<string, unknown>): void {
    this.contentObj = payload;
    this.held = undefined;
    this.channelType = numberOf(payload.channel_type);
    this.users = listOf(payload.users).map((user) => {
      const { uid, name } = recordOf(user);
      return { uid: payloadText(uid), name: payloadText(name) };
    });
  }

  override encodeJSON(): Record<string, unknown> {
    return {
      channel_type: this.channelType || 0,
      users: this.users,
      msgs: this.messages.map(encodeRecord),
    };
  }
}

function decodeRecord(value: unknown): Message {
  const record = recordOf(value);
  const message = new Message();
  message.messageID = payloadText(record.message_id);
  message.fromUID = payloadText(record.from_uid);
  message.timestamp = numberOf(record.timestamp);
  message.content = im.decodeContent(record.payload);
  return message;
}

function encodeRecord({ messageID, fromUID, timestamp, shownContent }: Message): Record<string, unknown> {
  return { message_id: messageID, from_uid: fromUID || '', timestamp, payload: payloadOf(shownContent) };
}

/** What a message came as, value for value. One that this page built is encoded, with its upload's address. */
function payloadOf(content: MessageContent): Record<string, unknown> {
  const builtHere = content instanceof MediaMessageContent && content.file;
  return content.contentObj.type !== undefined && !builtHere ? content.contentObj : im.encodeContent(content);
}
