/*
 * Serves a user's list of chats and what the user has left in each: draft, reading position,
 * unread count, closing. All of that lies in the side, a record per user and chat, so a write here
 * changes nothing for the others in the chat. Each write finds its channel through listedChat,
 * changes the side and then sends a command to the user's own uid, so that their other pages can
 * follow.
 */
import type { Requests } from '../../../src/im/requests.ts';
import { ChannelTypeGroup } from '../../../src/im/wire.ts';
import { channelID, channelType } from '../../store/channels.ts';
import { listedChats, unreadCount } from '../../store/chats.ts';
import { listedChat } from '../access.ts';
import { Fields } from '../fields.ts';
import { lastWords, long, type Routes } from '../server.ts';
import { conversationExtraView, groupView, messageView, personView } from '../views.ts';

/** Whatever somebody has pasted: it is theirs alone, and cut down only when it is sent. */
const LONGEST_DRAFT = 300_000;

export const conversations: Routes = (api, service) => {
  const { store, events } = service;

  api.post('/conversation/sync', long, async ({ uid }) => {
    const chats = listedChats(store, uid);
    // The same chats are split by kind, because people and groups go out as two lists with
    // different views.
    const ids = (group: boolean) =>
      chats
        .filter(({ channel }) => (channelType(channel) === ChannelTypeGroup) === group)
        .map(({ channel }) => channelID(uid, channel));
    return {
      conversations: chats.map(({ channel, at, recent }) => {
        const side = store.side(uid, channel);
        return {
          channel_id: channelID(uid, channel),
          channel_type: channelType(channel),
          unread: unreadCount(store, uid, channel),
          timestamp: at,
          stick: side.top ?? 0,
          top: side.top ?? 0,
          mute: side.mute ?? 0,
          // Pages ask for one, and each may be large.
          recents: recent ? [messageView(service, uid, recent)] : [],
          ...(side.extra_version ? { extra: conversationExtraView(side) } : {}),
        };
      }),
      users: ids(false).map((id) => personView(service, uid, id)),
      groups: ids(true).map((id) => groupView(service, uid, store.groups.get(id)!)),
    };
  });

  api.post('/conversation/extra/sync', async ({ uid, body }) => {
    const version = new Fields<Requests['conversation/extra/sync']>(body).int('version', 0);
    // A side without an extra counts as version 0 and is left out even when the page starts from
    // 0. In ascending order a page can go on from the last one: after 5 and 9, asking from 5
    // brings only 9.
    return [...store.sidesOf(uid)]
      .filter(({ extra_version = 0 }) => extra_version > version)
      .sort((a, b) => a.extra_version! - b.extra_version!)
      .map(conversationExtraView);
  });

  type OfChat = { Params: { id: string; type: string } };
  api.post<OfChat>('/conversations/:id/:type/extra', lastWords, async (request) => {
    const { uid, params, body } = request;
    const channel = listedChat(store, uid, params.id, Number(params.type));
    const fields = new Fields<Requests['conversations/:id/:type/extra']>(body);
    // Read raw, so that fractions are rounded instead: 12.6 becomes 13, and what is no finite
    // number, such as a missing value or a text, becomes 0.
    const offset = fields.any('keep_offset_y');
    // Writes the extra as a whole: a field that the request leaves out falls back to 0 or to no
    // text, so leaving out the draft clears it. The new version is what lets the extra sync
    // deliver this change.
    const side = store.changeSide(uid, channel, {
      browse_to: fields.int('browse_to', 0),
      keep_message_seq: fields.int('keep_message_seq', 0),
      keep_offset_y: Number.isFinite(offset) ? Math.round(offset as number) : 0,
      draft: fields.text('draft', '', LONGEST_DRAFT),
      extra_version: store.next(),
    });
    events.command({ uids: [uid] }, { channel, cmd: 'syncConversationExtra' });
    return { version: side.extra_version };
  });

  api.put('/coversation/clearUnread', lastWords, async ({ uid, body }) => {
    const fields = new Fields<Requests['coversation/clearUnread']>(body);
    const channel = listedChat(store, uid, fields.text('channel_id'), fields.int('channel_type'));
    const unread = Math.max(0, fields.int('unread', 0));
    // Both are stored, since a page may ask for a count above 0: with a last message 40 and
    // `unread` 3, reading stands at 40 and the count at 3.
    store.changeSide(uid, channel, { read_seq: store.lastSeq(channel), unread });
    events.command({ uids: [uid] }, { channel, cmd: 'unreadClear', param: { unread } });
    return {};
  });

  api.delete<OfChat>('/conversations/:id/:type', async ({ uid, params }) => {
    const channel = listedChat(store, uid, params.id, Number(params.type));
    const seq = store.lastSeq(channel);
    // No message is deleted: the user's side remembers up to where the chat was closed, and counts
    // all of it as read.
    store.changeSide(uid, channel, { closed_seq: seq, read_seq: seq, unread: 0 });
    events.command({ uids: [uid] }, { channel, from: uid, cmd: 'conversationDeleted' });
    return {};
  });
};
