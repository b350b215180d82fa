// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CommonDataSourceAPI } from '../../base/Service/DataSource/DataSource';
import { ZRApp } from '../../base/Service/ZRApp';
import { im } from '../../im';
import type { MessageListener } from '../../im/api';
import { Message } from '../../im/Message';
import { NewFriendVM } from './NewFriendVM';

/**
 * Makes new objects at each call, because accepting writes the status into the listed ones and
 * would otherwise reach into later replies and tests.
 */
const requests = () =>
  ['a', 'b'].map((to_uid) => ({ to_uid, to_name: to_uid, remark: '', status: 0, token: `t-${to_uid}` }));
const friendSure = vi.fn<CommonDataSourceAPI['friendSure']>();
const remove = vi.spyOn(ZRApp.apiClient, 'delete');
const read = vi.spyOn(ZRApp.apiClient, 'get');
/**
 * The listener that the view model registers on mounting, caught so that a test can deliver
 * commands itself.
 */
let command: MessageListener;
let vm: NewFriendVM;
/**
 * Waits until neither a reading nor an action is under way.
 */
const settled = () => vi.waitFor(() => expect([vm.reading.loading, vm.sureLoading]).toEqual([false, false]));
const statuses = () => vm.friendApplys.map(({ status }) => status);

// By default each request succeeds and the list holds two open requests; a test overrides just the
// reply that it is about.
beforeEach(async () => {
  friendSure.mockReset().mockResolvedValue({});
  remove.mockReset().mockResolvedValue({});
  read.mockReset().mockImplementation(async () => requests() as never);
  ZRApp.dataSource.commonDataSource = { friendSure } as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
  vi.spyOn(im.chatManager, 'addCMDListener').mockImplementation((listener) => {
    command = listener;
  });
  vm = new NewFriendVM();
  vm.didMount();
  await settled();
});
// Unmounting ends the view model's activity, so that late replies do not carry on its work in the
// next test.
afterEach(() => vm.didUnMount());

function requestArrives(): void {
  const message = new Message();
  message.content = im.decodeContent({ type: 99, cmd: 'friendRequest', param: {} });
  command(message);
}

test('one request is accepted at a time, and a list read meanwhile does not open it again', async () => {
  let accept = () => {};
  friendSure.mockImplementation(() => new Promise((resolve) => (accept = () => resolve({}))));
  const [a, b] = vm.friendApplys;
  vm.friendSure(a!);
  vm.friendSure(a!);
  vm.friendSure(b!);
  // The first call sets `sureLoading` before it waits, so the second click and the click on the
  // other request send nothing.
  expect(friendSure.mock.calls).toEqual([['t-a']]);

  let answer = () => {};
  // One-time replies are used up in order: the reading caused by the command gets this held one,
  // and the refresh after the cleanup gets the failure set below.
  read.mockImplementationOnce(() => new Promise((resolve) => (answer = () => resolve(requests() as never))));
  requestArrives();
  // The refresh at the end fails: what is shown comes from the steps before it.
  read.mockRejectedValueOnce({ status: 500 });
  accept();
  await settled();
  // This late reply still lists "a" as open. Accepting dropped its reading, so the statuses must
  // stay [1, 0].
  answer();
  expect(remove).toHaveBeenCalledWith('/friend/apply/a');
  await vi.waitFor(() => expect(statuses()).toEqual([1, 0]));
  expect(vm.reading.error).toBe('好友已添加，申请列表刷新失败，请重试');
});

// The failure ends the action before anything is marked or deleted, so both requests remain open
// and no removal is sent.
test('a refusal leaves the request open', async () => {
  friendSure.mockRejectedValue({ msg: '好友申请已失效' });
  await vm.friendSure(vm.friendApplys[0]!);
  expect([vm.actionError, statuses(), remove.mock.calls.length]).toEqual(['好友申请已失效', [0, 0], 0]);
});

// Accepting "a" succeeds but deleting its record fails. It is shown as accepted, and
// `cleanupApply` makes the attempt on "b" return without a request. The retry repeats the deletion
// alone, not the acceptance, and then reads the list again, which is empty by now.
test('a record that could not be cleaned up holds the others back until it is', async () => {
  const [a, b] = vm.friendApplys;
  remove.mockRejectedValueOnce({ status: 500 });
  await vm.friendSure(a!);
  expect([vm.actionError, statuses()]).toEqual(['好友已添加，但申请记录清理失败，请重试', [1, 0]]);
  await vm.friendSure(b!);
  expect(friendSure).toHaveBeenCalledTimes(1);
  read.mockResolvedValue([]);
  await vm.retryCleanup();
  expect([vm.actionError, vm.cleanupApply, vm.friendApplys]).toEqual(['', undefined, []]);
});
