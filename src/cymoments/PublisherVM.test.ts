// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, test, vi } from 'vitest';
import { dialog } from '../base/Components/Look/dialog';
import { toast } from '../base/Components/Look/toast';
import { uploadMomentMedia } from './api/MomentMediaUploader';
import { sharedMomentsRepository } from './api/MomentsRepository';
import { coverSize } from './media/captureVideoCover';
import { type MomentRecord, normalizeMoment } from './model/records';
import { PublisherVM } from './PublisherVM';

vi.mock('./media/readImageSize', () => ({ readImageSize: async () => ({ width: 3, height: 2 }) }));
vi.mock('./media/captureVideoCover', async (original) => ({
  ...(await original<typeof import('./media/captureVideoCover')>()),
  captureVideoCover: async () => ({ width: 3, height: 2, objectURL: 'cover' }),
}));
vi.mock('./api/MomentMediaUploader', () => ({ uploadMomentMedia: vi.fn() }));
const warned = vi.spyOn(toast, 'warning').mockImplementation(() => {});
// A real one may still be drawn when the document has gone.
for (const kind of ['success', 'error', 'info'] as const) vi.spyOn(toast, kind).mockImplementation(() => {});

const file = (name: string, type: string, mib = 1) =>
  Object.defineProperty(new File([], name, { type }), 'size', { value: mib * 1024 * 1024 });
const pictures = (count: number, mib?: number) =>
  Array.from({ length: count }, (_, index) => file(`${index}.png`, 'image/png', mib));

let vm: PublisherVM;
beforeEach(() => {
  vi.clearAllMocks();
  vm = new PublisherVM(vi.fn(), vi.fn());
});

it.each<[string, File[]]>([
  ['最多选择 9 张图片', pictures(9)],
  ['图片仅支持 JPG、PNG 格式', [file('a.png', 'image/png'), file('b.gif', 'image/gif')]],
  ['单张图片不能超过 10 MiB', pictures(1, 10.1)],
  ['图片总大小不能超过 50 MiB', pictures(6, 9)],
])('%s: then none of the choice is taken', async (warning, files) => {
  await vm.addPictures([file('photo.PNG', '')]);
  expect(vm.media).toHaveLength(1);
  await vm.addPictures(files);
  expect(vm.media).toHaveLength(1);
  expect(warned).toHaveBeenCalledExactlyOnceWith(warning);
});

test('a moment has pictures or one film', async () => {
  await vm.addFilm(file('a.mov', 'video/quicktime'));
  await vm.addFilm(file('a.MP4', '', 201));
  await vm.addFilm(file('a.MP4', ''));
  await vm.addFilm(file('b.mp4', 'video/mp4'));
  await vm.addPictures(pictures(1));
  expect(vm.media).toHaveLength(1);
  expect(warned.mock.calls.flat()).toEqual([
    '为保证 Windows 和 macOS 均可播放，当前仅支持 MP4 视频',
    '视频不能超过 200 MiB',
    '一条动态只能发布图片或一个视频',
    '图片和视频不能同时发布',
  ]);
});

test('a moment that was given up is not published by the last file that arrives', async () => {
  let arrive = (_path: string) => {};
  vi.mocked(uploadMomentMedia).mockReturnValue(
    new Promise((resolve) => {
      arrive = resolve;
    }),
  );
  vi.spyOn(dialog, 'confirm').mockResolvedValue(true);
  const publish = vi.spyOn(sharedMomentsRepository, 'publish').mockResolvedValue({});
  await vm.addPictures(pictures(1));
  const published = vm.publish();
  await vm.cancel();
  arrive('file/preview/moment/a.png');
  await published;
  expect(publish).not.toHaveBeenCalled();
});

describe('a moment whose answer got lost, and which has arrived all the same,', () => {
  const before = { ...normalizeMoment({}), momentNo: '1', text: '早' };
  const timeline = (...items: MomentRecord[]) => ({ items, pageIndex: 1, hasMore: false });
  const list = vi.spyOn(sharedMomentsRepository, 'list');
  const publish = vi.spyOn(sharedMomentsRepository, 'publish');
  const remove = vi.spyOn(sharedMomentsRepository, 'deleteMoment').mockResolvedValue({});
  const failed = vi.spyOn(toast, 'error').mockImplementation(() => {});
  const ask = vi.spyOn(dialog, 'confirm');
  const [closed, published] = [vi.fn(), vi.fn()];

  beforeEach(async () => {
    // Nor can the service be asked whether it has arrived.
    list.mockResolvedValueOnce(timeline(before)).mockRejectedValueOnce(new Error());
    list.mockResolvedValue(timeline({ ...before, momentNo: '2' }, before));
    publish.mockRejectedValueOnce(new Error()).mockResolvedValue({});
    vm = new PublisherVM(closed, published);
    vm.set({ text: '早 ' });
    await vm.publish();
    expect(published).not.toHaveBeenCalled();
  });

  it.each([
    ['isn’t published twice', () => {}, 0],
    ['is taken back where others may see it now', () => vm.setPrivacy('private'), 1],
    ['is taken back when it was corrected', () => vm.set({ text: '早安' }), 1],
  ])('%s', async (_, change, deletions) => {
    change();
    await vm.publish();
    expect(published).toHaveBeenCalledOnce();
    expect(remove.mock.calls).toEqual(deletions ? [['2']] : []);
    expect(publish).toHaveBeenCalledTimes(1 + deletions);
  });

  it('is neither left nor sent again while nobody can find out', async () => {
    list.mockRejectedValue(new Error());
    await vm.publish();
    expect(failed).toHaveBeenLastCalledWith('暂时无法确认上次是否已发布，请稍后重试');
    expect(publish).toHaveBeenCalledOnce();
    ask.mockImplementationOnce(async ({ onOk }) => {
      await onOk?.();
      return true;
    });
    ask.mockResolvedValueOnce(false);
    await vm.cancel();
    const content = '上次的动态可能已经发布，暂时无法确认，仍要关闭吗？';
    expect(ask).toHaveBeenLastCalledWith(expect.objectContaining({ content }));
    expect(closed).not.toHaveBeenCalled();
  });

  it('is deleted when it is given up', async () => {
    vm.set({ text: '' });
    await vm.cancel();
    expect(remove).toHaveBeenCalledExactlyOnceWith('2');
    expect(closed).toHaveBeenCalledOnce();
  });
});

test('a line that dies with the moment on its way doesn’t lock the dialog for a minute', async () => {
  vi.useFakeTimers();
  const none = { items: [], pageIndex: 1, hasMore: false };
  const list = vi.spyOn(sharedMomentsRepository, 'list').mockResolvedValueOnce(none);
  // As long as a request waits.
  const swallowed = () =>
    new Promise<never>((_, reject) => {
      setTimeout(() => reject(new Error()), 30_000);
    });
  list.mockImplementation(swallowed);
  vi.spyOn(sharedMomentsRepository, 'publish').mockImplementation(swallowed);
  vm.set({ text: '早' });
  void vm.publish();
  await vi.advanceTimersByTimeAsync(55_000);
  expect(vm.busy).toBe(false);
  vi.useRealTimers();
});

test('only those are reminded who may see the moment', () => {
  vm.set({ picker: 'remind' });
  vm.choose(['a', 'b']);
  vm.setPrivacy('internal');
  expect([vm.picker, vm.advancedOpen, vm.remindUIDs]).toEqual(['privacy', true, []]);
  vm.choose(['a']);
  vm.set({ picker: 'remind' });
  vm.choose(['a', 'b']);
  expect(vm.remindUIDs).toEqual(['a']);
  expect(warned).toHaveBeenCalledExactlyOnceWith('已移除当前不可见范围内的提醒联系人');
  // Those who were to see it aren't those who must not.
  vm.setPrivacy('prohibit');
  expect([vm.privacyUIDs, vm.remindUIDs]).toEqual([[], ['a']]);
});

it.each([
  [3840, 2160, 1920, 1080],
  [1080, 1920, 1080, 1920],
  [4000, 1, 1920, 1],
])('a film of %d × %d has a cover of %d × %d', (width, height, coverWidth, coverHeight) => {
  expect(coverSize(width, height)).toEqual({ width: coverWidth, height: coverHeight });
});
