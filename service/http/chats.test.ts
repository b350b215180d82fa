/*
 * Takes chats, conversations, reminders and group settings through the HTTP interface, with `a`
 * and `b` connected to one service for the whole run. Requests go out by `ask`, messages by
 * `send`, and what the service pushes is read back by `command`. Nothing is reset between tests:
 * messages, settings and the advanced clock carry over, so several tests measure from a message
 * they sent themselves or from a count taken first. Where a third person is needed, the test
 * brings in its own `c`.
 */
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { PullMode } from '../../src/im/wire.ts';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';

let service: TestService;
let a: Peer;
let b: Peer;
beforeAll(async () => {
  service = await startTestService();
  a = await service.connect('知夏');
  b = await service.connect('顾北');
});
afterAll(() => service.stop());

const group = { channel_id: 'g_700503', channel_type: 2 };

interface Conversation {
  channel_id: string;
  unread: number;
  recents: { message_seq: number }[];
  extra?: { draft: string };
}

/**
 * `msg_count: 1` asks for one recent message, so `recents[0]` is the newest that this peer still
 * sees. The result is undefined when the chat isn't in the peer's list.
 */
async function conversation(peer: Peer, id: string): Promise<Conversation | undefined> {
  const { body } = await peer.ask<{ conversations: Conversation[] }>('POST', 'conversation/sync', {
    msg_count: 1,
  });
  return body.conversations.find(({ channel_id }) => channel_id === id);
}

async function page(peer: Peer, fields: object): Promise<{ message_seq: number; is_deleted: number }[]> {
  return (await peer.ask('POST', 'message/channel/sync', fields)).body.messages;
}

it('a chat is paged in both directions with its start, clears and deletes for one side only', async () => {
  const chat = { channel_id: b.uid, channel_type: 1 };
  const first = (await a.send(b.uid, 1, '0')).message_seq;
  // Each send is awaited, so that the numbers follow the order of the texts and the 40 messages
  // run from `first` to `first + 39`.
  for (let count = 1; count < 40; count += 1) await a.send(b.uid, 1, String(count));
  const last = first + 39;
  const seqs = async (fields: object) =>
    (await page(a, { ...chat, limit: 10, ...fields })).map(({ message_seq }) => message_seq);
  const run = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);

  expect(await seqs({ start_message_seq: 0 })).toEqual(run(last - 9, last));
  // The start belongs to the page in either direction, and both come in ascending order: ten down
  // from `first + 15` are `first + 6` to `first + 15`, ten up end at `first + 24`.
  expect(await seqs({ start_message_seq: first + 15, pull_mode: PullMode.down })).toEqual(
    run(first + 6, first + 15),
  );
  expect(await seqs({ start_message_seq: first + 15, pull_mode: PullMode.up })).toEqual(
    run(first + 15, first + 24),
  );
  expect(await seqs({ start_message_seq: last, pull_mode: PullMode.up })).toEqual([last]);
  expect(await seqs({ start_message_seq: last + 1, pull_mode: PullMode.up })).toEqual([]);

  const newest = await page(a, { ...chat, limit: 2 });
  await a.ask('DELETE', 'message', [
    { ...chat, ...newest[1] },
    { ...chat, message_id: '', message_seq: 1 },
  ]);
  // A deleted message stays in the page with its flag, but the conversation list passes over it,
  // so the newest there is `last - 1`.
  expect((await page(a, { ...chat, limit: 2 })).map(({ is_deleted }) => is_deleted)).toEqual([0, 1]);
  expect((await conversation(a, b.uid))?.recents[0]?.message_seq).toBe(last - 1);

  // The offset clears its own message too: after `last - 3` three remain, and a page upwards from
  // 1 begins at `last - 2`. The other side still gets its full 40.
  await a.ask('POST', 'message/offset', { ...chat, message_seq: last - 3 });
  expect(await seqs({ start_message_seq: 0 })).toEqual(run(last - 2, last));
  expect(await seqs({ start_message_seq: 1, pull_mode: PullMode.up })).toEqual(run(last - 2, last));
  expect(await page(b, { channel_id: a.uid, channel_type: 1, limit: 40 })).toHaveLength(40);
});

it('unread counts follow messages and what a page reports, on all its connections', async () => {
  const count = async () => (await conversation(b, a.uid))?.unread;
  const before = (await count()) ?? 0;
  await a.send(b.uid, 1, '新消息');
  expect(await count()).toBe(before + 1);
  await b.ask('PUT', 'coversation/clearUnread', { channel_id: a.uid, channel_type: 1, unread: 0 });
  expect((await b.command('unreadClear')).payload.param).toEqual({
    channel_id: a.uid,
    channel_type: 1,
    unread: 0,
  });
  await a.send(b.uid, 1, '又一条');
  // A page may report that some messages are still unread. The next message adds to that number: 3
  // + 1 = 4.
  await b.ask('PUT', 'coversation/clearUnread', { channel_id: a.uid, channel_type: 1, unread: 3 });
  const last = await a.send(b.uid, 1, '再一条');
  expect(await count()).toBe(4);
  // Takes the notice about the reported 3 out of the way, so that the next one read is that of the
  // offset.
  await b.command('unreadClear');
  const chat = { channel_id: a.uid, channel_type: 1 };
  await b.ask('POST', 'message/offset', { ...chat, message_seq: last.message_seq });
  expect((await b.command('unreadClear')).payload.param).toMatchObject({ unread: 0 });
  const { message_seq } = await a.send(b.uid, 1, '读到一半');
  await b.ask('PUT', 'coversation/clearUnread', { ...chat, unread: 1 });
  await b.command('unreadClear');
  await b.ask('POST', 'message/offset', { ...chat, message_seq });
  expect((await b.command('unreadClear')).payload.param).toMatchObject({ unread: 0 });
});

it('a deleted conversation comes back with the next message, a draft is kept for it meanwhile', async () => {
  await a.ask('DELETE', `conversations/${b.uid}/1`);
  expect((await a.command('conversationDeleted')).payload.param).toMatchObject({ channel_id: b.uid });
  // Saving a draft must not bring the deleted conversation back. The next message does, with the
  // unread count starting again at 1 and the draft still there.
  await a.ask('POST', `conversations/${b.uid}/1/extra`, { browse_to: 3, keep_offset_y: -2.5, draft: '半句' });
  await a.command('syncConversationExtra');
  expect(await conversation(a, b.uid)).toBeUndefined();
  await b.send(a.uid, 1, '人呢');
  expect(await conversation(a, b.uid)).toMatchObject({ unread: 1, extra: { draft: '半句' } });
});

it('a message is revoked by its sender in time or by a manager, and read and edited by those who may', async () => {
  const c = await service.connect('小满');
  const revoke = (peer: Peer, id: string) =>
    peer.ask(
      'POST',
      `message/revoke?channel_id=${group.channel_id}&channel_type=2&message_id=${id}&client_msg_no=x`,
    );
  const [early, late] = [await c.send(group.channel_id, 2, '早'), await c.send(group.channel_id, 2, '晚')];
  const edit = { ...group, message_id: early.message_id, content_edit: { type: 1, content: '更早' } };
  // A manager may revoke the message of somebody else, as `a` does below, but not edit it.
  expect((await a.ask('POST', 'message/edit', edit)).status).toBe(400);
  expect((await c.ask('POST', 'message/edit', edit)).status).toBe(200);
  // The doubled id, the unknown one and the second call must not add to the count: `a` remains one
  // reader.
  await a.ask('POST', 'message/readed', {
    ...group,
    message_ids: [early.message_id, early.message_id, 'none'],
  });
  await a.ask('POST', 'message/readed', { ...group, message_ids: [early.message_id] });
  const extras = await c.ask('POST', 'message/extra/sync', { ...group, extra_version: 0, limit: 100 });
  expect(extras.body).toMatchObject([
    { readed_count: 1, unread_count: 4, content_edit: { content: '更早' } },
  ]);

  // After five minutes the sender can no longer revoke, while a manager still can. The clock isn't
  // set back for later tests.
  service.control.advanceClock(5 * 60_000);
  expect((await revoke(c, late.message_id)).status).toBe(400);
  expect((await revoke(a, late.message_id)).status).toBe(200);
  const told = await c.command('messageRevoke');
  expect([told.from_uid, told.payload.param]).toEqual([a.uid, { ...group, message_id: late.message_id }]);
  const [message] = await page(c, { ...group, limit: 1 });
  expect(message).toMatchObject({ payload: { type: 1 }, message_extra: { revoke: 1, revoker: a.uid } });
});

it('a mention becomes a reminder, until it is done or cleared', async () => {
  const c = await service.connect('江晚');
  const mention = { type: 1, content: '@江晚 @所有人', mention: { uids: [c.uid, 'stranger'] } };
  const one = await a.send(group.channel_id, 2, mention);
  const two = await a.send(group.channel_id, 2, { ...mention, mention: { all: 1 } });
  await c.command('syncReminders');
  const sync = async (version: number) =>
    (await c.ask('POST', 'message/reminder/sync', { version, limit: 100 })).body;
  const open = await sync(0);
  expect(open).toMatchObject([
    { ...group, message_seq: one.message_seq },
    { message_seq: two.message_seq, done: 0 },
  ]);
  expect((await b.ask('POST', 'message/reminder/sync', { version: 0 })).body).toEqual([]);

  await c.ask('POST', 'message/reminder/done', [open[0].id]);
  // Finishing a reminder gives it a newer version than the second one has, so a sync from there
  // brings it once more, now as done. A sync from 0, as at the end, leaves out what is done.
  expect(await sync(open[1].version)).toMatchObject([{ id: open[0].id, done: 1 }]);
  // The first reminder is done already, so only one is newly cleared, while `completed_ids` names
  // both up to that message.
  const clear = await c.ask('POST', 'message/reminder/mentions/clear', {
    ...group,
    up_to_message_seq: two.message_seq,
  });
  expect(clear.body).toEqual({
    ...group,
    up_to_message_seq: two.message_seq,
    cleared_count: 1,
    completed_ids: [open[0].id, open[1].id],
    sync_pending: false,
  });
  expect(await sync(0)).toEqual([]);
});

it('of the mentions in a chat only the newest stay', async () => {
  const c = await service.connect('江晚');
  const mention = { type: 1, content: '@江晚', mention: { uids: [c.uid] } };
  for (let count = 0; count < 52; count += 1) await a.send(group.channel_id, 2, mention);
  const { body } = await c.ask('POST', 'message/reminder/sync', { version: 0 });
  expect(body).toHaveLength(50);
  // The first two of the 52 drop out, and the third to the last span 52 - 3 = 49, as nobody else
  // writes to the group meanwhile.
  expect(body.at(-1).message_seq - body[0].message_seq).toBe(49);
});

it('many messages deleted at once are one change of the log', async () => {
  const sent = [];
  for (let count = 0; count < 300; count += 1) sent.push(await a.send(a.uid, 1, '.'));
  const size = () => statSync(join(service.dataDir, 'state.jsonl')).size;
  const before = size();
  const chat = { channel_id: a.uid, channel_type: 1 };
  const named = sent.map(({ message_id, message_seq }) => ({ ...chat, message_id, message_seq }));
  expect((await a.ask('DELETE', 'message', named)).status).toBe(200);
  // 5,000 bytes for 300 messages is less than 17 each, too little for a record per message.
  expect(size() - before).toBeLessThan(5_000);
  expect((await page(a, { ...chat, limit: 300 })).every(({ is_deleted }) => is_deleted)).toBe(true);
});

it('settings of a chat are one user’s own, those of a group need a manager', async () => {
  const c = await service.connect('小满');
  const put = (peer: Peer, fields: object) => peer.ask('PUT', `groups/${group.channel_id}/setting`, fields);
  await put(c, { mute: 1 });
  await c.command('channelUpdate');
  const info = async (peer: Peer) => (await peer.ask('GET', `channels/${group.channel_id}/2`)).body;
  expect([(await info(c)).mute, (await info(a)).mute]).toEqual([1, 0]);
  expect((await put(c, { forbidden: 1 })).body.msg).toBe('只有群主和管理员可以操作');
  // No later test turns this off. They can still send to the group because they do so as `a`, whom
  // it doesn't silence.
  expect((await put(a, { forbidden: 1 })).status).toBe(200);
  expect([
    (await c.send(group.channel_id, 2, '?')).reason,
    (await a.send(group.channel_id, 2, '!')).reason,
  ]).toEqual([11, 1]);
  expect((await put(a, { nonsense: 1 })).status).toBe(400);
});

it('chats of others are closed to everybody else', async () => {
  const c = await service.login('陆沉');
  // The fourth request joins the uids of two others into one chat id. No user has such an id, so
  // it is refused like the group that `c` isn't in.
  const asked = await Promise.all([
    c.ask('POST', 'message/channel/sync', { ...group, limit: 10 }),
    c.ask('GET', `channels/${group.channel_id}/2`),
    c.ask('GET', `groups/${group.channel_id}/membersync?version=0`),
    c.ask('POST', 'message/channel/sync', { channel_id: `${a.uid},${b.uid}`, channel_type: 1 }),
    c.ask('PUT', 'coversation/clearUnread', { ...group, unread: 0 }),
    c.ask('GET', `users/${a.uid}/im`),
  ]);
  expect(asked.map(({ status }) => status)).toEqual([400, 400, 400, 400, 400, 400]);
  // A single uid means the chat between `c` and that person. It is open to `c` but empty, and what
  // `a` wrote to others doesn't show.
  expect(await page(c, { channel_id: a.uid, channel_type: 1 })).toEqual([]);
});

it('what all pages of a hall ask for, or lists that are read whole, can’t be made without an end', async () => {
  const { message_id } = await a.send(group.channel_id, 2, '一');
  const edit = { ...group, message_id, content_edit: { type: 1, content: '二' } };
  const changes = [
    [20, 'POST', 'message/edit', edit],
    [20, 'PUT', `groups/${group.channel_id}/members/${a.uid}`, { remark: '夏' }],
    [20, 'PUT', 'user/current', { name: '知夏' }],
    [50, 'POST', 'group/create', { members: [b.uid] }],
    [200, 'POST', 'label', { name: '熟人', member_uids: [], group_ids: [] }],
    [100, 'POST', 'moments', { text: '收工', privacy_type: 'private' }],
  ] as const;
  // Five more than allowed go out at once, so the limit must also hold for requests that overlap.
  // The count has to be exact: an earlier test that makes such a change as `a` may use up part of
  // it.
  for (const [most, method, path, body] of changes) {
    const replies = await Promise.all(Array.from({ length: most + 5 }, () => a.ask(method, path, body)));
    expect([path, replies.filter(({ status }) => status === 200).length]).toEqual([path, most]);
  }
  // Edits are limited by time, not for good: a minute later the same edit passes again.
  service.control.advanceClock(60_000);
  expect((await a.ask('POST', 'message/edit', edit)).status).toBe(200);
});
