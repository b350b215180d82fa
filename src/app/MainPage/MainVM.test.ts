// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toast } from '../../base/Components/Look/toast';
import { Menus } from '../../base/Service/Menus';
import { ZRApp } from '../../base/Service/ZRApp';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { MainVM } from './MainVM';

// Toasts become spies, so the tests can tell which message the user would get.
vi.mock('../../base/Components/Look/toast', () => ({ toast: { success: vi.fn(), error: vi.fn() } }));

let vm: MainVM;
/**
 * Stand in for popToRoot of the two panes, which selectMenu calls when the menu changes.
 */
const stacks = { left: vi.fn(), right: vi.fn() };
const pressed = vi.fn();

/**
 * Neither this sequence nor the sort values give the expected order: by sort, unknown would come
 * first and favorites after hall-data-center. The order tested below therefore comes from
 * sortMenus.
 */
const registered: [id: string, path: string, sort: number][] = [
  ['hall-data-center', '/data-center', 2500],
  ['unknown', '/unknown', 10],
  ['favorites', '/favorites', 3000],
  ['contacts', '/contacts', 2000],
  ['moments', '/moments', 2200],
  ['chat', '/', 1000],
];

beforeEach(() => {
  for (const [id, path, sort] of registered) {
    // Each menu gets an onPress, which followConversation in MainVM takes as the sign that a page
    // of the menu fills the right pane.
    ZRApp.menus.register(id, () => new Menus(id, path, id, null, null, () => pressed(id)), sort);
  }
  ZRApp.routeLeft.setPopToRoot = stacks.left;
  ZRApp.routeRight.setPopToRoot = stacks.right;
  ZRApp.config.appVersion = '1.0.8';
  // An empty app_version counts as no newer version, so the check that didMount starts in a
  // browser finds nothing.
  vi.spyOn(ZRApp.apiClient, 'get').mockResolvedValue({ app_version: '' });
  vm = new MainVM();
});

afterEach(() => {
  // Ends the subscription to the route; otherwise this vm would go on following the paths of later
  // tests.
  vm.didUnMount();
  ZRApp.route.currentPath = '/';
  // Only the shell test sets these two. Clearing them puts the following tests back on the
  // browser's path.
  window.poweredByShell = undefined;
  window.ipc = undefined;
  // The first call undoes the spies, the second empties the records of the shared mocks, on which
  // the call counts depend.
  vi.restoreAllMocks();
  vi.clearAllMocks();
});

/**
 * The id must be registered: the assertion hides an undefined from the compiler, not from the
 * test.
 */
const menu = (id: string) => vm.menusList.find((one) => one.id === id)!;

test('menus stand in the fixed order, unknown ones last', () => {
  expect(vm.menusList.map((one) => one.id)).toEqual([
    'chat',
    'contacts',
    'moments',
    'favorites',
    'hall-data-center',
    'unknown',
  ]);
});

test.each([
  ['/', 'chat'],
  ['/contacts', 'contacts'],
  ['/index.html', 'chat'],
])('a page that starts at %s shows %s', (path, id) => {
  // '/index.html' is no menu's path, so didMount falls back to '/', which belongs to chat.
  ZRApp.route.currentPath = path;
  vm.didMount();
  expect(vm.currentMenus?.id).toBe(id);
});

test('selecting a menu resets both panes and presses it; selecting it again does nothing', () => {
  vm.didMount();
  vm.selectMenu(menu('contacts'));
  // The id is that of the current menu, so selectMenu returns before it touches the panes or
  // onPress.
  vm.selectMenu(menu('contacts'));
  expect(stacks.left).toHaveBeenCalledOnce();
  expect(stacks.right).toHaveBeenCalledOnce();
  expect(pressed.mock.calls).toEqual([['contacts']]);
  vm.selectMenu(menu('chat'));
  vm.selectMenu(menu('contacts'));
  // Contacts has been entered twice with chat between, yet its path is listed once. '/' stands
  // first because didMount selected it.
  expect(vm.historyRoutePaths).toEqual(['/', '/contacts']);
});

test('a chat that takes the place of a menu’s page leads to the chats; beside the contacts it stays there', () => {
  // Registered again without an onPress, so followConversation leaves this menu current when a
  // chat opens.
  ZRApp.menus.register('contacts', () => new Menus('contacts', '/contacts', 'contacts', null, null), 2000);
  vm.didMount();
  const chat = new Channel('u1', ChannelTypePerson);
  vm.selectMenu(menu('contacts'));
  ZRApp.endpoints.showConversation(chat);
  expect(vm.currentMenus?.id).toBe('contacts');
  vm.selectMenu(menu('hall-data-center'));
  // This menu has an onPress, so the chat moves the selection to '/', the path of chat.
  ZRApp.endpoints.showConversation(chat);
  expect(vm.currentMenus?.id).toBe('chat');
});

test('a pushed path makes its menu current and leaves what is open alone', () => {
  vm.didMount();
  ZRApp.route.register('/favorites', () => ({ type: 'i', props: {}, key: null }));
  ZRApp.route.push('/favorites');
  expect(vm.currentMenus?.id).toBe('favorites');
  // Following a path only sets currentMenus; resetting the panes and calling onPress belong to
  // selectMenu.
  expect(stacks.right).not.toHaveBeenCalled();
  expect(pressed).not.toHaveBeenCalled();
});

test.each([
  ['', false],
  ['1.0.8', false],
  ['1.0.7', true],
  ['1.0.9', true],
])('the service names version "%s": newer %s', async (app_version, newer) => {
  // The versions are compared for being different, not for their order: beside 1.0.8, both 1.0.7
  // and 1.0.9 count as new.
  vi.mocked(ZRApp.apiClient.get).mockResolvedValue({ app_version, update_desc: '更快' });
  await vm.requestVersionCheck();
  expect(ZRApp.apiClient.get).toHaveBeenCalledWith('common/appversion/web/1.0.8');
  expect(vm.hasNewVersion).toBe(newer);
  vm.checkVersion();
  expect(vm.showNewVersion).toBe(newer);
  expect(toast.success).toHaveBeenCalledTimes(newer ? 0 : 1);
});

test('an unanswered version check changes nothing', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.mocked(ZRApp.apiClient.get).mockRejectedValue({ status: 500 });
  await vm.requestVersionCheck();
  // Undefined means not known yet, unlike the false that an answer without a newer version gives.
  expect(vm.hasNewVersion).toBeUndefined();
});

test('the shell downloads an update at once and installs it when the user agrees', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const sent: string[] = [];
  // Keeps the listener for each event name, so that the test can play the shell's part.
  const listeners = new Map<string, (event: unknown, payload?: unknown) => void>();
  window.poweredByShell = true;
  window.ipc = {
    send: (name: string) => sent.push(name),
    on: (name: string, listener: () => void) => listeners.set(name, listener),
  } as unknown as typeof window.ipc;
  const says = (name: string, payload?: unknown) => listeners.get(name)!(null, payload);
  const dialog = () => [vm.showAppVersion, vm.showAppUpdate, vm.appUpdateProgress, vm.showAppUpdateOperation];

  vm.didMount();
  // In the shell its own updater is asked for versions, not the web service.
  expect(ZRApp.apiClient.get).not.toHaveBeenCalled();
  vm.checkVersion();
  says('update-available', { version: '1.0.9', releaseNotes: '更快' });
  // The first message comes from checkVersion, the second from the 'update-available' listener,
  // which starts the download unasked.
  expect(sent).toEqual(['check-update', 'update-app']);
  expect(vm.lastVersionInfo).toEqual({ appVersion: '1.0.9', updateDesc: '更快' });
  expect(dialog()).toEqual([true, false, 0, false]);
  says('download-progress', 40);
  expect(dialog()).toEqual([true, true, 40, false]);
  says('update-error', new Error('net::ERR_CONNECTION_RESET'));
  // An error hides the progress bar, but the dialog stays open and the percentage stays at 40.
  expect(dialog()).toEqual([true, false, 40, false]);
  expect(toast.error).toHaveBeenCalledWith('更新失败，请稍后重试');
  says('download-progress', 80);
  says('update-downloaded', { version: '1.0.9', releaseNotes: '更快' });
  // The bar is visible again because of the event with 80; 'update-downloaded' itself only sets
  // 100 and shows the buttons.
  expect(dialog()).toEqual([true, true, 100, true]);
  vm.installUpdate();
  expect(sent.at(-1)).toBe('install-update');

  says('update-not-available', { version: '1.0.9', releaseNotes: '' });
  expect(dialog()).toEqual([true, false, 100, false]);
  expect(toast.success).toHaveBeenCalledWith('已经是最新版本');
});

test('the own profile opens with fresh facts, and stays closed when they are missing', async () => {
  const update = vi.spyOn(ZRApp.loginInfo, 'update');
  vi.spyOn(console, 'warn').mockReturnValue();
  // Fails a single time. The error comes before loginInfo.update and showMeInfo, so neither is
  // reached.
  vi.mocked(ZRApp.apiClient.get).mockRejectedValueOnce({ status: 500 });
  await vm.openMeInfo();
  expect(vm.showMeInfo).toBe(false);
  expect(toast.error).toHaveBeenCalledWith('暂时无法读取账号信息');

  vi.mocked(ZRApp.apiClient.get).mockResolvedValueOnce({ short_no: '660101', name: '知夏', sex: 1 });
  await vm.openMeInfo();
  expect(vm.showMeInfo).toBe(true);
  expect(update).toHaveBeenCalledWith({ shortNo: '660101', name: '知夏', sex: 1 });
});
