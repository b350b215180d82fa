// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { toast } from '../base/Components/Look/toast';
import { registerContents } from '../base/Messages/Contents/registerContents';
import { ZRApp } from '../base/Service/ZRApp';
import { im } from '../im';
import { Channel } from '../im/Channel';
import { FavoritesVM } from './FavoritesVM';

const [success, error] = [vi.spyOn(toast, 'success'), vi.spyOn(toast, 'error')];
for (const told of [success, error]) told.mockImplementation(() => {});
const send = vi.spyOn(im.chatManager, 'send').mockImplementation(vi.fn());
/**
 * These functions read records, declared further down, only when they are called, so the order of
 * the two constants does no harm.
 */
const source = {
  getFavorites: vi.fn(async () => ({ items: records, has_more: true, next_cursor: '3' })),
  getFavoritesAll: vi.fn(async () => records),
  favoritiesDelete: vi.fn(async () => undefined),
  markFavoriteUsed: vi.fn(async () => undefined),
};
/**
 * The third has no unique_key: it can be shown and chosen, but delete() counts it as failed
 * without asking the service.
 */
const records = [
  { unique_key: 'a', type: 1, payload: { content: '一' } },
  { unique_key: 'b', type: 2, payload: { url: 'b.png' } },
  { type: 1, payload: { content: '三' } },
];

let vm: FavoritesVM;
beforeEach(async () => {
  // Clears the recorded calls but keeps the mocked answers. The exactly-once checks below would
  // otherwise count calls of earlier tests.
  vi.clearAllMocks();
  registerContents();
  ZRApp.dataSource.commonDataSource = source as never;
  ZRApp.shared.baseContext = {
    showConversationSelect: (done: (channels: Channel[]) => void) =>
      done([new Channel('u1', 1), new Channel('g1', 2)]),
  } as never;
  vm = new FavoritesVM();
  vm.didMount();
  // The first page arrives asynchronously, and the tests take their records from vm.data at once.
  await vi.waitFor(() => expect(vm.loading).toBe(false));
});

test('what could not be deleted stays chosen', async () => {
  vm.select(vm.data[0]!);
  for (const record of vm.data.slice(1)) vm.toggle(record);
  await vm.delete(vm.selected);
  expect(source.favoritiesDelete.mock.calls).toEqual([['a'], ['b']]);
  expect(error).toHaveBeenCalledExactlyOnceWith('已删除 2 项，1 项删除失败');
  // The mocked list never shrinks, so the read after deleting finds all three keys again and the
  // choice stays whole.
  expect([vm.multiSelect, vm.selected.length]).toEqual([true, 3]);
  await vm.delete([vm.data[0]!]);
  expect(success).toHaveBeenCalledExactlyOnceWith('收藏已删除');
  expect(vm.multiSelect).toBe(false);
});

test('one that has gone although the answer got lost is told as deleted', async () => {
  source.favoritiesDelete.mockRejectedValueOnce(new Error());
  // The failed request leaves one record in doubt. The full list comes without it, so nothing
  // counts as failed.
  source.getFavoritesAll.mockResolvedValueOnce(records.slice(1));
  await vm.delete([vm.data[0]!]);
  expect(success).toHaveBeenCalledExactlyOnceWith('收藏已删除');
  expect(error).not.toHaveBeenCalled();
});

test('favourites go to each chat in their order, a picture without a size at its usual one', () => {
  vm.forward(vm.data.slice(0, 2));
  expect(send.mock.calls.map(([content, { channelID }]) => [channelID, im.encodeContent(content)])).toEqual(
    ['u1', 'g1'].flatMap((chat) => [
      [chat, { type: 1, content: '一' }],
      [chat, { type: 2, url: 'b.png', width: 240, height: 180 }],
    ]),
  );
  // Two favourites in two chats make four messages, but each favourite is marked once, however
  // many chats it goes to.
  expect(source.markFavoriteUsed).toHaveBeenCalledTimes(2);
});

test('nothing is sent when one of them can’t be', () => {
  // Type 11 without msgs fails the check made before chats are picked. Type 8 passes it and is
  // refused in send(), where no content can be built.
  vm.forward([records[0]!, { unique_key: 'c', type: 11, payload: {} } as never]);
  expect(error).toHaveBeenLastCalledWith('选中的收藏中包含暂不支持转发的类型');
  // Its content is unknown to this build as long as no module has registered it.
  vm.forward([records[0]!, { unique_key: 'd', type: 8, payload: { url: 'd.pdf' } } as never]);
  expect(error).toHaveBeenLastCalledWith('当前客户端未加载此收藏类型');
  expect(send).not.toHaveBeenCalled();
});
