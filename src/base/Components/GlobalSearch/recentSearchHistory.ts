/*
 * Keeps a short history per user of what was found and chosen, as a JSON list in storage with the
 * newest first. recentSearchOf turns a chosen hit into an entry, saveRecentSearch puts it at the
 * front, readRecentSearches gives back the valid ones, and channelOfRecent makes a person or group
 * hit of an entry again. Nothing is cached, so saving reads the stored list, changes it and writes
 * it whole.
 */
import { ChannelTypeGroup, ChannelTypePerson } from '../../../im/wire';
import { listOf, parseJSON } from '../../Utils/jsonValues';
import { StorageService } from '../../Utils/StorageService';
import { searchResultPlainText } from './markedText';
import { favoriteSearchTitle, type SearchHit, type SearchHitType } from './searchHits';

const types = ['contacts', 'group', 'message', 'favorite'] as const;
const MOST = 8;

/** Something that was found and chosen. */
export interface RecentSearch {
  keyword: string;
  type: (typeof types)[number];
  targetId: string;
  title: string;
  /** Milliseconds. */
  timestamp: number;
}

/**
 * Blank uids share the history of 'anonymous'.
 */
const keyOf = (uid: string) => `zr-global-search-history-v2:${uid.trim() || 'anonymous'}`;

/** The newest first. */
export function readRecentSearches(uid: string): RecentSearch[] {
  const stored = listOf(parseJSON(StorageService.shared.getItem(keyOf(uid))));
  // Filtered before it is cut, so that broken entries don't take up places.
  return stored.filter(isRecentSearch).slice(0, MOST);
}

export function saveRecentSearch(
  uid: string,
  entry: Omit<RecentSearch, 'timestamp'> & { timestamp?: number },
): RecentSearch[] {
  const { type, timestamp = Date.now() } = entry;
  const [keyword, targetId, title] = [entry.keyword.trim(), entry.targetId.trim(), entry.title.trim()];
  const stored = readRecentSearches(uid);
  // targetId may be empty; isRecentSearch accepts that as well.
  if (!keyword || !title) return stored;
  // The same thing found by another keyword stays an entry of its own.
  const others = stored.filter(
    (one) => one.type !== type || one.targetId !== targetId || one.keyword !== keyword,
  );
  // With 8 stored, choosing the third again leaves 7 others and makes 8; a new one makes 9, and
  // the last falls out.
  const entries = [{ keyword, type, targetId, title, timestamp }, ...others].slice(0, MOST);
  try {
    StorageService.shared.setItem(keyOf(uid), JSON.stringify(entries));
  } catch {
    // Full or forbidden storage: only the history is lost.
  }
  return entries;
}

export function clearRecentSearches(uid: string): void {
  StorageService.shared.removeItem(keyOf(uid));
}

function isRecentSearch(value: unknown): value is RecentSearch {
  // null becomes an empty object, whose missing fields then fail the checks below.
  const { keyword, type, targetId, title, timestamp } = (value ?? {}) as Partial<RecentSearch>;
  const isText = (text: unknown) => typeof text === 'string' && text.trim() !== '';
  return (
    isText(keyword) &&
    isText(title) &&
    typeof targetId === 'string' &&
    types.includes(type as RecentSearch['type']) &&
    Number.isFinite(timestamp)
  );
}

/** What to remember of a chosen hit; files and the button for more leave nothing. */
export function recentSearchOf(
  item: SearchHit,
  type: SearchHitType,
  keyword: string,
): Omit<RecentSearch, 'timestamp'> | undefined {
  switch (type) {
    case 'contacts':
    case 'group':
      return { keyword, type, targetId: item.channel_id, title: nameOf(item, keyword) };
    case 'message':
      return { keyword, type, targetId: item.message_idstr, title: nameOf(item.channel, keyword) };
    case 'favorite':
      return {
        keyword,
        type,
        targetId: item.unique_key || item.no || '',
        title: favoriteSearchTitle(item),
      };
    default:
      return undefined;
  }
}

/**
 * Names from a search may carry marks, which would otherwise be stored and shown as text.
 */
const nameOf = (channel: SearchHit, keyword: string) =>
  searchResultPlainText(channel.channel_name || keyword);

/** The hit that a remembered person or group stands for. */
export function channelOfRecent({ targetId, title, type }: RecentSearch): SearchHit {
  const channel_type = type === 'group' ? ChannelTypeGroup : ChannelTypePerson;
  return { channel_id: targetId, channel_name: title, channel_type };
}
