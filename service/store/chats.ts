import { groupOfChannel } from './channels.ts';
import type { StoredMessage } from './records.ts';
import type { Store } from './Store.ts';

/** The last message that `uid` never gets to see: cleared history, or what was said before joining. */
export function hiddenUpTo(store: Store, uid: string, channel: string): number {
  const offset = store.side(uid, channel).offset_seq ?? 0;
  const groupNo = groupOfChannel(channel);
  if (groupNo === undefined) return offset;
  if (store.groups.get(groupNo)?.allow_view_history_msg) return offset;
  return Math.max(offset, store.member(groupNo, uid)?.joined_seq ?? 0);
}

/** Requests to join are nobody's business but the managers'. */
export function isWithheld(store: Store, uid: string, { channel, for_managers }: StoredMessage): boolean {
  return !!for_managers && !store.member(groupOfChannel(channel)!, uid)?.role;
}

export function isDeleted(store: Store, uid: string, message: StoredMessage): boolean {
  const { deleted } = store.side(uid, message.channel);
  return (!!deleted && setOf(deleted).has(message.seq)) || isWithheld(store, uid, message);
}

/** Somebody may have deleted hundreds of thousands. Rows are never changed in place, so a list keeps its set. */
const sets = new WeakMap<readonly number[], Set<number>>();

function setOf(list: readonly number[]): Set<number> {
  const known = sets.get(list) ?? new Set(list);
  sets.set(list, known);
  return known;
}

/** The newest message that `uid` sees in a chat. */
function newest(store: Store, uid: string, channel: string): StoredMessage | undefined {
  const messages = store.messagesOf(channel);
  const hidden = hiddenUpTo(store, uid, channel);
  for (let seq = messages.length; seq > hidden; seq -= 1) {
    const message = messages[seq - 1]!;
    if (!isDeleted(store, uid, message)) return message;
  }
  return undefined;
}

/** Whether somebody should take note of a message. */
export const redDotFor = (uid: string, { red_dot, by }: StoredMessage): number => (by === uid ? 0 : red_dot);

export function unreadCount(store: Store, uid: string, channel: string): number {
  const side = store.side(uid, channel);
  const groupNo = groupOfChannel(channel);
  const joined = (groupNo !== undefined && store.member(groupNo, uid)?.joined_seq) || 0;
  const read = Math.max(side.read_seq ?? 0, joined, hiddenUpTo(store, uid, channel));
  const messages = store.messagesOf(channel);
  // An older count is void once the history that it spoke of was cleared.
  let count = read === side.read_seq && read > (side.offset_seq ?? 0) ? (side.unread ?? 0) : 0;
  for (let seq = messages.length; seq > read; seq -= 1) {
    const message = messages[seq - 1]!;
    if (redDotFor(uid, message) && message.from !== uid) count += 1;
  }
  return count;
}

export interface ListedChat {
  channel: string;
  /** Seconds, of the last activity. */
  at: number;
  /** None after the history was cleared. */
  recent?: StoredMessage;
}

/** The chats in the user's list, the latest first, each with the newest message that shows. */
export function listedChats(store: Store, uid: string): ListedChat[] {
  const chats: ListedChat[] = [];
  for (const channel of store.chatsOf(uid)) {
    const last = store.messagesOf(channel).findLast((message) => !isWithheld(store, uid, message));
    if (!last || last.seq <= (store.side(uid, channel).closed_seq ?? 0)) continue;
    if (store.takesPart(uid, channel)) {
      chats.push({ channel, at: last.at, recent: newest(store, uid, channel) });
    }
  }
  return chats.sort((a, b) => b.at - a.at);
}
