import { MessageContentTypeConst } from '../../src/base/Service/Const.ts';
import { isRecord } from '../../src/base/Utils/jsonValues.ts';
import { ContentType, type Payload, type ReplyPayload } from '../../src/im/wire.ts';
import { hiddenUpTo, isWithheld } from '../store/chats.ts';
import type { StoredMessage } from '../store/records.ts';
import type { Store } from '../store/Store.ts';

/** Clients need far fewer. What is nested much deeper can neither be stored nor sent without running out of stack. */
const MOST_LEVELS = 100;
/** Ten times what the composer takes: everybody who opens the chat has to draw it. */
const LONGEST_TEXT = 10_000;
/** Of all but bundles, which hold many messages. */
const LARGEST_PAYLOAD_BYTES = 64 * 1024;
export const BUNDLE = MessageContentTypeConst.mergeForward;
const SCREENSHOT = MessageContentTypeConst.screenshot;

/** Looks no further than that many levels. */
export function isTooDeep(value: unknown, levels = MOST_LEVELS): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((inner) => isTooDeep(inner, levels - 1));
}

export function isTooLarge(payload: Payload): boolean {
  const { reply, ...rest } = payload;
  const { payload: quoted, ...about } = reply ?? {};
  const own = { ...rest, reply: about };
  const { type, content } = payload;
  const isLong = type === ContentType.text && typeof content === 'string' && content.length > LONGEST_TEXT;
  if (isLong || isTooDeep(payload)) return true;
  const isLarge = type !== BUNDLE && Buffer.byteLength(JSON.stringify(own)) > LARGEST_PAYLOAD_BYTES;
  return isLarge || (isRecord(quoted) && isTooLarge(quoted as Payload));
}

/** What somebody sends, with the names in it as the service knows them: nobody speaks for another. */
export function truePayload(store: Store, from: string, channel: string, payload: Payload): Payload {
  if (payload.type === SCREENSHOT) return { ...payload, from_uid: from, from_name: nameOf(store, from) };
  const { reply, ...rest } = payload;
  const quoted = quotedBy(store, channel, reply);
  if (!reply) return payload;
  if (!quoted) return { ...payload, reply: { ...reply, payload: inQuote(reply.payload) } };
  const isReadable = quoted.seq > hiddenUpTo(store, from, channel) && !isWithheld(store, from, quoted);
  if (!isReadable || store.extras.get(quoted.id)?.revoke) return rest as Payload;
  return {
    ...payload,
    reply: {
      message_id: quoted.id,
      message_seq: quoted.seq,
      from_uid: quoted.from,
      from_name: nameOf(store, quoted.from),
      payload: shownPayload(store, quoted),
    },
  };
}

/** What a message says now: nothing once it was taken back, and a quote of an edited text says what that one does. */
export function payloadToRead(store: Store, { id, channel, payload }: StoredMessage): Payload {
  if (store.extras.get(id)?.revoke) return { type: payload.type };
  const { reply } = payload;
  const quoted = quotedBy(store, channel, reply);
  if (!reply || !quoted || !store.extras.get(quoted.id)?.content_edit) return payload;
  return { ...payload, reply: { ...reply, payload: shownPayload(store, quoted) } };
}

/** The message of this chat that a quote names. One that came along with a forwarded message has lost its number. */
function quotedBy(store: Store, channel: string, reply?: ReplyPayload): StoredMessage | undefined {
  // Messages of one sender come in order, so one that was on its way is here by now.
  const sent = reply?.client_msg_no ? store.messageByNumber(reply.client_msg_no) : undefined;
  const quoted = reply?.message_seq ? store.messageByID(reply.message_id) : sent;
  return quoted?.channel === channel ? quoted : undefined;
}

/** An edited text keeps the mentions of its first version, and burns if that one did. Quotes aren't quoted. */
function shownPayload(store: Store, { id, payload }: StoredMessage): Payload {
  const { mention, flame } = payload;
  const { reply: _, ...shown } = inQuote(store.extras.get(id)?.content_edit ?? payload);
  return { ...shown, ...(mention && { mention }), ...(flame !== undefined && { flame }) } as Payload;
}

/** Of a bundle a quote shows only what it is: each answer would keep the whole of it once more. */
const inQuote = (payload: Payload): Payload => (payload?.type === BUNDLE ? { type: BUNDLE } : payload);

const nameOf = (store: Store, uid: string) => store.users.get(uid)?.name ?? '';
