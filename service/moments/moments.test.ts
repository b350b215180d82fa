/*
 * Starts one test service with six connected people and checks who may see a moment, who hears of
 * what happens to it and whose uploads it may show. The service and the connections serve all the
 * tests, so what one test does stays for the next. The second ends a friendship that the first
 * relies on, and the last cuts a connection that the others need, so their order matters. Replies
 * are checked directly, while news arrives as commands of its own, for which the tests wait with
 * `until`.
 */
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it, test } from 'vitest';
import type { MomentCommand, MomentWire } from '../../src/cymoments/model/wire.ts';
import { type SeedName, uidOf } from '../seed/people.ts';
import { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';

let service: TestService;
/**
 * The first is the author of every moment published here, the other five are the viewers. 半夏
 * stands in no list of readers below, not even for a public moment.
 */
const people = ['顾北', '南栖', '阿鹿', '半夏', '小满', '白榆'] as const;
const peers = {} as Record<(typeof people)[number], Peer>;
beforeAll(async () => {
  service = await startTestService();
  for (const name of people) peers[name] = await service.connect(name);
  // Friends of the author: one has blocked him, the other is blocked by him.
  await peers.小满.ask('POST', `user/blacklist/${peers.顾北.uid}`);
  await peers.顾北.ask('POST', `user/blacklist/${peers.白榆.uid}`);
});
afterAll(() => service.stop());

/**
 * The service's message goes along to `expect`, so that a refused publication shows its reason.
 */
const publish = async (fields: object) => {
  const { status, body } = await peers.顾北.ask('POST', 'moments', { text: '你好', ...fields });
  expect(status, body.msg).toBe(200);
  return body.moment_no as string;
};
const news = (peer: Peer) => peer.commands('momentMsg').map(({ payload }) => payload.param as MomentCommand);
const actions = (peer: Peer) => news(peer).map(({ action }) => action);
const presences = (peer: Peer) => peer.commands('onlineStatus').length;

// Each row holds the privacy type, the people it names and those who may read. Of the two who read
// a public moment, naming 南栖 leaves 南栖 with `internal` and 阿鹿 with `prohibit`.
it.each<[string, SeedName[], SeedName[]]>([
  ['public', [], ['南栖', '阿鹿']],
  ['private', [], []],
  ['internal', ['南栖'], ['南栖']],
  ['prohibit', ['南栖'], ['阿鹿']],
])('a moment that is %s for or against %j is there for %j only', async (privacy_type, range, readers) => {
  const no = await publish({ privacy_type, privacy_uids: range.map(uidOf) });
  for (const name of people.slice(1)) {
    const peer = peers[name];
    const sees = readers.includes(name);
    const lists = ['moments?page_index=1&page_size=20', `moment/attachment?uid=${peers.顾北.uid}`];
    for (const path of lists) {
      const found = (await peer.ask<MomentWire[]>('GET', path)).body.find((one) => one.moment_no === no);
      expect(!!found, `${name} ${path}`).toBe(sees);
      // Even a reader gets both lists empty: whom the author chose or reminded is shown to the
      // author alone.
      if (found) expect([found.privacy_uids, found.remind_uids]).toEqual([[], []]);
    }
    const requests = [
      await peer.ask('GET', `moments/${no}`),
      await peer.ask('PUT', `moments/${no}/like`),
      await peer.ask('POST', `moments/${no}/comments`, { content: '好' }),
    ];
    expect(requests.map(({ status }) => status)).toEqual(Array(3).fill(sees ? 200 : 404));
  }
});

test('those concerned hear of likes, answers and what is taken back; a friend who is none any more hears nothing', async () => {
  const no = await publish({ remind_uids: [peers.阿鹿.uid] });
  await peers.阿鹿.until(() => actions(peers.阿鹿).at(-1) === 'remind');
  const { id } = (await peers.阿鹿.ask('POST', `moments/${no}/comments`, { content: '在' })).body;
  // The second like finds the first one's row and sends no news, so the author's list below has
  // `like` only once.
  for (let turn = 0; turn < 2; turn += 1) await peers.南栖.ask('PUT', `moments/${no}/like`);
  // The forged name and uid must have no effect: the service takes the person answered from the
  // comment with this id, which is 阿鹿's.
  const reply = { content: '我也在', reply_comment_id: id, reply_uid: 'u_forged', reply_name: 'forged' };
  const answer = (await peers.南栖.ask('POST', `moments/${no}/comments`, reply)).body.id;
  await peers.阿鹿.until(() => actions(peers.阿鹿).at(-1) === 'comment');
  expect(news(peers.阿鹿).at(-1)).toMatchObject({
    uid: peers.南栖.uid,
    name: '南栖',
    moment_no: no,
    comment: '我也在',
    reply_name: '阿鹿',
  });
  expect((await peers.阿鹿.ask('DELETE', `moments/${no}/comments/${answer}`)).status).toBe(403);
  await peers.南栖.ask('DELETE', `moments/${no}/comments/${answer}`);
  await peers.顾北.until(() => actions(peers.顾北).at(-1) === 'delete_comment');
  // Nobody is told of their own doings, so the author's last four are 阿鹿's comment, the single
  // like, 南栖's answer and its removal.
  expect(actions(peers.顾北).slice(-4)).toEqual(['comment', 'like', 'comment', 'delete_comment']);

  await peers.阿鹿.ask('DELETE', `friends/${peers.顾北.uid}`);
  expect((await peers.顾北.ask('GET', `moments/${no}`)).status).toBe(200);
  expect((await peers.阿鹿.ask('GET', `moments/${no}`)).status).toBe(404);
  expect((await peers.南栖.ask('DELETE', `moments/${no}`)).status).toBe(403);
  expect((await peers.顾北.ask('DELETE', `moments/${no}`)).status).toBe(200);
  await peers.南栖.until(() => actions(peers.南栖).at(-1) === 'delete');
  expect(news(peers.南栖).at(-1)).toMatchObject({ moment_no: no, content: { moment_content: '', imgs: [] } });
  // Looked at only once 南栖 has heard of the removal; earlier the list would lack it in any case.
  expect(actions(peers.阿鹿)).not.toContain('delete');
});

/**
 * Takes two steps: the first asks for an address with the type and the wished path, the second
 * posts the picture there. A refusal in the first step comes back without a path, and nothing is
 * posted.
 */
async function upload(peer: Peer, type: string, path: string): Promise<{ status: number; path?: string }> {
  const query = new URLSearchParams({ type, path });
  const { status, body } = await peer.ask('GET', `file/upload?${query}`);
  if (status !== 200) return { status };
  const form = new FormData();
  const picture = fileURLToPath(new URL('../seed/files/tea.jpg', import.meta.url));
  form.append('file', new Blob([readFileSync(picture)]));
  const reply = await fetch(body.url, { method: 'POST', body: form });
  return { status: reply.status, path: (await reply.json()).path };
}

test('only own uploads are published, and a cover is there at once for everybody', async () => {
  const { 顾北: author, 南栖: other } = peers;
  const own = (name: string) => `/dynamic/${author.uid}/${name}@10x10`;
  for (const path of [`/dynamic/${other.uid}/a.jpg`, own('../a.jpg'), own('a\n.jpg')]) {
    expect((await upload(author, 'moment', path)).status).toBe(400);
  }
  const { path } = await upload(author, 'moment', own('a.jpg'));
  expect(path).toMatch(/^file\/preview\/moment\/[\da-f]{32}\.jpg$/);
  // The file exists, but its record names the author as the one who uploaded it, so 南栖 can't
  // publish it.
  const stolen = await other.ask('POST', 'moments', { imgs: [path] });
  expect(stolen.status).toBe(400);
  const no = await publish({ imgs: [path, path] });
  expect((await other.ask('GET', `moments/${no}`)).body.imgs).toEqual([path, path]);
  expect((await other.ask('POST', 'moments', { text: '\t' })).body.code).toBe('MOMENTS_CONTENT_REQUIRED');

  const cover = () => fetch(`${service.address}/api/v1/moment/cover?uid=${author.uid}`);
  expect((await cover()).status).toBe(404);
  await upload(author, 'momentcover', '');
  const shown = await cover();
  expect([shown.status, shown.headers.get('content-type')]).toEqual([200, 'image/jpeg']);
});

test('who was away hears of the moments that are still there at the next start, once', async () => {
  const { 顾北: author, 南栖: reader } = peers;
  const leave = async (peer: Peer) => {
    // Counted before the cut, or the notice could slip in uncounted and the wait would never end.
    const before = presences(author);
    peer.cut();
    await author.until(() => presences(author) > before);
  };
  await leave(reader);
  const no = await publish({});
  await author.ask('DELETE', `moments/${await publish({})}`);
  // The first return brings the one moment that is left, the second brings none, since it has been
  // told already.
  for (const missed of [[no], []]) {
    const page = new Peer(service.address, reader.uid, reader.token);
    await page.connect();
    // Its acknowledgement comes after whatever the connection brought.
    await page.send(author.uid, 1, '来了');
    const told = news(page).filter(({ action }) => action !== 'delete');
    expect(told.map(({ moment_no }) => moment_no)).toEqual(missed);
    await leave(page);
  }
});
