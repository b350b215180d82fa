import type { MessageAppearanceProof } from '../../base/Service/DecorationAppearance';
import { compareDigitStrings } from '../../base/Utils/decimals';
import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';
import { MOST_RESOLVED, MOST_REVISIONS } from '../api/DecorationApiClient';
import type {
  DecorationAppearanceRef,
  DecorationRevisionPage,
  MessageAppearanceResolution,
  ResolveReply,
} from '../api/records';
import { isDecimalCounter } from './keys';

/** What may be asked about appearances, and which answers count. */

const MOST_VALID = 60_000;

/** A failure that asking again soon would only repeat. */
export const refused = (reason: string) => Object.assign(new Error(reason), { status: 400 });

/** Whether a message is one that the service can know. */
export function isProof(proof: MessageAppearanceProof): boolean {
  const { channelID, channelType, deviceUUID, messageID, messageSeq } = proof;
  return (
    channelID.length >= 1 &&
    channelID.length <= 100 &&
    [ChannelTypePerson, ChannelTypeGroup].includes(channelType) &&
    deviceUUID.length >= 1 &&
    deviceUUID.length <= 40 &&
    /^[1-9]\d{0,18}$/.test(messageID) &&
    Number.isInteger(messageSeq) &&
    messageSeq >= 1 &&
    messageSeq <= 4_294_967_295
  );
}

/** Messages of one chat and device, so many at a time. */
export function batchesOf<Asking extends { proof?: MessageAppearanceProof }>(slots: Asking[]): Asking[][] {
  const chats = new Map<string, Asking[]>();
  for (const slot of slots) {
    if (!slot.proof) continue;
    const { channelID, channelType, deviceUUID } = slot.proof;
    const chat = JSON.stringify([channelID, channelType, deviceUUID]);
    chats.set(chat, [...(chats.get(chat) ?? []), slot]);
  }
  return [...chats.values()].flatMap((chat) =>
    Array.from({ length: Math.ceil(chat.length / MOST_RESOLVED) }, (_, batch) =>
      chat.slice(batch * MOST_RESOLVED, (batch + 1) * MOST_RESOLVED),
    ),
  );
}

/** Milliseconds from the service's own time to an end that it named: at most a minute, and 0 when unclear. */
export function validity(serverTime: string, until: string): number {
  const left = Date.parse(until) - Date.parse(serverTime);
  return Math.min(MOST_VALID, Math.max(0, left || 0));
}

/** The sound answers by message. One that was given twice is none. */
export function answersOf({ items }: ResolveReply): Map<string, MessageAppearanceResolution> {
  if (!Array.isArray(items) || items.length > MOST_RESOLVED) throw refused('not an answer');
  const answers = new Map<string, MessageAppearanceResolution>();
  const seen = new Set<string>();
  for (const item of items) {
    if (typeof item?.message_id !== 'string') continue;
    if (!seen.has(item.message_id) && isAnswer(item)) answers.set(item.message_id, item);
    else answers.delete(item.message_id);
    seen.add(item.message_id);
  }
  return answers;
}

function isAnswer(item: MessageAppearanceResolution): boolean {
  const { category, state, appearance, owner_uid, equipped_version } = item;
  if (category !== 'chat_bubble') return false;
  if (state === 'unavailable') {
    return appearance === null && owner_uid === undefined && equipped_version === undefined;
  }
  const isOwned = typeof owner_uid === 'string' && owner_uid !== '' && isDecimalCounter(equipped_version);
  if (state === 'none') return isOwned && appearance === null;
  return isOwned && state === 'available' && typeof appearance === 'object' && appearance !== null;
}

/** Whether this can be drawn there: only bubbles move. */
export function canWear(ref: DecorationAppearanceRef, isBubble: boolean): boolean {
  const isMoving = ref.renderer === 'sprite_animation' && isBubble;
  return (
    isDecimalCounter(ref.appearance_version) &&
    isDecimalCounter(ref.release_version) &&
    (ref.renderer === 'static_image' || isMoving)
  );
}

/** Whether a page of changes leads on from where the last one ended. */
export function isNextPage(
  { next_cursor, items, has_more }: DecorationRevisionPage,
  cursor: string,
): boolean {
  if (!isDecimalCounter(next_cursor) || items.length > MOST_REVISIONS) return false;
  return compareDigitStrings(next_cursor, cursor) >= (has_more ? 1 : 0);
}
