// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { CommonDataSourceAPI, Sticker } from '../../Service/DataSource/DataSource';

/**
 * Just the calls that the view model makes; openPage() casts it to the full interface.
 */
const source = {
  userStickerCategory: vi.fn(),
  getStickers: vi.fn(),
  stickerStore: vi.fn(),
  addStickerCategory: vi.fn(),
};
const tea = { category: 'tea', cover: 'tea.png' };
const voice = { category: 'voice', cover: 'voice.png' };

/** A new page, so that no sticker sets are known yet. */
async function openPage() {
  // The sets are kept in a variable of the module, which would carry over from test to test. ZRApp
  // is imported after the reset too, so that the data source is set on the same copy that the view
  // model uses.
  vi.resetModules();
  const { EmojiPanelVM, STORE_TAB } = await import('./EmojiPanelVM');
  const { ZRApp } = await import('../../Service/ZRApp');
  ZRApp.dataSource.commonDataSource = source as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
  const open = () => {
    const vm = new EmojiPanelVM();
    // No Provider is at work here, so the mounting is done by hand.
    vm.didMount();
    return vm;
  };
  return { open, STORE_TAB };
}

beforeEach(() => {
  // Also drops one-time answers that a test left unused, so the usual replies are set again below.
  vi.resetAllMocks();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  source.userStickerCategory.mockResolvedValue([tea]);
  source.stickerStore.mockResolvedValue([
    { ...tea, status: 1 },
    { ...voice, status: 0 },
  ]);
});

test('the sticker sets are asked for until there are some, and again after one was added', async () => {
  const { open, STORE_TAB } = await openPage();
  // The first request fails, the second finds nothing and the third gets the usual reply with tea.
  // The fourth panel then finds one set known and sends no request, so the count stays at three.
  source.userStickerCategory.mockRejectedValueOnce({ msg: 'down' }).mockResolvedValueOnce([]);
  const first = open();
  await vi.waitFor(() => expect(first.storeError).toBe('表情包列表加载失败'));
  open();
  await vi.waitFor(() => expect(source.userStickerCategory).toHaveBeenCalledTimes(2));
  const vm = open();
  await vi.waitFor(() => expect(vm.categories).toEqual([tea]));
  open();
  expect(source.userStickerCategory).toHaveBeenCalledTimes(3);

  vm.select(STORE_TAB);
  await vi.waitFor(() => expect(vm.storeItems).toHaveLength(2));
  source.userStickerCategory.mockResolvedValueOnce([tea, voice]);
  // Not awaited yet, so "voice" is still being added when "other" is asked for, and that second
  // call returns without a request.
  const adding = vm.addCategory('voice');
  await vm.addCategory('other');
  expect(source.addStickerCategory).toHaveBeenCalledExactlyOnceWith('voice');
  await adding;
  // The status of "voice" went from 0 to 1 in the list at hand, without loading the store again.
  expect(vm.storeItems.map(({ status }) => status)).toEqual([1, 1]);
  expect(vm.categories).toEqual([tea, voice]);
});

test('the store says what failed', async () => {
  const { open, STORE_TAB } = await openPage();
  const vm = open();
  source.stickerStore.mockRejectedValueOnce({});
  vm.select(STORE_TAB);
  // Already true when select() returns, since loading starts before the first await.
  expect(vm.storeLoading).toBe(true);
  await vi.waitFor(() => expect(vm.storeError).toBe('表情商店加载失败，请稍后重试'));
  source.addStickerCategory.mockRejectedValueOnce({});
  await vm.addCategory('voice');
  expect(vm).toMatchObject({ addingCategory: '', storeError: '表情包添加失败，请稍后重试' });
});

test('stickers that arrive late never show under another tab', async () => {
  const { open } = await openPage();
  const answers: Record<string, (reply: { list: Partial<Sticker>[] }) => void> = {};
  // Keeps each request open until the test calls the resolver stored under its category, so that
  // replies can come in any order.
  source.getStickers.mockImplementation(
    (category: string) => new Promise((resolve) => Object.assign(answers, { [category]: resolve })),
  );
  const vm = open();
  vm.select('tea');
  vm.select('voice');
  answers.voice?.({ list: [{ path: 'hello.json' }] });
  await vi.waitFor(() => expect(vm.stickers).toHaveLength(1));
  // The reply for "tea" comes while "voice" is selected, so its empty list must not replace the
  // sticker that is shown.
  answers.tea?.({ list: [] });
  await Promise.resolve();
  expect(vm.stickers).toEqual([{ path: 'hello.json' }]);
});
