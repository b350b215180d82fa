/*
 * Tests the favourites service against a stubbed API client. Each test gets a new service, so its
 * cache and its listeners start empty, while the spies are shared and get their default replies
 * anew.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ZRApp } from '../Service/ZRApp';
import { HallFavoriteGroupService } from './HallFavoriteGroups';

const get = vi.spyOn(ZRApp.apiClient, 'get');
const put = vi.spyOn(ZRApp.apiClient, 'put');
const remove = vi.spyOn(ZRApp.apiClient, 'delete');
const record = (group_no: string) => ({ group_no, name: `群${group_no}` });
const numbers = (favorites?: { groupNo: string }[]) => favorites?.map(({ groupNo }) => groupNo);

let service: HallFavoriteGroupService;
beforeEach(() => {
  service = new HallFavoriteGroupService();
  ZRApp.loginInfo.uid = 'u1';
  // The entry without a number is dropped and the padded one is trimmed, so the list reads '1',
  // '2'.
  get.mockReset().mockResolvedValue({ items: [record('1'), {}, record(' 2 ')] });
  remove.mockReset().mockResolvedValue(undefined);
});

test('one request answers all who ask meanwhile; then the cache does, until forced', async () => {
  expect(service.snapshot()).toBeUndefined();
  // The forced call finds the first one's request under way and joins it.
  const lists = await Promise.all([service.list(), service.list(true)]);
  expect(lists.map(numbers)).toEqual([
    ['1', '2'],
    ['1', '2'],
  ]);
  // Callers get arrays of their own: shortening this one must leave the cache whole.
  lists[0].pop();
  expect(numbers(await service.list())).toEqual(['1', '2']);
  expect(get).toHaveBeenCalledTimes(1);
  get.mockResolvedValue({});
  expect(await service.list(true)).toEqual([]);
});

test('a failure reaches the caller, keeps the cache and is not kept itself', async () => {
  get.mockRejectedValueOnce({ msg: '忙' });
  await expect(service.list()).rejects.toEqual({ msg: '忙' });
  expect(service.snapshot()).toBeUndefined();
  expect(numbers(await service.list())).toEqual(['1', '2']);
});

test('a list for another account is not cached', async () => {
  // The request starts under 'u1'. The next `snapshot` sees 'u2' and raises the generation, so the
  // late reply reaches its caller but not the cache.
  const late = service.list();
  ZRApp.loginInfo.uid = 'u2';
  expect(service.snapshot()).toBeUndefined();
  await late;
  expect(service.snapshot()).toBeUndefined();
});

test('adding puts the group first, removing takes it away; everybody hears of it', async () => {
  const heard: unknown[] = [];
  const reported = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // This listener throws at each change; the one added after it must still hear.
  service.subscribe(() => {
    throw new Error('broken listener');
  });
  const stop = service.subscribe(({ groupNo, favorited }) => heard.push([groupNo, favorited]));
  await service.list();
  // '2' is in the cached list already, so adding moves it to the front instead of doubling it.
  put.mockResolvedValueOnce(record('2'));
  expect(await service.add('2')).toMatchObject({ groupNo: '2', name: '群2', avatar: '' });
  expect(numbers(service.snapshot())).toEqual(['2', '1']);
  await service.remove('a/b');
  expect(remove).toHaveBeenCalledWith('hall/favorite-groups/a%2Fb');
  await service.remove('2');
  expect(numbers(service.snapshot())).toEqual(['1']);
  stop();
  // Compared before the last removal, which the broken listener still gets and the stopped one
  // doesn't.
  expect(reported).toHaveBeenCalledTimes(heard.length);
  await service.remove('1');
  expect(heard).toEqual([
    ['2', true],
    ['a/b', false],
    ['2', false],
  ]);

  put.mockResolvedValueOnce({});
  await expect(service.add('3')).rejects.toThrow('排档收藏服务返回了无效群聊');
});
