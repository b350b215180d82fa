/*
 * Translates between the payloads on the wire and the content objects the app works with. A map
 * from type number to maker picks the class; the class reads its own fields, while mentions and
 * replies are handled here for all types. Decoding keeps the raw payload on the content, and
 * encoding falls back on it for classes that can't write themselves, so unknown contents can be
 * forwarded unchanged. Quotes go through the same two methods again, with the quotes inside them
 * removed.
 */
import { CMDContent } from './contents/CMDContent';
import { MessageText } from './contents/MessageText';
import { SignalMessageContent } from './contents/SignalMessageContent';
import { isSystemContentType, SystemContent } from './contents/SystemContent';
import { UnknownContent } from './contents/UnknownContent';
import { type ContentMaker, Mention, type MessageContent, Reply } from './MessageContent';
import { ContentType, type MentionPayload, type Payload, type ReplyPayload } from './wire';

/** Turns payloads into contents and back. */
export class ContentRegistry {
  private readonly makers = new Map<number, ContentMaker>([
    [ContentType.text, () => new MessageText()],
    [ContentType.signal, () => new SignalMessageContent()],
    [ContentType.command, () => new CMDContent()],
  ]);

  /**
   * Kept as an object and not as a copied string, so that a uid set on it later can still be seen.
   */
  constructor(private readonly reader: { readonly uid: string }) {}

  register(contentType: number, maker: ContentMaker): void {
    // A later registration for the same type replaces the earlier one, including the built-in
    // ones.
    this.makers.set(contentType, maker);
  }

  make(contentType: number): MessageContent {
    // Registered makers come before the system types, so an app can supply its own class for one
    // of those. A maker is called for each content, because contents hold the state of one
    // message.
    const maker = this.makers.get(contentType);
    if (maker) return maker();
    if (isSystemContentType(contentType)) return new SystemContent(contentType, this.reader);
    return new UnknownContent(contentType);
  }

  /** Never fails: what can't be read becomes an `UnknownContent` that keeps the payload. */
  decode(payload: unknown): MessageContent {
    const raw = isRecord(payload) ? payload : {};
    const contentType = typeof raw.type === 'number' ? raw.type : ContentType.unknown;
    try {
      const content = this.make(contentType);
      // Set before `decodeJSON`, so that the class can already use the raw payload while reading.
      content.contentObj = raw;
      content.decodeJSON(raw);
      if (isRecord(raw.mention)) content.mention = decodeMention(raw.mention);
      if (isRecord(raw.reply)) content.reply = this.decodeReply(raw.reply);
      return content;
    } catch {
      // A fresh object, so that nothing half read by the failed class remains. It keeps the type
      // number, for instance 3 for a type 3 payload without its `url`.
      const unknown = new UnknownContent(contentType);
      unknown.contentObj = raw;
      return unknown;
    }
  }

  encode(content: MessageContent): Payload {
    // `type` is written after the spread and wins over one that `encodeJSON` returns. Without
    // `encodeJSON` the type in the raw payload comes first, and the class's own serves only where
    // that has none. The spread also makes a copy, so the lines below don't alter `contentObj`.
    const payload: Payload = content.encodeJSON
      ? { ...content.encodeJSON(), type: content.contentType }
      : { ...content.contentObj, type: content.contentObj.type ?? content.contentType };
    // What burns after reading does so for everybody whom it is forwarded to.
    if (content.flame) payload.flame = 1;
    if (content.mention) payload.mention = encodeMention(content.mention);
    if (content.reply) payload.reply = this.encodeReply(content.reply);
    return payload;
  }

  private decodeReply(raw: Record<string, unknown>): Reply {
    const reply = new Reply();
    reply.messageID = String(raw.message_id ?? '');
    // A missing or unreadable number becomes 0: `Number('x')` is NaN, which `||` replaces.
    reply.messageSeq = Number(raw.message_seq) || 0;
    reply.fromUID = String(raw.from_uid ?? '');
    reply.fromName = String(raw.from_name ?? '');
    // Calls `decode` again, but without the inner `reply`, so it goes one level deep however far
    // the payload is nested. A quote without a payload becomes unknown content.
    reply.content = this.decode(withoutReply(raw.payload));
    return reply;
  }

  private encodeReply(reply: Reply): ReplyPayload {
    // The client number goes along only while the quoted message has no ID from the service.
    // Otherwise the spread gets `false` or an empty string and adds no field.
    return {
      message_id: reply.messageID,
      ...(!reply.messageID && reply.clientMsgNo && { client_msg_no: reply.clientMsgNo }),
      message_seq: reply.messageSeq,
      from_uid: reply.fromUID,
      from_name: reply.fromName,
      payload: withoutReply(this.encode(reply.content)) as Payload,
    };
  }
}

/** A quote shows one message: with the quotes inside it, every answer would carry the whole talk. */
function withoutReply(payload: unknown): Record<string, unknown> {
  if (!isRecord(payload)) return {};
  const { reply: _, ...rest } = payload;
  return rest;
}

function decodeMention(raw: Record<string, unknown>): Mention {
  const mention = new Mention();
  mention.all = raw.all === 1;
  // IDs that came as numbers become strings; anything but a list counts as nobody mentioned.
  mention.uids = Array.isArray(raw.uids) ? raw.uids.map(String) : [];
  return mention;
}

function encodeMention(mention: Mention): MentionPayload {
  // Leaves out what isn't set: `all: false` with uids ["ann"] gives just `{ uids: ['ann'] }`. The
  // list is copied, so later changes to the mention don't reach the payload.
  const payload: MentionPayload = {};
  if (mention.all) payload.all = 1;
  if (mention.uids.length > 0) payload.uids = [...mention.uids];
  return payload;
}

function isRecord(value: unknown): value is Record<string, unknown> {
  // `typeof` also says "object" for null and for arrays, neither of which can be read as a
  // payload.
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
