// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { toast } from '../../../base/Components/Look/toast';
import { hasUnsent, useUnsent } from '../../../base/Service/unsent';
import { im } from '../../../im';
import { Channel, ChannelInfo } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { HallApiError } from '../../core/api/HallApiError';
import * as groupNotice from '../../core/groupNotice';
import { useGroupNotice } from './useGroupNotice';

// With `spy` the real functions go on working, parsing and validation included, until a test
// replaces a single call with one of the `Once` mocks.
vi.mock('../../core/groupNotice', { spy: true });

/**
 * Replaced at each render. Read it anew after every `act`: an older object still closes over the
 * older draft.
 */
let notice: ReturnType<typeof useGroupNotice>;

/**
 * Draws nothing; it runs the hook and passes `isChanged` on, so that `hasUnsent()` can be asked
 * from outside.
 */
function Notice() {
  notice = useGroupNotice('g1');
  useUnsent(notice.isChanged);
  return null;
}

test('a notice on its way holds nobody, and whoever has gone on hears that it was refused', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const told = vi.spyOn(toast, 'error').mockImplementation(() => {});
  const info = Object.assign(new ChannelInfo(), { channel: new Channel('g1', ChannelTypeGroup) });
  // The right to edit is already a boolean here, so mounting starts no reading of its own.
  info.orgData = { notice: '八点开麦', notice_can_edit: true };
  im.channelManager.setChannleInfoForCache(info);
  // The promise below runs its executor at once, so `refuse` is the real rejection before anything
  // is saved.
  let refuse = (_failure: Error) => {};
  vi.mocked(groupNotice.saveGroupNotice).mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)));

  const root = createRoot(document.createElement('div'));
  await act(async () => root.render(<Notice />));
  await act(async () => notice.edit());
  await act(async () => notice.write('九点开麦'));
  expect(hasUnsent()).toBe(true);
  await act(async () => notice.save());
  // The draft still differs from the old notice, but it counts as being stored and so no longer as
  // unsent.
  expect(hasUnsent()).toBe(false);
  // Closing raises the request number. The refusal then finds no dialog waiting for it and goes to
  // the toast instead.
  await act(async () => notice.close());
  await act(async () => refuse(new HallApiError(400, 'X', '含有违禁词')));
  expect(told).toHaveBeenCalledExactlyOnceWith('群公告：含有违禁词');

  // Overtaken by one that was saved elsewhere. What is written next is no part of it.
  vi.mocked(groupNotice.saveGroupNotice).mockResolvedValueOnce({ stale: true, refreshFailed: false });
  // A stale answer leaves the draft open and its starting point unchanged, so the text written
  // afterwards counts as unsent again.
  await act(async () => notice.edit());
  await act(async () => notice.write('九点开麦'));
  await act(async () => notice.save());
  await act(async () => notice.write('十点开麦'));
  expect(hasUnsent()).toBe(true);
  await act(async () => notice.close());

  // Stored, though it couldn't be read back.
  vi.mocked(groupNotice.saveGroupNotice).mockResolvedValueOnce({ stale: false, refreshFailed: true });
  await act(async () => notice.edit());
  await act(async () => notice.write('九点开麦'));
  await act(async () => notice.save());
  // The draft stays in view but has become its own starting point, so leaving would lose nothing.
  expect([notice.draft, hasUnsent()]).toEqual(['九点开麦', false]);
  act(() => root.unmount());
});

test.each([
  ['locks nobody who may edit by then', true, ''],
  ['is told while nobody knows who may', undefined, '群公告资料刷新失败，请重试刷新'],
])('a late reading that fails %s', async (_, notice_can_edit, warning) => {
  const info = Object.assign(new ChannelInfo(), { channel: new Channel('g1', ChannelTypeGroup) });
  // Without a boolean `notice_can_edit` the hook asks for the facts as it mounts; that reading
  // hangs until `fail` is called.
  info.orgData = { notice: '八点开麦' };
  im.channelManager.setChannleInfoForCache(info);
  let fail = (_failure: Error) => {};
  vi.mocked(groupNotice.refreshGroupChannelInfo).mockReturnValueOnce(
    new Promise((_, reject) => (fail = reject)),
  );
  const root = createRoot(document.createElement('div'));
  await act(async () => root.render(<Notice />));
  // The first row learns the right before the reading fails, and no warning is due. In the second
  // it stays undefined, and the failure has to be told.
  info.orgData = { notice: '八点开麦', notice_can_edit };
  await act(async () => im.channelManager.notifyListeners(info));
  await act(async () => fail(new Error()));
  expect(notice.warning).toBe(warning);
  act(() => root.unmount());
});
