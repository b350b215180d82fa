import type { Requests } from '../../../src/im/requests.ts';
import { type Payload, PullMode, Reason, ReminderType } from '../../../src/im/wire.ts';
import { isServiceOnly } from '../../im/contentTypes.ts';
import { audienceOf } from '../../im/Events.ts';
import { BUNDLE, isTooLarge, truePayload } from '../../im/payloads.ts';
import { prohibitedWords } from '../../seed/prohibitedWords.ts';
import { groupOfChannel } from '../../store/channels.ts';
import { hiddenUpTo, unreadCount } from '../../store/chats.ts';
import type { StoredMessage } from '../../store/records.ts';
import { chatIn, listedChat } from '../access.ts';
import { Fields, list } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import { lastWords, long, type Routes } from '../server.ts';
import { Tries } from '../Tries.ts';
import { extraView, messageView, reminderView } from '../views.ts';
import { REVOKE_SECONDS } from './common.ts';

/** Each may be a bundle of 1 MB, and nobody else is answered while a page is put together. */
const LARGEST_PAGE = 50;
const MOST_EXTRAS = 100;
/** Of one person in a minute: the pages of a whole hall ask for each. */
const MOST_EDITS = 20;

export const messages: Routes = (api, service) => {
  const { store, events, clock, chat, effort } = service;
  const edits = new Tries(clock, MOST_EDITS, 60_000);

  /** The message that a request names, if `uid` can see it. */
  function messageIn(uid: string, channel: string, id: string): StoredMessage {
    const message = store.messageByID(id);
    if (message?.channel !== channel || message.seq <= hiddenUpTo(store, uid, channel)) {
      throw new Refusal('消息不存在');
    }
    return message;
  }

  /**
   * One page. The start belongs to it in both directions; messages that the user deleted come along marked,
   * since a short page means the last one.
   */
  api.post('/message/channel/sync', long, async ({ uid, body }) => {
    const fields = new Fields<Requests['message/channel/sync']>(body);
    const channel = chatIn(store, uid, fields);
    const limit = Math.min(Math.max(1, fields.int('limit', 15)), LARGEST_PAGE);
    const start = Math.max(0, fields.int('start_message_seq', 0));
    const end = Math.max(0, fields.int('end_message_seq', 0));
    const all = store.messagesOf(channel);
    const oldest = hiddenUpTo(store, uid, channel) + 1;
    let first: number;
    let last: number;
    if (fields.int('pull_mode', PullMode.down) === PullMode.up) {
      first = Math.max(start, oldest);
      last = Math.min(all.length, first + limit - 1, end || all.length);
    } else {
      last = start ? Math.min(start, all.length) : all.length;
      first = Math.max(oldest, last - limit + 1, end);
    }
    return {
      start_message_seq: start,
      end_message_seq: end,
      messages: all.slice(first - 1, Math.max(first - 1, last)).map((one) => messageView(service, uid, one)),
    };
  });

  api.post('/message/extra/sync', long, async ({ uid, body }) => {
    const fields = new Fields<Requests['message/extra/sync']>(body);
    const channel = chatIn(store, uid, fields);
    const version = fields.int('extra_version', 0);
    const hidden = hiddenUpTo(store, uid, channel);
    return [...store.extrasOf(channel)]
      .filter((extra) => extra.version > version && extra.seq > hidden)
      .sort((a, b) => a.version - b.version)
      .slice(0, Math.min(fields.int('limit', MOST_EXTRAS), MOST_EXTRAS))
      .map((extra) => extraView(service, uid, store.messageByID(extra.id)!, extra));
  });

  api.post('/message/readed', lastWords, async ({ uid, body }) => {
    const fields = new Fields<Requests['message/readed']>(body);
    const channel = chatIn(store, uid, fields);
    const authors = new Set<string>();
    for (const id of fields.texts('message_ids')) {
      const message = store.messageByID(id);
      const key = `${id}/${uid}`;
      if (message?.channel !== channel || message.from === uid || store.reads.get(key)) continue;
      store.reads.put(key, { at: clock.seconds() });
      store.changeExtra(message, { readers: (store.extras.get(id)?.readers ?? 0) + 1 });
      authors.add(message.from);
    }
    if (authors.size) events.command({ uids: [uid, ...authors] }, { channel, cmd: 'syncMessageExtra' });
    return {};
  });

  /** Hides messages from this user only. */
  api.delete('/message', async ({ uid, body }) => {
    const chats = new Map<string, Set<number>>();
    for (const fields of list<Requests['message']>(body)) {
      const id = fields.text('message_id', '');
      if (!id || !fields.int('message_seq', 0)) continue;
      const channel = chatIn(store, uid, fields);
      const message = store.messageByID(id);
      if (message?.channel !== channel) continue;
      const deleted = chats.get(channel) ?? new Set(store.side(uid, channel).deleted);
      chats.set(channel, deleted.add(message.seq));
    }
    // One change a chat: each holds the whole list.
    for (const [channel, deleted] of chats) store.changeSide(uid, channel, { deleted: [...deleted] });
    return {};
  });

  api.post('/message/revoke', async ({ uid, query }) => {
    const fields = new Fields<Requests['message/revoke']>(query);
    const channel = chatIn(store, uid, fields);
    const message = messageIn(uid, channel, fields.text('message_id'));
    if (store.extras.get(message.id)?.revoke) return {};
    if (!mayRevoke(uid, message)) throw new Refusal('不能撤回这条消息');
    store.changeExtra(message, { revoke: 1, revoker: uid });
    const param = { message_id: message.id };
    events.command(audienceOf(channel), { channel, from: uid, cmd: 'messageRevoke', param });
    return {};
  });

  /** Owner and managers take back anything; everybody their own for a while, and a little longer for a slow click. */
  function mayRevoke(uid: string, { channel, from, at }: StoredMessage): boolean {
    const group = groupOfChannel(channel);
    if (group !== undefined && store.member(group, uid)?.role) return true;
    return from === uid && clock.seconds() - at <= REVOKE_SECONDS + 5;
  }

  api.post('/message/edit', async ({ uid, body }) => {
    const fields = new Fields<Requests['message/edit']>(body);
    const channel = chatIn(store, uid, fields);
    const message = messageIn(uid, channel, fields.text('message_id'));
    const edit = fields.any('content_edit');
    const content = (typeof edit === 'string' ? effort.read(uid, edit, parse) : edit) as Payload | undefined;
    const mine = message.from === uid && !store.extras.get(message.id)?.revoke;
    // Whoever was silenced would otherwise go on in what they have said before.
    const mayWrite = chat.mayWrite(uid, fields.text('channel_id'), fields.int('channel_type'));
    if (
      !mine ||
      mayWrite !== Reason.success ||
      !content ||
      !Number.isInteger(content.type) ||
      isServiceOnly(content.type) ||
      content.type === BUNDLE ||
      isTooLarge(content)
    ) {
      throw new Refusal('不能修改这条消息');
    }
    edits.count(uid);
    const { written } = store;
    store.changeExtra(message, {
      content_edit: truePayload(store, uid, channel, content),
      edited_at: clock.seconds(),
    });
    // A quote in it may be far larger than what came.
    service.sent.count(uid, store.written - written);
    events.command(audienceOf(channel), { channel, from: uid, cmd: 'syncMessageExtra' });
    return {};
  });

  /** Clears the history up to a message, for this user only. */
  api.post('/message/offset', async ({ uid, body }) => {
    const fields = new Fields<Requests['message/offset']>(body);
    const channel = listedChat(store, uid, fields.text('channel_id'), fields.int('channel_type'));
    const seq = Math.min(fields.int('message_seq'), store.lastSeq(channel));
    if (seq > (store.side(uid, channel).offset_seq ?? 0)) {
      store.changeSide(uid, channel, { offset_seq: seq });
      const unread = unreadCount(store, uid, channel);
      events.command({ uids: [uid] }, { channel, cmd: 'unreadClear', param: { unread, cleared_seq: seq } });
    }
    return {};
  });

  api.post('/message/reminder/sync', async ({ uid, body }) => {
    const fields = new Fields<Requests['message/reminder/sync']>(body);
    const version = fields.int('version', 0);
    return [...store.remindersOf(uid)]
      .filter((reminder) => reminder.version > version && (version || !reminder.done))
      .sort((a, b) => a.version - b.version)
      .slice(0, Math.min(fields.int('limit', 100), 100))
      .map(reminderView);
  });

  const finish = (uid: string, channel?: string) => {
    events.command({ uids: [uid] }, { channel, cmd: 'syncReminders' });
  };

  api.post('/message/reminder/done', lastWords, async ({ uid, body }) => {
    const ids = new Set(Array.isArray(body) ? body : []);
    const open = [...store.remindersOf(uid)].filter(({ id, done }) => ids.has(id) && !done);
    for (const { id } of open) store.reminders.patch(String(id), { done: 1, version: store.next() });
    if (open.length) finish(uid);
    return {};
  });

  api.post('/message/reminder/mentions/clear', async ({ uid, body }) => {
    const fields = new Fields<Requests['message/reminder/mentions/clear']>(body);
    const channel = chatIn(store, uid, fields);
    const seq = fields.int('up_to_message_seq');
    const cleared = [...store.remindersOf(uid)].filter(
      (one) =>
        one.channel === channel && one.reminder_type === ReminderType.mentionMe && one.message_seq <= seq,
    );
    const open = cleared.filter(({ done }) => !done);
    for (const { id } of open) store.reminders.patch(String(id), { done: 1, version: store.next() });
    if (open.length) finish(uid, channel);
    return {
      channel_id: fields.text('channel_id'),
      channel_type: fields.int('channel_type'),
      up_to_message_seq: seq,
      cleared_count: open.length,
      completed_ids: cleared.map(({ id }) => id),
      sync_pending: false,
    };
  });

  api.get('/message/prohibit_words/sync', async ({ query }) => {
    const version = new Fields(query).int('version', 0);
    return prohibitedWords
      .map((content, index) => ({ content, version: index + 1 }))
      .filter((word) => word.version > version);
  });
};

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
