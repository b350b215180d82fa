/*
 * Drives the contact sync and the label calls over HTTP as one logged-in person, against a service
 * that both cases share. It is started once and stopped after the last case, so people removed or
 * blocked in the first case are still so in the second. The sync case reads the whole list,
 * changes some entries and reads on from the last version it saw.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';

let service: TestService;
let a: Peer;
beforeAll(async () => {
  service = await startTestService();
  a = await service.login('知夏');
});
afterAll(() => service.stop());

interface Contact {
  name: string;
  follow: number;
  status: number;
  is_deleted: number;
  version: number;
}

it('contacts come by version; who has left comes once more, and never in a sync from the start', async () => {
  const sync = async (query: string): Promise<Contact[]> =>
    (await a.ask('GET', `friend/sync?api_version=1&${query}`)).body;
  const all = await sync('version=');
  expect(all).toHaveLength(9);
  // The second map makes a fresh array, and sort works in place on that one. Sorting the received
  // array itself would make the comparison hold for every order.
  expect(all.map(({ version }) => version)).toEqual(all.map(({ version }) => version).sort((x, y) => x - y));

  await a.ask('DELETE', 'friends/u_1003');
  await a.ask('POST', 'user/blacklist/u_1004');
  await a.ask('POST', 'user/blacklist/u_1011');
  await a.ask('DELETE', 'user/blacklist/u_1011');
  await a.ask('PUT', 'friend/remark', { uid: 'u_1012', remark: '群里的陆沉' });
  const state = ({ name, follow, status, is_deleted }: Contact) => [name, follow, status, is_deleted];
  // Four people were touched and three come back: the remark for u_1012 brings no entry. Blocking
  // keeps the contact with status 2, while blocking and releasing u_1011 ends as a deleted entry.
  expect((await sync(`version=${all.at(-1)!.version}`)).map(state)).toEqual([
    ['南栖', 0, 1, 1],
    ['阿鹿', 1, 2, 0],
    ['半夏', 0, 1, 1],
  ]);
  expect((await sync('version=0')).map(({ name }) => name)).not.toContain('南栖');
  expect((await sync(`keyword=${encodeURIComponent('八点')}`)).map(state)).toEqual([['阿鹿', 1, 2, 0]]);
});

it('a label is changed by who has its newest version, and its groups stay unless they are named', async () => {
  const other = await service.login('顾北');
  const { id, version } = (
    await a.ask('POST', 'label', { name: ' 主持 ', member_uids: ['u_1005', 'x'], group_ids: ['g_700501'] })
  ).body;
  const put = (fields: object, peer = a) =>
    peer.ask('PUT', `label/${id}`, { name: '主持', member_uids: [], ...fields });
  expect((await put({ version })).status).toBe(200);
  // The update before used up this version, so the same number is now refused, and the group it
  // would have taken away is still listed below.
  expect((await put({ version, group_ids: [] })).status).toBe(409);
  expect((await put({}, other)).status).toBe(400);
  expect((await a.ask('GET', 'label')).body).toMatchObject([
    {
      name: '主持',
      members: [],
      groups: [{ group_no: 'g_700501', group_name: '声音练习室' }],
      group_count: 1,
    },
  ]);
  expect((await other.ask('GET', 'label')).body).toEqual([]);
  await other.ask('DELETE', `label/${id}`);
  // The reply to the other person's delete isn't looked at; that the label is still here shows it
  // had no effect.
  expect((await a.ask('GET', 'label')).body).toHaveLength(1);
  await a.ask('DELETE', `label/${id}`);
  expect((await a.ask('GET', 'label')).body).toEqual([]);
  const stranger = await service.login('半夏');
  await stranger.ask('POST', 'label', { name: '别人的', member_uids: [], group_ids: ['g_902118'] });
  expect((await stranger.ask('GET', 'label')).body).toMatchObject([{ groups: [], group_count: 0 }]);
});
