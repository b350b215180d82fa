/*
 * Turns loosely shaped service replies into moments and comments with every member filled in, so
 * that screens need no checks for missing values. A reply first loses its wrapper in unwrap; each
 * member is then looked up by its wire name, some by a camel-case name too, and is trimmed or
 * split into a list. Entries without the number, uid or id that later lookups rely on are dropped
 * from their lists. No state is kept between calls, and merging works on a copy of the list it is
 * given.
 */
import { isRecord, type JSONRecord, recordOf, recordsOf, textOf } from '../../base/Utils/jsonValues';
import { isPrivacyType, type MomentPrivacyType } from './privacy';
import type { MomentCommentWire, MomentLikeWire, MomentWire } from './wire';

/** A moment as the screens see it: texts are trimmed, and what is missing is empty. */
export interface MomentRecord {
  momentNo: string;
  /** Uid of the author. */
  publisher: string;
  publisherName: string;
  privacyType: MomentPrivacyType;
  privacyUIDs: string[];
  remindUIDs: string[];
  text: string;
  imagePaths: string[];
  videoPath: string;
  videoCoverPath: string;
  /** As the service wrote it. */
  createdAt: string;
  address: string;
  longitude: string;
  latitude: string;
  likes: MomentLike[];
  comments: MomentComment[];
}

export type MomentLike = MomentLikeWire;

export interface MomentComment {
  id: string;
  uid: string;
  name: string;
  content: string;
  replyUID: string;
  replyName: string;
  createdAt: string;
}

/**
 * normalizeMoment cuts after blank paths are dropped: eleven paths, one of them blank, leave ten,
 * of which the first nine stay.
 */
export const MOST_IMAGES = 9;

/** A text without the spaces around it, or a number as a text. */
export const textValue = (value: unknown): string => textOf(value).trim();

/** A list, or texts with commas between them. */
export function idList(value: unknown, keepRepeats = false): string[] {
  // Anything but a list or a text gives no ids. '3, 5,,3' becomes ['3', '5'], or ['3', '5', '3']
  // with keepRepeats, which images use so that a picture may stand twice.
  const parts = Array.isArray(value) ? value : typeof value === 'string' ? value.split(',') : [];
  const ids = parts.map(textValue).filter(Boolean);
  return keepRepeats ? ids : [...new Set(ids)];
}

/** The record inside a reply. */
export function unwrap(reply: unknown): unknown {
  if (!isRecord(reply)) return reply;
  // Only undefined counts as missing, so a data of null is returned and result isn't tried. Just
  // one layer is taken off, and a bare record passes through as it is.
  if (reply.data !== undefined) return reply.data;
  return reply.result !== undefined ? reply.result : reply;
}

export function normalizeMoment(reply: unknown): MomentRecord {
  const source = recordOf(unwrap(reply));
  const value = (name: keyof MomentWire, other?: string) => pick(source, name, other);
  const text = (name: keyof MomentWire, other?: string) => textValue(value(name, other));
  const privacyType = text('privacy_type', 'privacyType');
  return {
    momentNo: text('moment_no', 'momentNo'),
    publisher: text('publisher'),
    publisherName: text('publisher_name', 'publisherName'),
    privacyType: isPrivacyType(privacyType) ? privacyType : 'public',
    privacyUIDs: idList(value('privacy_uids', 'privacyUIDs')),
    remindUIDs: idList(value('remind_uids', 'remindUIDs')),
    text: text('text'),
    imagePaths: idList(value('imgs', 'imagePaths'), true).slice(0, MOST_IMAGES),
    videoPath: text('video_path', 'videoPath'),
    videoCoverPath: text('video_cover_path', 'videoCoverPath'),
    createdAt: text('created_at', 'createdAt'),
    address: text('address'),
    longitude: text('longitude'),
    latitude: text('latitude'),
    likes: recordsOf(value('likes'))
      .map((like) => ({ uid: textValue(like.uid), name: textValue(like.name) }))
      .filter(({ uid }) => uid),
    comments: recordsOf(value('comments'))
      .map(normalizeMomentComment)
      .filter(({ id }) => id),
  };
}

export function normalizeMomentComment(value: unknown): MomentComment {
  const source = recordOf(value);
  const text = (name: keyof MomentCommentWire, ...others: string[]) =>
    textValue(pick(source, name, ...others));
  return {
    id: text('sid', 'id'),
    uid: text('uid'),
    name: text('name'),
    content: text('content'),
    replyUID: text('reply_uid', 'replyUID'),
    replyName: text('reply_name', 'replyName'),
    createdAt: text('comment_at', 'created_at', 'createdAt'),
  };
}

export function normalizeMomentList(reply: unknown): MomentRecord[] {
  return (listIn(unwrap(reply)) ?? []).map(normalizeMoment).filter(({ momentNo }) => momentNo);
}

/** A list itself, or the one that a record holds. */
export function listIn(value: unknown): unknown[] | undefined {
  if (Array.isArray(value)) return value;
  const { items, list, results } = recordOf(value);
  // An items that is present but no list ends the search, even if list holds one.
  const found = items ?? list ?? results;
  return Array.isArray(found) ? found : undefined;
}

/** The list with newer copies in their places, and new moments at its end. */
export function mergeMomentsByNo(current: MomentRecord[], incoming: MomentRecord[]): MomentRecord[] {
  const merged = [...current];
  for (const moment of incoming) {
    // Looked up in the merged list, so a number that comes twice in incoming is added once and
    // then replaced: [a, b] with [b2, c, c2], where b2 and c2 are newer copies, gives [a, b2, c2].
    const index = merged.findLastIndex(({ momentNo }) => momentNo === moment.momentNo);
    if (index < 0) merged.push(moment);
    else merged[index] = moment;
  }
  return merged;
}

/** The first of these members that holds anything. */
function pick(source: JSONRecord, ...names: (string | undefined)[]): unknown {
  // Null and undefined are passed over, but an empty text or 0 is taken, and later names aren't
  // tried.
  for (const name of names) {
    const value = name && source[name];
    if (value !== undefined && value !== null && name) return value;
  }
  return undefined;
}
