// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { Channel } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { getChatBg, setChatBg } from '../../Service/ChatBg';
import type { CommonDataSourceAPI } from '../../Service/DataSource/DataSource';
import { ZRApp } from '../../Service/ZRApp';
import { toast } from '../Look/toast';
import { ChatBgSelectorVM } from './ChatBgSelectorVM';
import { keptSize, readPicture } from './readPicture';

vi.mock('./readPicture', async (original) => ({
  ...(await original<typeof import('./readPicture')>()),
  readPicture: vi.fn(),
}));

const group = new Channel('g1', ChannelTypeGroup);
const file = new File([], 'beach.png', { type: 'image/png' });
const success = vi.spyOn(toast, 'success').mockImplementation(() => {});
const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
const get = vi.spyOn(ZRApp.apiClient, 'get');

beforeEach(() => {
  localStorage.clear();
  vi.clearAllMocks();
  get.mockResolvedValue([{ url: 'common/chatbg/1.jpg' }, { cover: 'no address' }]);
  const getImageURL = (path: string) => `/api/v1/${path}`;
  ZRApp.dataSource.commonDataSource = { getImageURL } as CommonDataSourceAPI;
});

function open(): ChatBgSelectorVM {
  const vm = new ChatBgSelectorVM(group);
  vm.didMount();
  return vm;
}

test.each([
  [1600, 900, 1600, 900],
  [1601, 1601, 1600, 1600],
  [3200, 1000, 1600, 500],
  [1, 5000, 1, 1600],
])('a picture of %i x %i is kept as %i x %i', (width, height, keptWidth, keptHeight) => {
  expect(keptSize(width, height)).toEqual({ width: keptWidth, height: keptHeight });
});

test('a chosen preset stays chosen, whatever the page was reached by', async () => {
  const vm = open();
  await vi.waitFor(() => expect(vm.options).toHaveLength(1));
  const [option] = vm.options;
  vm.apply(option.url);
  expect(getChatBg(group)).toBe(new URL('/api/v1/common/chatbg/1.jpg', document.baseURI).href);
  expect(vm.isSelected(option)).toBe(true);
  expect(success).toHaveBeenCalledWith('聊天背景已更新');

  get.mockRejectedValueOnce({ msg: '未知错误' });
  await vm.loadOptions();
  expect(vm.reading).toMatchObject({ loading: false, error: '预置背景加载失败，仍可使用本地图片。' });
});

test.each<[string, (vm: ChatBgSelectorVM) => void]>([
  ['the page was left', (vm) => vm.didUnMount()],
  ['another choice was made', () => setChatBg(group, '')],
  ['another file was chosen', (vm) => vm.handleFile(new File([], 'notes.txt', { type: 'text/plain' }))],
])('a picture that is read too late is dropped: %s', async (_name, interrupt) => {
  let read!: (address: string) => void;
  vi.mocked(readPicture).mockReturnValueOnce(new Promise((resolve) => (read = resolve)));
  const vm = open();
  const importing = vm.handleFile(file);
  expect(vm.importing).toBe(true);
  interrupt(vm);
  expect(vm.importing).toBe(false);
  read('data:image/png;base64,AA');
  await importing;
  expect(getChatBg(group)).toBe('');
  expect(success).not.toHaveBeenCalled();
});

test('a file that is no picture, or too large to keep, changes nothing', async () => {
  const vm = open();
  vi.mocked(readPicture).mockRejectedValueOnce(new Error());
  await vm.handleFile(file);
  expect(error).toHaveBeenLastCalledWith('图片读取失败，请重新选择');
  vi.mocked(readPicture).mockResolvedValueOnce('data:image/png;base64,AA');
  vi.spyOn(ZRApp.loginInfo, 'setStorageItem').mockImplementationOnce(() => {
    throw new Error('full');
  });
  await vm.handleFile(file);
  expect(error).toHaveBeenLastCalledWith('背景保存失败，请检查浏览器存储空间后重试');
  expect([vm.importing, vm.mode]).toEqual([false, 'follow_account']);
});
