/*
 * Checks the marking of hits by itself, then the search route against a running service. All tests
 * share that service and its people, so messages, remarks and settings from one test are still
 * there in the next, and keywords are chosen to match only what their own test sent.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';
import { hitsOf, mark } from './searchMarks.ts';

// The fourth case needs both passes of `mark`: taking out the inner mark turns `<ma<mark>rk>说`
// into `<mark>说`, and the second pass puts a space for the mark that came together. In the sixth
// nothing is left to match, and in the last the keyword is blank, so the text comes back merely
// stripped.
it.each([
  ['a.b aXb A.B', 'a.b', '<mark>a.b</mark> aXb <mark>A.B</mark>'],
  ['<img onerror=x>', 'img', '<<mark>img</mark> onerror=x>'],
  ['<mark>我</mark>说', '说', '我<mark>说</mark>'],
  ['<ma<mark>rk>说', '说', ' <mark>说</mark>'],
  ['没有', '有没', undefined],
  ['<mark>', 'mark', undefined],
  ['<mark>全部</mark>', ' ', '全部'],
])('in %s the keyword %s gives %s', (text, keyword, marked) => {
  expect(mark(text, hitsOf(keyword))).toBe(marked);
});

let service: TestService;
let a: Peer;
let b: Peer;
let outsider: Peer;
beforeAll(async () => {
  service = await startTestService();
  a = await service.connect('知夏');
  b = await service.connect('小满');
  outsider = await service.connect('陆沉');
});
afterAll(() => service.stop());

const group = { channel_id: 'g_700503', channel_type: 2 };
interface Reply {
  friends: { channel_name: string }[];
  groups: { channel_name: string; channel_id: string }[];
  messages: { message_seq: number; payload: { content: string } }[];
}
const find = async (peer: Peer, fields: object) =>
  (await peer.ask<Reply>('POST', 'search/global', fields)).body;
const texts = async (peer: Peer, fields: object) =>
  (await find(peer, fields)).messages.map(({ payload }) => payload.content);

it('pages hold the newest first, and only what the one who asks can still read', async () => {
  // Sent one after the other, so that the numbers follow the order of the messages.
  for (let count = 1; count <= 25; count += 1) await a.send(group.channel_id, 2, `暗号${count}`);
  const keyword = { keyword: ' 暗号 ' };
  expect((await texts(b, keyword)).slice(0, 2)).toEqual(['<mark>暗号</mark>25', '<mark>暗号</mark>24']);
  // 25 hits with 20 to a page leave 5.
  expect(await texts(b, { ...keyword, page: 2 })).toHaveLength(5);
  expect(await texts(outsider, keyword)).toEqual([]);
  // Searching everywhere just finds nothing for an outsider, but naming the group is refused.
  expect((await outsider.ask('POST', 'search/global', { ...keyword, ...group })).status).toBe(400);

  // `Reply` leaves out the id, which deleting and revoking need.
  const [last, second] = (await find(a, keyword)).messages as {
    message_seq: number;
    message_idstr?: string;
  }[];
  // Deleting 25 hides it from `a` alone, while revoking 24 takes it from everybody. So `a` now
  // starts at 23, and `b` still has 25 before it.
  await a.ask('DELETE', 'message', [
    { ...group, message_id: last!.message_idstr, message_seq: last!.message_seq },
  ]);
  await a.ask(
    'POST',
    `message/revoke?channel_id=g_700503&channel_type=2&message_id=${second!.message_idstr}`,
  );
  expect((await texts(a, keyword))[0]).toBe('<mark>暗号</mark>23');
  expect((await texts(b, keyword)).slice(0, 2)).toEqual(['<mark>暗号</mark>25', '<mark>暗号</mark>23']);
  // Hides all up to the revoked 24 for `b`, which leaves 25.
  await b.ask('POST', 'message/offset', { ...group, message_seq: second!.message_seq });
  expect(await texts(b, keyword)).toEqual(['<mark>暗号</mark>25']);
});

it('a member sees nothing from before joining while the history is closed', async () => {
  await a.send(group.channel_id, 2, '入群之前');
  // Must come before the newcomer joins. The keyword fits both messages, so only the closed
  // history can keep the first one out.
  await a.ask('PUT', 'groups/g_700503/setting', { allow_view_history_msg: 0 });
  const newcomer = await service.login('顾北');
  await a.ask('POST', 'groups/g_700503/members', { members: [newcomer.uid] });
  await a.send(group.channel_id, 2, '入群之后');
  expect(await texts(newcomer, { keyword: '入群之' })).toEqual(['<mark>入群之</mark>后']);
});

it('a chat lists all without a keyword, by type of content too; elsewhere a blank finds nothing', async () => {
  const chat = { channel_id: 'g_880214', channel_type: 2, only_message: 1 };
  // This one names no chat, so the blank keyword gives an empty reply.
  expect((await find(a, { keyword: ' ' })).messages).toEqual([]);
  // The chat has more to list, but 20 is the limit when none is sent.
  expect((await find(a, { ...chat, keyword: '' })).messages).toHaveLength(20);
  const types = async (content_type: number[]) =>
    (await find(a, { ...chat, content_type })).messages.map(
      ({ payload }) => (payload as { type?: number }).type,
    );
  expect(await types([2, 5])).toEqual([2, 5]);
  expect(await types([8])).toEqual([8, 8]);
});

it('people and groups are found by name and remark', async () => {
  // The remark is what `a` calls `b`, so it is `a` who finds it; the name has no hit and stays
  // unmarked.
  await a.ask('PUT', 'friend/remark', { uid: b.uid, remark: '剪辑师' });
  expect((await find(a, { keyword: '剪辑' })).friends).toEqual([
    { channel_id: b.uid, channel_type: 1, channel_name: '小满', channel_remark: '<mark>剪辑</mark>师' },
  ]);
  const { friends, groups } = await find(outsider, { keyword: '深夜' });
  expect([friends, groups.map(({ channel_name }) => channel_name)]).toEqual([
    [],
    ['月见厅 · <mark>深夜</mark>场'],
  ]);
});
