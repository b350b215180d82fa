// @vitest-environment happy-dom
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { im } from '../../im';
import { ConnectStatus, type ConnectStatusListener } from '../../im/api';
import { Channel } from '../../im/Channel';
import { Conversation } from '../../im/Conversation';
import { Message } from '../../im/Message';
import { EndpointCategory, MessageReasonCode } from './Const';
import type { ConversationContext } from './ConversationContext';
import type { CommonDataSourceAPI } from './DataSource/DataSource';
import { browserOf, systemOf } from './Device';
import { FriendApply } from './FriendApply';
import { ZRApp } from './ZRApp';

const app = ZRApp.shared;
/**
 * Two addresses, since the app changes over only when it has more than one.
 */
const imConnectAddrs = vi.fn(async () => ['ws://a', 'ws://b']);
const get = vi.spyOn(ZRApp.apiClient, 'get');
/**
 * Keeps the test page in place and lets the reloads be counted.
 */
const reload = vi.spyOn(window.location, 'reload').mockImplementation(() => {});

beforeEach(() => {
  localStorage.clear();
  reload.mockClear();
  // The reset also drops answers queued for one call, which a mere clear would leave to the next
  // test.
  get.mockReset().mockResolvedValue({});
  // The login object is shared by all tests, and one that expires the login leaves it without one.
  Object.assign(ZRApp.loginInfo, { uid: 'me', token: 'token' });
  ZRApp.dataSource.commonDataSource = {
    imConnectAddrs,
    contactsSync: async () => [],
    getImageURL: (path) => (path.startsWith('http') ? path : `/api/v1/${path}`),
  } as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
});

describe('the connection', () => {
  let changed: ConnectStatusListener;
  // Settles only once the app hands over an address; with none known the callback isn't called and
  // this would wait on.
  const askAddress = () => new Promise<string>((resolve) => im.provider.connectAddrCallback!(resolve));

  beforeEach(() => {
    vi.spyOn(im.connectManager, 'connect').mockImplementation(() => {});
    // Catches the listener that startup() adds, so that tests can play the states of the
    // connection by hand.
    vi.spyOn(im.connectManager, 'addConnectStatusListener').mockImplementation((listener) => {
      changed = listener;
    });
    vi.spyOn(console, 'log').mockImplementation(() => {});
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    // startup() loads the login again, so it has to be saved first.
    ZRApp.loginInfo.save();
    // The one app instance outlives each test, and it asks for addresses only while this list is
    // empty.
    app.wsaddrs = [];
    app.startup();
  });

  test('takes the next address after a failure, and asks again for a list that never came', async () => {
    imConnectAddrs.mockRejectedValueOnce({ msg: '未知错误' });
    im.provider.connectAddrCallback!(() => expect.fail('no address is known'));
    // The first request must have failed before the next is made; the warning tells when.
    await vi.waitFor(() => expect(console.warn).toHaveBeenCalled());
    expect(await askAddress()).toBe('ws://a');
    changed(ConnectStatus.Disconnect);
    // The first disconnect turns a, b into b, a and marks the new address as unused. This second
    // one must therefore change nothing, or the next answer would be a again.
    changed(ConnectStatus.Disconnect);
    expect(await askAddress()).toBe('ws://b');
  });

  test('makes up for what failed in a start without a network', async () => {
    get.mockRejectedValue({ msg: '未知错误' });
    app.startMain();
    // Resolves despite the refusal, because the app catches it and keeps the task for the next
    // connection, behind those of startMain().
    await app.setFriendApplysUnreadCount();
    get.mockReset().mockResolvedValue({ count: 2 });
    const avatar = app.avatarUser('me');
    changed(ConnectStatus.Connected);
    await vi.waitFor(() => expect(app.getFriendApplysUnreadCount()).toBe(2));
    // The tasks are repeated in the order in which they failed.
    expect(get.mock.calls.map(([path]) => path)).toEqual([
      'message/prohibit_words/sync',
      `/user/devices/${app.deviceId}`,
      '/user/reddot/friendApply',
    ]);
    // Something was made up for, so pictures may have failed too: their addresses change to have
    // them loaded again.
    expect(app.avatarUser('me')).not.toBe(avatar);

    get.mockClear();
    // The list of missed tasks was emptied as it was run, so a later reconnection has nothing to
    // repeat.
    changed(ConnectStatus.Disconnect);
    changed(ConnectStatus.Connected);
    expect(get).not.toHaveBeenCalled();
  });

  // Either sign is enough: a kick counts whatever its reason, and a failed authentication counts
  // even with a plain disconnect.
  test.each([
    ['kicked', ConnectStatus.ConnectKick, MessageReasonCode.reasonConnectKick],
    ['kicked for its token', ConnectStatus.ConnectKick, MessageReasonCode.reasonAuthFail],
    ['refused', ConnectStatus.Disconnect, MessageReasonCode.reasonAuthFail],
  ])('%s, the page reloads once and leaves the login of another tab alone', (_, status, reason) => {
    // Stands for a login made in another tab: storage holds its token while this page still has
    // the old one in memory.
    localStorage.setItem('token', 'newer');
    const disconnect = vi.spyOn(im.connectManager, 'disconnect');
    // Must come before the status change, which sets the timer that hides the page.
    vi.useFakeTimers();
    changed(status, reason);
    // Finds the login already ended and returns early, as late refusals of other requests would.
    app.loginExpired();
    expect(reload).toHaveBeenCalledTimes(1);
    // Else messages would still be shown.
    expect(disconnect).toHaveBeenCalled();
    // Nobody reads on where a dead line keeps the new page away.
    vi.advanceTimersByTime(1000);
    vi.useRealTimers();
    expect(document.body.style.visibility).toBe('hidden');
    expect(localStorage.getItem('token')).toBe('newer');
  });
});

test('a conversation opens at the last read message, under a key of its own', () => {
  const group = new Channel('g1', 2);
  // With 10 as the newest number and 3 unread, the last read message is 10 - 3 = 7.
  const conversation = Object.assign(new Conversation(group), { unread: 3, newestSeq: 10 });
  conversation.lastMessage = new Message();
  vi.spyOn(im.conversationManager, 'findConversation').mockReturnValue(conversation);
  const opened = vi.fn();
  ZRApp.routeRight.setReplaceToRoot = opened;
  ZRApp.endpoints.conversationPage = () => null;
  const show = (initLocateMessageSeq?: number) => {
    // Showing the channel that is already open does nothing, so each call starts with none open.
    app.openChannel = undefined;
    ZRApp.endpoints.showConversation(group, { initLocateMessageSeq });
    const [{ key, props }] = opened.mock.lastCall!;
    return [key, props.initLocateMessageSeq];
  };
  // A 0 counts as no wish and gives way to the 7 worked out above, while the 4 below is taken as
  // it is.
  expect(show(0)).toEqual(['g1-2-7', 7]);
  expect(show(4)).toEqual(['g1-2-4', 4]);
  conversation.unread = 10;
  // With all 10 unread the place is 10 - 10 = 0, and the key then gets no number.
  expect(show()).toEqual(['g1-2', 0]);
  // A click on the open chat changes nothing of it.
  conversation.unread = 1;
  // Opened anew, the chat would come under g1-2-9, from 10 - 1.
  ZRApp.endpoints.showConversation(group);
  expect(opened.mock.lastCall![0].key).toBe('g1-2');
  expect(app.openChannel).toBe(group);
});

test('menu entries get the message itself, which says whether it is the own one', () => {
  // The same uid as the sender's below, which makes the message the user's own.
  im.config.uid = 'me';
  const message = Object.assign(new Message(), { fromUID: 'me' });
  const handler = vi.fn((record: { send: boolean }) => ({ title: String(record.send), onClick: () => {} }));
  ZRApp.endpoints.registerMessageContextMenus('test', handler);
  const context = {} as ConversationContext;
  expect(ZRApp.endpoints.messageContextMenus(message, context)).toMatchObject([{ title: 'true' }]);
  expect(handler).toHaveBeenCalledWith(message, context);
  // The check before compares by content and would accept a copy; this one wants the very object.
  expect(handler.mock.lastCall![0]).toBe(message);
});

test('friend requests: one for each user, newest first; reading them takes the red count away at once', async () => {
  const refreshed = vi.fn();
  const changed = vi.fn();
  ZRApp.menus.setRefresh = refreshed;
  ZRApp.endpointManager.setMethod('test', changed, { category: EndpointCategory.friendApplyDataChange });
  const request = (uid: string, createdAt: number) => Object.assign(new FriendApply(), { uid, createdAt });
  // The second request of a replaces its first and, with time 3, comes before b with 2.
  for (const one of [request('a', 1), request('b', 2), request('a', 3)]) app.addFriendApply(one);
  // An update only replaces, and c has no request yet, so it must not show up in the list.
  app.updateFriendApply(request('c', 4));
  expect(app.getFriendApplys().map(({ uid }) => uid)).toEqual(['a', 'b']);

  get.mockResolvedValueOnce({ count: 2 });
  await app.setFriendApplysUnreadCount();
  expect(app.getFriendApplysUnreadCount()).toBe(2);
  // Adding requests and loading the count have already called both; only what the marking does
  // should count from here.
  refreshed.mockClear();
  changed.mockClear();
  vi.spyOn(ZRApp.apiClient, 'delete').mockRejectedValueOnce({ msg: '未知错误' });
  // The count is cleared before the service is asked, so it stays 0 although the caller gets the
  // failure.
  await expect(app.friendApplyMarkAllReaded()).rejects.toBeDefined();
  expect(app.getFriendApplysUnreadCount()).toBe(0);
  expect(refreshed).toHaveBeenCalledTimes(1);
  expect(changed).toHaveBeenCalledTimes(1);
});

test('avatar addresses', () => {
  const info = vi.spyOn(im.channelManager, 'getChannelInfo').mockReturnValue(undefined);
  const user = app.avatarUser('a/b');
  // The slash in the uid is encoded, else it would split the path.
  expect(user).toMatch(/^\/api\/v1\/users\/a%2Fb\/avatar\?v=.+-0$/);
  app.changeChannelAvatarTag(new Channel('a/b', 1));
  expect(app.avatarUser('a/b')).not.toBe(user);
  expect(app.avatarChannel(new Channel('v1', 3))).toBe('');
  info.mockReturnValue({ logo: 'http://pictures/1.png?size=2' } as never);
  // A full address is kept, and as it already has a query the version is joined with "&".
  expect(app.avatarGroup('g1')).toMatch(/^http:\/\/pictures\/1\.png\?size=2&v=/);
});

// Names overlap in these strings: Chrome also says Safari, Android also says Linux, and the iPhone
// also says Mac OS X. The more specific one has to win. Safari's version comes from "Version/", so
// without that part only the name is left.
test.each([
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/120.0.0.0 Safari/537.36', 'Windows 10.0', 'Chrome 120'],
  ['(Macintosh; Intel Mac OS X 10_15_7) Version/17.1 Safari/605.1', 'MacOS 10.15.7', 'Safari 17'],
  ['(Linux; Android 14; Pixel) Firefox/121.0', 'Android 14', 'Firefox 121'],
  ['(iPhone; CPU iPhone OS 16_2 like Mac OS X) Safari/604.1', 'iOS 16.2', 'Safari'],
  ['(X11; Linux x86_64)', 'Linux (version not available)', 'Unknown browser'],
  ['', 'Unknown OS and version', 'Unknown browser'],
])('%s', (userAgent, system, browser) => {
  expect([systemOf(userAgent), browserOf(userAgent)]).toEqual([system, browser]);
});
