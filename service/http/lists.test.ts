/*
 * Checks the lists that the HTTP interface gives out: group members, favourites, hall groups and
 * stickers. All tests share one running service with its sample data and two connected people, of
 * whom one belongs to the group used here and the other serves as the outsider or as a second
 * owner of data. What a test changes stays for those after it, so the order counts wherever two of
 * them touch the same group or list.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';

let service: TestService;
let a: Peer;
let stranger: Peer;
beforeAll(async () => {
  service = await startTestService();
  a = await service.connect('知夏');
  stranger = await service.connect('半夏');
});
afterAll(() => service.stop());

it('members come owner first, by page and by name, and by version after a first sync', async () => {
  const group = 'groups/g_880214';
  const names = async (query: string) =>
    (await a.ask('GET', `${group}/members?${query}`)).body.map(({ name }: { name: string }) => name);
  expect(await names('page=1&limit=4')).toEqual(['顾北', '知夏', '南栖', '阿鹿']);
  expect(await names('page=2&limit=4')).toEqual(['小满', '江晚', '沈星野', '白榆']);
  expect(await names(`page=1&limit=9&keyword=${encodeURIComponent('星')}`)).toEqual(['沈星野']);

  // Version 0 stands for a first sync and brings all ten members. Asking again with the version of
  // the last row brings none, so a client can go on from the highest version it has seen.
  const all = (await a.ask('GET', `${group}/membersync?version=0&limit=10000`)).body;
  expect(all).toHaveLength(10);
  expect(all[0]).toMatchObject({ uid: 'u_1002', role: 1, status: 1, is_deleted: 0, invite_uid: '' });
  expect(all[1].created_at).toMatch(/^\d{4}-\d\d-\d\d /);
  const last = all.at(-1).version;
  expect((await a.ask('GET', `${group}/membersync?version=${last}`)).body).toEqual([]);
});

it('the code for a friend request shows only where friends may be made', async () => {
  const profile = async (query = '') => (await a.ask('GET', `users/${stranger.uid}${query}`)).body;
  expect(await profile()).toMatchObject({ name: '半夏', follow: 0, vercode: '' });
  expect((await profile('?group_no=g_880214')).vercode).not.toBe('');
  // The same profile is asked for before and after, so only this setting can have emptied the
  // code. The member list must hide it too, or it could be taken from there.
  await a.ask('PUT', 'groups/g_880214/setting', { forbidden_add_friend: 1 });
  expect((await profile('?group_no=g_880214')).vercode).toBe('');
  const members = (await a.ask('GET', 'groups/g_880214/membersync?version=0')).body;
  expect(new Set(members.map(({ vercode }: { vercode: string }) => vercode))).toEqual(new Set(['']));
  await stranger.command('memberUpdate');
});

it('favourites are kept, found, marked as used and dropped, each user’s for themselves', async () => {
  // The key is chosen by the client and names the favourite in later calls. One of them holds a
  // slash, which has to be written as %2F in a path to stay a single segment.
  const keep = (key: string, type: number, payload: object) =>
    stranger.ask('POST', 'favorites', { unique_key: key, type, payload, author_name: '南栖' });
  await keep('k/1', 1, { content: '麦克风往后一拳' });
  await keep('k2', 1, { content: 'www.example.com' });
  await keep('k3', 4, { url: 'file/a.amr' });
  // What somebody else has written may hold anything.
  await keep('k4', 11, { title: { toString: 1 }, msgs: [] });
  const find = async (query: string) =>
    (await stranger.ask('GET', `favorites?${query}`)).body.items.map(
      (one: { unique_key: string }) => one.unique_key,
    );
  expect(await find('kinds=link')).toEqual(['k2']);
  expect(await find(`keyword=${encodeURIComponent('一拳')}`)).toEqual(['k/1']);
  // Keeping something doesn't count as using it: the recent list stays empty until the use call.
  expect(await find('recent=1')).toEqual([]);
  await stranger.ask('POST', 'favorites/k%2F1/use');
  expect(await find('recent=1')).toEqual(['k/1']);
  // Keeping it again brings it to the top, and it stays among those used lately.
  await keep('k/1', 1, { content: '麦克风往后一拳' });
  expect(await find('recent=1')).toEqual(['k/1']);
  const first = (await stranger.ask('GET', 'favorites?limit=2')).body;
  // Four favourites are kept, as keeping k/1 twice adds no second row. A limit of 2 therefore
  // gives two and has_more, and the cursor leads to the other two.
  expect([first.items[0].unique_key, first.items.length, first.has_more]).toEqual(['k/1', 2, true]);
  expect(await find(`limit=2&cursor=${first.next_cursor}`)).toHaveLength(2);
  // A key reaches only the caller's own favourites, so this fails, and the owner can still delete
  // the entry afterwards.
  expect((await a.ask('DELETE', 'favorites/k2')).status).toBe(400);
  expect((await stranger.ask('DELETE', 'favorites/k2')).status).toBe(200);
  expect(await find('kinds=link')).toEqual([]);
});

it('hall favourites need a membership and put the newest first', async () => {
  const list = async () =>
    (await a.ask('GET', 'hall/favorite-groups')).body.items.map((one: { group_no: string }) => one.group_no);
  const added = (await a.ask('PUT', 'hall/favorite-groups/g_880214')).body;
  expect(added).toMatchObject({ group_no: 'g_880214', name: '苍屿公会 · 运营群' });
  expect((await list())[0]).toBe('g_880214');
  await a.ask('DELETE', 'hall/favorite-groups/g_880214');
  expect(await list()).not.toContain('g_880214');
  // This group is one the caller doesn't belong to, so it is refused instead of being added.
  expect((await stranger.ask('PUT', 'hall/favorite-groups/g_902118')).status).toBe(400);
});

it('a sticker set from the store brings animations that can be read', async () => {
  const statuses = async () =>
    (await a.ask('GET', 'sticker/store?page_index=1&page_size=100')).body.map(
      ({ status }: { status: number }) => status,
    );
  // Status 1 marks a set the person already has. Adding the second one turns [1, 0] into [1, 1].
  expect(await statuses()).toEqual([1, 0]);
  await a.ask('POST', 'sticker/user/tea');
  expect(await statuses()).toEqual([1, 1]);
  const [, tea] = (await a.ask('GET', 'sticker/user/category')).body;
  const { list } = (await a.ask('GET', `sticker/user/sticker?category=${tea.category}`)).body;
  // The files are fetched without a token, as an image element in a page would do it.
  for (const path of [tea.cover, ...list.map((one: { path: string }) => one.path)]) {
    expect((await fetch(`${service.address}/api/v1/${path}`)).status, path).toBe(200);
  }
});
