/*
 * Turns favourites as the service gives them into what the views show, search and send. Two
 * functions carry the rest: favoriteKind settles what a record is, and favoriteText gives its
 * words or its path. Labels, file names, the category filter and the check for sending build on
 * these two. A category and a keyword shape the request in favoritesQuery and are applied again to
 * the answer in shownFavorites. Nothing here keeps state or changes a record.
 */
import type { IconName } from '../base/Components/Look/Icon';
import { MessageContentTypeConst } from '../base/Service/Const';
import type { FavoritesQuery } from '../base/Service/DataSource/DataSource';
import { FileHelper } from '../base/Utils/FileHelper';
import { type JSONRecord, numberOf, onlyText, recordOf, recordsOf, textOf } from '../base/Utils/jsonValues';
import { plainLine } from '../base/Utils/plainLine';
import { dateFormat } from '../base/Utils/timeText';
import { ContentType } from '../im/wire';
import { isLink } from './links';

/** Something that the user has kept. The fields are the service's, and any may be missing. */
export interface FavoriteRecord {
  unique_key?: string;
  no?: string;
  /** Content type of the message that it comes from. */
  type?: number;
  kind?: string;
  /** The message's content, as the sender's client wrote it. */
  payload?: JSONRecord;
  author_name?: string;
  author_uid?: string;
  created_at?: string;
  /** Empty or missing until it is sent on. */
  last_used_at?: string;
}

/**
 * The keys double as the list of valid kinds: FavoriteKind is derived from them, and favoriteKind
 * accepts a record's own kind only when it is one of them.
 */
const kindLabels = {
  image: '图片',
  video: '视频',
  file: '文件',
  link: '链接',
  voice: '语音',
  history: '聊天记录',
  other: '其他',
  text: '文本',
};
export type FavoriteKind = keyof typeof kindLabels;

/**
 * Used when the record names no known kind. A content type without an entry ends up as 'other',
 * and 'link' is never found here, only by looking at the text.
 */
const kindOfType: Record<number, FavoriteKind> = {
  [ContentType.text]: 'text',
  [MessageContentTypeConst.image]: 'image',
  [MessageContentTypeConst.voice]: 'voice',
  [MessageContentTypeConst.smallVideo]: 'video',
  [MessageContentTypeConst.file]: 'file',
  [MessageContentTypeConst.mergeForward]: 'history',
};

export interface FavoriteCategory {
  id: string;
  label: string;
  icon: IconName;
  /** All kinds when absent. */
  kinds?: FavoriteKind[];
}

/**
 * 'recent' has no kinds either; it differs from 'all' through checks on its id in favoritesQuery
 * and shownFavorites. Records of kind 'other' appear under these two alone.
 */
export const FAVORITE_CATEGORIES: FavoriteCategory[] = [
  { id: 'recent', label: '最近使用', icon: 'clock' },
  { id: 'all', label: '全部收藏', icon: 'star' },
  { id: 'image-video', label: '图片与视频', icon: 'image', kinds: ['image', 'video'] },
  { id: 'file', label: '文件', icon: 'file', kinds: ['file'] },
  { id: 'link', label: '链接', icon: 'link', kinds: ['link'] },
  { id: 'voice', label: '语音', icon: 'mic', kinds: ['voice'] },
  { id: 'history', label: '聊天记录', icon: 'comment', kinds: ['text', 'history'] },
];

/**
 * An unknown category gives undefined, which means all kinds, just as for 'all'.
 */
const kindsOf = (category: string) => FAVORITE_CATEGORIES.find(({ id }) => id === category)?.kinds;

export function favoriteKind(record: FavoriteRecord): FavoriteKind {
  const { kind = '', type = 0 } = record;
  // A known kind from the service wins over the content type. hasOwn keeps out inherited names
  // such as 'toString', which a plain `in` would accept.
  if (Object.hasOwn(kindLabels, kind)) return kind as FavoriteKind;
  const found = kindOfType[type] ?? 'other';
  return found === 'text' && isLink(favoriteText(record)) ? 'link' : found;
}

export function favoriteKindLabel(record: FavoriteRecord): string {
  return kindLabels[favoriteKind(record)];
}

/** Tells favourites apart, also those that the service gave no key. */
export function favoriteItemKey({ unique_key, no, type, payload }: FavoriteRecord): string {
  // Empty keys are passed over like missing ones. With neither key, type 1 and content 'hi' give
  // '1:hi'.
  return unique_key || no || `${type}:${textOf(payload?.content)}`;
}

/** What was written; of pictures, films, voices and files their path. */
export function favoriteText({ payload = {} }: FavoriteRecord): string {
  // Content of nothing but spaces counts as empty, so the url gets its turn.
  return textOf(payload.content).trim() || textOf(payload.url).trim();
}

export function favoriteFileName(record: FavoriteRecord): string {
  const { payload = {} } = record;
  // Query and fragment go first, as they may hold slashes: 'a/b.pdf?x=1/2' becomes 'a/b.pdf', and
  // the name below 'b.pdf'.
  const path = favoriteText(record).split(/[?#]/)[0]!;
  const name = onlyText(payload.name) || onlyText(payload.file_name) || path.split(/[/\\]/).at(-1);
  return plainLine(name || '收藏文件');
}

/** Type and size of a file. */
export function favoriteFileDescription(record: FavoriteRecord): string {
  const name = favoriteFileName(record);
  // Only the part after the last dot counts: 'notes.tar.gz' gives 'GZ'.
  const type = name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toUpperCase() : '文件';
  return `${type} ${sizeText(record.payload?.size)}`.trim();
}

function sizeText(size: unknown): string {
  if (typeof size !== 'number') return onlyText(size);
  // A negative or non-finite size shows nothing, and the trim in favoriteFileDescription then
  // removes the space left behind.
  if (!Number.isFinite(size) || size < 0) return '';
  return FileHelper.getFileSizeFormat(size);
}

export function favoriteVoiceLabel({ payload = {} }: FavoriteRecord): string {
  // With `??` a duration of 0 stands and does not fall back to timeTrad.
  const seconds = numberOf(payload.duration ?? payload.timeTrad);
  // Part seconds round up and short times are padded: 4.2 becomes 5 and shows as '05″'.
  return seconds > 0 ? `${String(Math.ceil(seconds)).padStart(2, '0')}″` : '语音';
}

/** The first lines of a forwarded chat. */
export function favoriteHistoryLines({ payload = {} }: FavoriteRecord): string[] {
  const users = recordsOf(payload.users);
  return recordsOf(payload.msgs)
    .slice(0, 2)
    .map((message) => {
      const content = recordOf(message.payload);
      const uid = textOf(message.from_uid);
      // The list of users is consulted by uid, but its name is used only when the message itself
      // names no sender; the bare uid is the last resort.
      const known = textOf(users.find((user) => textOf(user.uid) === uid)?.name);
      const sender = textOf(message.from_name) || textOf(message.sender_name) || known || uid;
      const text =
        textOf(message.content) ||
        textOf(content.content) ||
        textOf(content.title) ||
        (content.url ? '[媒体消息]' : '[消息]');
      return sender ? `${sender}：${text}` : text;
    });
}

/** When it was kept: a weekday within the last week. */
export function favoriteDateLabel(createdAt = '', now = new Date()): string {
  const date = new Date(createdAt.trim());
  // A date that can't be parsed shows its first ten characters; a missing one shows nothing.
  if (Number.isNaN(date.getTime())) return createdAt.trim().slice(0, 10);
  // Numbers the local calendar day. Going through Date.UTC makes whole days, whatever the clock
  // changes: kept at 23:50 and seen at 00:10 is one day ago.
  const day = (time: Date) => Date.UTC(time.getFullYear(), time.getMonth(), time.getDate()) / 86_400_000;
  const daysAgo = day(now) - day(date);
  // Stops at six days, since seven days ago has the same weekday as today. Dates in the future get
  // the full form too.
  if (daysAgo >= 0 && daysAgo < 7) return `星期${'日一二三四五六'[date.getDay()]}`;
  return dateFormat(date, date.getFullYear() === now.getFullYear() ? 'M月d日' : 'yyyy年M月d日');
}

export function isFavoriteSendable(record: FavoriteRecord): boolean {
  const { payload = {} } = record;
  const kind = favoriteKind(record);
  if (kind === 'other') return false;
  // A forwarded chat needs its list of messages; the other kinds need a text or path.
  return kind === 'history' ? Array.isArray(payload.msgs) : !!favoriteText(record);
}

/** What the service is asked for. */
export function favoritesQuery(category: string, keyword: string, cursor = ''): FavoritesQuery {
  return {
    kinds: kindsOf(category),
    keyword: keyword.trim() || undefined,
    cursor: cursor || undefined,
    limit: 50,
    recent: category === 'recent' || undefined,
  };
}

/** Those of a category that match, as some services give all that they have. */
export function shownFavorites(
  records: FavoriteRecord[],
  category: string,
  keyword: string,
): FavoriteRecord[] {
  const kinds = kindsOf(category);
  const matching = records.filter(
    (record) => (!kinds || kinds.includes(favoriteKind(record))) && matches(record, keyword),
  );
  if (category !== 'recent') return matching;
  // A time that can't be parsed counts as 0 and sorts last; NaN would upset the comparison.
  const usedAt = ({ last_used_at = '' }: FavoriteRecord) => Date.parse(last_used_at) || 0;
  return matching.filter(({ last_used_at }) => last_used_at).sort((a, b) => usedAt(b) - usedAt(a));
}

function matches(record: FavoriteRecord, keyword: string): boolean {
  const { payload = {}, author_name } = record;
  const texts = [favoriteText(record), payload.title, payload.name, payload.file_name, author_name];
  // An empty keyword matches every record. The fields are joined by spaces, so a keyword can also
  // run from the end of one into the next.
  return texts.map(textOf).filter(Boolean).join(' ').toLowerCase().includes(keyword.trim().toLowerCase());
}
