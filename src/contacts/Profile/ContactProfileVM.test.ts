// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { toast } from '../../base/Components/Look/toast';
import type { CommonDataSourceAPI } from '../../base/Service/DataSource/DataSource';
import { ZRApp } from '../../base/Service/ZRApp';
import { im } from '../../im';
import { Channel, ChannelInfo } from '../../im/Channel';
import { ContactProfileVM } from './ContactProfileVM';

/**
 * The info that the mocked fetchChannelInfo() announces and returns; its channel is the one the
 * view model is made for.
 */
const friend = Object.assign(new ChannelInfo(), { channel: new Channel('u2', 1) });
const userRemark = vi.fn(async (_uid: string, _remark: string) => {});
const read = vi.spyOn(ZRApp.apiClient, 'get');
const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
/**
 * What the profile request answers. The mock reads it at each call, so assigning to it plays a
 * change on the server.
 */
let remark: string;
let vm: ContactProfileVM;

beforeEach(async () => {
  vi.clearAllMocks();
  remark = '老顾';
  read.mockImplementation(async () => ({ uid: 'u2', name: '顾北', remark }));
  ZRApp.dataSource.commonDataSource = { userRemark } as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
  // Announces the info as well as returning it, so the page hears of a change in the middle of
  // confirming a remark.
  vi.spyOn(im.channelManager, 'fetchChannelInfo').mockImplementation(async () => {
    im.channelManager.notifyListeners(friend);
    return friend;
  });
  vm = new ContactProfileVM('u2');
  vm.didMount();
  // Waits for the first profile, so that each test starts from a known remark.
  await vi.waitFor(() => expect(vm.remark).toBe('老顾'));
  // Vitest runs the returned function after the test, so no page stays mounted into the next one.
  return () => vm.didUnMount();
});

/**
 * Both calls start before either has finished. The second must stop at the guards of saveRemark():
 * savingRemark is set already or, for an unchanged text, editingRemark is already false.
 */
async function save(text: string): Promise<void> {
  vm.editRemark();
  vm.changeDraft(text);
  // Enter, after which the field goes away and loses the focus.
  await Promise.all([vm.saveRemark(), vm.saveRemark()]);
}

test('a remark is sent once, trimmed, and only when it has changed', async () => {
  await save(' 老顾 ');
  expect([userRemark.mock.calls.length, vm.editingRemark]).toEqual([0, false]);
  // The server takes the new text, so the reading after the save shows it and remarkReadback is
  // cleared.
  userRemark.mockImplementationOnce(async (_, text) => {
    remark = text;
  });
  await save(' 顾老师 ');
  expect(userRemark).toHaveBeenCalledExactlyOnceWith('u2', '顾老师');
  expect([vm.remark, vm.remarkReadback, vm.savingRemark]).toEqual(['顾老师', undefined, false]);
});

test('a remark that was refused stays in its field', async () => {
  userRemark.mockRejectedValueOnce({ msg: '备注含有违禁词' });
  // editingRemark becomes false only after the request succeeds, so a refusal leaves the field
  // open with its draft.
  await save('新备注');
  expect(error).toHaveBeenCalledExactlyOnceWith('备注含有违禁词');
  expect([vm.editingRemark, vm.remarkDraft, vm.savingRemark]).toEqual([true, '新备注', false]);

  userRemark.mockRejectedValueOnce({ msg: '备注含有违禁词' });
  // The request is already on its way when the page is left. The refusal then arrives with mounted
  // false, and the message is given the friend's name.
  const saving = vm.saveRemark();
  vm.didUnMount();
  await saving;
  expect(error).toHaveBeenLastCalledWith('老顾的备注：备注含有违禁词');
});

test('a saved remark that the profile does not show yet blocks changes until it does', async () => {
  // The request succeeds, but the profile goes on answering with the old remark, so the saved
  // empty one stays unconfirmed.
  await save('');
  expect(vm.remarkReadback).toEqual({
    remark: '',
    message: '备注已保存，最新资料暂未确认，请重新读取',
  });
  vm.editRemark();
  expect(vm.editingRemark).toBe(false);

  // Now the reading itself fails, which gives a different message. No toast may appear, because
  // refreshFailed() holds it back while savingRemark is true.
  read.mockRejectedValueOnce({ msg: '未知错误' });
  await vm.retryRemarkReadback();
  expect(vm.remarkReadback!.message).toBe('备注已保存，但最新资料读取失败，请重新读取');
  expect(error).not.toHaveBeenCalled();

  // No retry is needed: a profile that comes in after any announced change and shows the saved
  // remark lifts the block. Later changes from elsewhere are then simply taken over.
  remark = '';
  im.channelManager.notifyListeners(friend);
  await vi.waitFor(() => expect(vm.remarkReadback).toBeUndefined());
  remark = '别处改的';
  im.channelManager.notifyListeners(friend);
  await vi.waitFor(() => expect(vm.remark).toBe('别处改的'));
  expect(vm.remarkReadback).toBeUndefined();
});

test('changes in quick succession share one reading, and a page that was left reports nothing', async () => {
  // The calls made while setting up are cleared first, so the count below covers these three
  // changes alone.
  read.mockClear().mockRejectedValue({ msg: '未知错误' });
  for (let change = 0; change < 3; change++) im.channelManager.notifyListeners(friend);
  await vi.waitFor(() => expect(error).toHaveBeenCalledWith('好友资料读取失败，请重试'));
  expect(read).toHaveBeenCalledOnce();
  expect(vm.remark).toBe('老顾');
  error.mockClear();
  // The change is announced while the page is mounted, but the page is left before the reading can
  // fail. Waiting for a refresh gives that failure time to arrive, and the catch keeps a rejection
  // from ending the test.
  im.channelManager.notifyListeners(friend);
  vm.didUnMount();
  await vm.refreshProfileInfo().catch(() => {});
  expect(error).not.toHaveBeenCalled();
});
