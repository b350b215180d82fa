/*
 * Answers one search request over the messages, friends and groups of the person who asks. The
 * keyword becomes a pattern, the readable part of each chat is scanned with it, and the newest
 * hits are cut to the page asked for. Friends and groups are then matched by name and remark,
 * without paging. Everything returned is stripped of typed marks before its own are set.
 */
import { MessageContentTypeConst } from '../../../src/base/Service/Const.ts';
import type { Requests } from '../../../src/im/requests.ts';
import { ChannelTypePerson, ContentType, type Payload } from '../../../src/im/wire.ts';
import { channelID, channelKey, channelType, groupKey, groupOfChannel } from '../../store/channels.ts';
import { hiddenUpTo, isDeleted } from '../../store/chats.ts';
import type { StoredMessage } from '../../store/records.ts';
import { chatIn } from '../access.ts';
import { Fields } from '../fields.ts';
import { hitsOf, mark } from '../searchMarks.ts';
import { long, type Routes } from '../server.ts';
import { takeTurns } from '../takeTurns.ts';

const LARGEST_PAGE = 20;
/** Where a message has its words. In all others, such as pictures, nobody could see what was found. */
const WORDS: Record<number, string> = {
  [ContentType.text]: 'content',
  [MessageContentTypeConst.file]: 'name',
};

interface Found {
  message: StoredMessage;
  /** As it reads now, with marks around the hits. */
  payload: Payload;
}

/** Finds people, groups and messages among what the user may read. */
export const search: Routes = (api, { store }) => {
  api.post('/search/global', long, async ({ uid, body }) => {
    const fields = new Fields<Requests['search/global']>(body);
    // One pattern serves all texts: though it is global, `replace` starts it from the beginning
    // each time.
    const hits = hitsOf(fields.text('keyword', '', 1_000));
    const types = fields.any('content_type');
    // A limit of 0 becomes 1, and 500 becomes 20.
    const limit = Math.min(Math.max(1, fields.int('limit', 20)), LARGEST_PAGE);
    // Pages count from 1: page 3 with a limit of 20 starts at 40.
    const start = (Math.max(1, fields.int('page', 1)) - 1) * limit;
    const chat = fields.has('channel_id') ? chatIn(store, uid, fields) : undefined;
    // Without a keyword one chat lists all it has.
    if (!hits && !chat) return { friends: [], groups: [], messages: [] };

    const chats = chat ? [chat] : [...store.chatsOf(uid)].filter((one) => store.takesPart(uid, one));
    const wanted = Array.isArray(types) ? types : [];
    let found: Found[] = [];
    for (const one of chats) {
      // What is hidden lies at the start of a chat: a value of 3 skips the first three messages.
      for (const message of store.messagesOf(one).slice(hiddenUpTo(store, uid, one))) {
        // Waits only when there is something to wait for, as a pause at each message would slow
        // long scans.
        const others = takeTurns(uid);
        if (others) await others;
        const hit = find(uid, message, wanted, hits);
        if (hit) found.push(hit);
        // Sorting all hits at once would hold everybody up, too.
        if (found.length > 2 * (start + limit) + 1_000) found = newest(found, start + limit);
      }
    }
    // Hits were gathered chat by chat, so they need this last sort before the page is cut.
    const messages = newest(found, start + limit)
      .slice(start)
      .map(({ message, payload }) => ({
        message_idstr: message.id,
        message_seq: message.seq,
        from_uid: message.from,
        timestamp: message.at,
        channel: channelOf(uid, message.channel),
        payload,
      }));
    if (!hits || fields.int('only_message', 0)) return { friends: [], groups: [], messages };

    const friends = [...store.relationsOf(uid)]
      .filter(({ friend, black }) => friend && !black)
      .map(({ other }) => channelKey(uid, other, ChannelTypePerson));
    // Filtered for groups that are gone before `groupKey`, as `takesPart` wants the channel's key
    // and not the number.
    const groups = [...store.groupsOf(uid)]
      .filter((no) => !store.groups.get(no)?.gone)
      .map(groupKey)
      .filter((one) => store.takesPart(uid, one));
    const byName = (channels: string[]) => channels.flatMap((one) => named(channelOf(uid, one), hits));
    return { friends: byName(friends), groups: byName(groups), messages };
  });

  function find(uid: string, message: StoredMessage, types: unknown[], hits?: RegExp): Found | undefined {
    // An edited message is searched by its new content; the words it had before no longer match.
    const { revoke, content_edit: payload = message.payload } = store.extras.get(message.id) ?? {};
    if (revoke || (types.length && !types.includes(payload.type))) return undefined;
    const field = WORDS[payload.type] ?? '';
    const words = payload[field];
    const marked = typeof words === 'string' ? mark(words, hits) : undefined;
    // An undefined `marked` is a miss only if there is a keyword. Without one, a picture has no
    // words to mark and still belongs in the list.
    if ((hits && marked === undefined) || isDeleted(store, uid, message)) return undefined;
    // A copy, because the stored payload must stay without marks.
    return { message, payload: marked === undefined ? payload : { ...payload, [field]: marked } };
  }

  function channelOf(uid: string, channel: string) {
    const id = channelID(uid, channel);
    const group = groupOfChannel(channel) !== undefined;
    // The remark is the asker's own: for a group it comes from their side of the chat, for a
    // person from their relation.
    const name = (group ? store.groups.get(id) : store.users.get(id))?.name ?? '';
    const remark = (group ? store.side(uid, channel) : store.relation(uid, id))?.remark ?? '';
    return {
      channel_id: id,
      channel_type: channelType(channel),
      channel_name: mark(name)!,
      channel_remark: mark(remark)!,
    };
  }
};

function newest(found: Found[], count: number): Found[] {
  // Sorts the given array in place. Messages of the same time go by id, the larger first, so that
  // pages don't shift between requests.
  return found
    .sort(({ message: a }, { message: b }) => b.at - a.at || (a.id < b.id ? 1 : -1))
    .slice(0, count);
}

/** The channel with marks in its names, if one of them is a hit. */
function named<T extends { channel_name: string; channel_remark: string }>(channel: T, hits: RegExp): T[] {
  // One hit is enough, and the other name then stays plain: 剪辑 marks the remark 剪辑师 and leaves the
  // name 小满 as it is.
  const name = mark(channel.channel_name, hits);
  const remark = mark(channel.channel_remark, hits);
  if (name === undefined && remark === undefined) return [];
  const { channel_name, channel_remark } = channel;
  return [{ ...channel, channel_name: name ?? channel_name, channel_remark: remark ?? channel_remark }];
}
