import type { MentionPayload, Payload } from './wire';

/** Who is mentioned in a text. */
export class Mention {
  all = false;
  uids: string[] = [];
}

/** The quoted message of a reply. */
export class Reply {
  messageID = '';
  messageSeq = 0;
  /** Only while the message has no id yet. */
  clientMsgNo = '';
  fromUID = '';
  fromName = '';
  content!: MessageContent;
}

/**
 * Base of all message contents. A subclass reads its keys in `decodeJSON` and gives them in `encodeJSON`;
 * one without an encoder goes out as the payload that it came from, so that forwarding never loses anything.
 */
export abstract class MessageContent {
  /** The payload that this content was decoded from; empty for a new one. */
  // biome-ignore lint/suspicious/noExplicitAny: payload keys differ by type
  contentObj: Record<string, any> = {};
  mention?: Mention;
  reply?: Reply;

  abstract get contentType(): number;

  /** It burns after reading, so only phones show it. */
  get flame(): boolean {
    return this.contentObj.flame === 1;
  }

  /** The one-line text that stands for the message in lists, quotes and notifications. */
  get conversationDigest(): string {
    return '';
  }

  /** False keeps the sender's name out of a group's preview. */
  get showSenderInConversationDigest(): boolean {
    return true;
  }

  // biome-ignore lint/suspicious/noExplicitAny: payload keys differ by type
  decodeJSON(_payload: Record<string, any>): void {}

  /** The keys of this content without "type", or nothing when the class is only ever received. */
  encodeJSON?(): Record<string, unknown>;
}

/** A content with a file that must be uploaded before the message can leave. */
export abstract class MediaMessageContent extends MessageContent {
  file?: File | Blob;
  /** With its leading dot, or empty. */
  extension = '';
  /** Where the service keeps the uploaded file. */
  remoteUrl = '';
}

export type ContentMaker = () => MessageContent;
export type { MentionPayload, Payload };
