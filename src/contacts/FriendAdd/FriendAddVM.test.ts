// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { CommonDataSourceAPI } from '../../base/Service/DataSource/DataSource';
import { ZRApp } from '../../base/Service/ZRApp';
import { FriendAddVM } from './FriendAddVM';

/**
 * Taken from the API's own signature, so the replies below stop compiling when its shape changes.
 */
type Reply = Awaited<ReturnType<CommonDataSourceAPI['searchUser']>>;
const searchUser = vi.fn<CommonDataSourceAPI['searchUser']>();
// Only searchUser is there, which the double cast lets through; a view model that called another
// method of this source would fail.
ZRApp.dataSource.commonDataSource = { searchUser } as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
const found: Reply = { exist: 1, data: { uid: 'a', vercode: 'v' } };

/**
 * Hands the promise back without waiting for it, so a test can act while the search is still under
 * way.
 */
function search(text: string): { vm: FriendAddVM; done: Promise<void> } {
  const vm = new FriendAddVM();
  vm.setKeyword(text);
  return { vm, done: vm.searchUser() };
}

test.each<[string, () => Promise<Reply>, result: string | undefined, isUnknown: boolean, error: string]>([
  ['somebody', async () => found, 'a', false, ''],
  ['nobody', async () => ({ exist: 0 }), undefined, true, ''],
  ['a user without a uid', async () => ({ exist: 1, data: { uid: '', vercode: '' } }), undefined, true, ''],
  ['a refusal', () => Promise.reject({ msg: '搜索太频繁' }), undefined, false, '搜索太频繁'],
  ['a failure without words', () => Promise.reject({}), undefined, false, '搜索失败，请重试'],
])('a search that gives %s', async (_, reply, result, isUnknown, error) => {
  // The reply is made only when the search asks for it, so a rejected promise doesn't exist before
  // there is somebody to handle it.
  searchUser.mockImplementationOnce(reply);
  const { vm, done } = search(' 660101 ');
  await done;
  // The spaces around the typed number are gone by the time it is sent.
  expect(searchUser).toHaveBeenLastCalledWith('660101');
  expect([vm.result?.uid, vm.isUnknown, vm.search.error, vm.search.loading]).toEqual([
    result,
    isUnknown,
    error,
    false,
  ]);
});

test('typing makes a search under way worthless', async () => {
  // A promise runs its executor at once, so after the next line answer settles the pending search
  // at a moment the test chooses.
  let answer = () => {};
  searchUser.mockReturnValueOnce(new Promise((resolve) => (answer = () => resolve(found))));
  const { vm, done } = search('66010');
  vm.setKeyword('660101');
  // The search has been dropped by the new text, though its answer is still to come.
  expect(vm.search.loading).toBe(false);
  answer();
  await done;
  // The late answer to 66010 must not appear under 660101.
  expect(vm.result).toBeUndefined();
});
