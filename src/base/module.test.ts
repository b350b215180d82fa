// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { im } from '../im';
import { Channel, ChannelInfo } from '../im/Channel';
import { Message } from '../im/Message';
import { ChannelTypeGroup, ChannelTypePerson, type Payload } from '../im/wire';
import { BaseModule } from './module';
import { UserRelation } from './Service/Const';
import { type CommonDataSourceAPI, Contacts } from './Service/DataSource/DataSource';
import { playMessageTone } from './Service/messageTone';
import { TypingManager } from './Service/TypingManager';
import { ZRApp } from './Service/ZRApp';

// Vitest lifts this above the imports, so the module under test gets the silent tone too, and its
// calls can be counted.
vi.mock('./Service/messageTone', () => ({ playMessageTone: vi.fn() }));

/**
 * Takes the place of the browser's class and records every instance. Closing only turns `isOpen`
 * off, so a test can still look at a notification that has gone.
 */
class DesktopNotification {
  static shown: DesktopNotification[] = [];
  onclick?: () => void;
  isOpen = true;
  constructor(
    readonly title: string,
    readonly options: NotificationOptions,
  ) {
    DesktopNotification.shown.push(this);
  }
  close() {
    this.isOpen = false;
  }
}

/**
 * The mocked query hands out this one object, so a test changes the permission by writing to
 * `state`; the type drops the `readonly` that would forbid it.
 */
const permission = { state: 'granted' } as {
  -readonly [field in keyof PermissionStatus]: PermissionStatus[field];
};
vi.spyOn(navigator.permissions, 'query').mockResolvedValue(permission);
const group = new Channel('g1', ChannelTypeGroup);
const syncMembers = vi.spyOn(im.channelManager, 'syncSubscribes').mockResolvedValue();
const fetchInfo = vi.spyOn(im.channelManager, 'fetchChannelInfo').mockResolvedValue(new ChannelInfo());
/**
 * Collects the listeners instead of the real chat manager, so that `receive` can deliver a message
 * without a connection.
 */
const receivers: ((message: Message) => void)[] = [];
vi.spyOn(im.chatManager, 'addMessageListener').mockImplementation((receiver) => receivers.push(receiver));
vi.spyOn(console, 'log').mockImplementation(() => {});
// Has to come after the spies, or its message listener would not land in `receivers`. It runs once
// for the whole file, as a second run would add the listener again and double each tone.
new BaseModule().init();

/**
 * `fields` come last and therefore win, as with `mute`.
 */
function know(channel: Channel, displayName: string, fields: Partial<ChannelInfo> = {}): void {
  const info = Object.assign(new ChannelInfo(), { channel, orgData: { displayName }, ...fields });
  im.channelManager.setChannleInfoForCache(info);
}

/**
 * Delivers a message as if `u2` had written it in the group, unless `fields` say otherwise. The
 * payload goes through the real decoding, so the contents registered by `init` are used as well.
 */
function receive(payload: Payload, fields: Partial<Message> = {}): void {
  const message = Object.assign(new Message(), { channel: group, fromUID: 'u2', ...fields });
  message.header.reddot = true;
  message.content = im.decodeContent(payload);
  for (const receiver of receivers) receiver(message);
}

const hello = { type: 1, content: '今晚八点开麦' };
const shown = () => DesktopNotification.shown;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('Notification', DesktopNotification);
  // This object outlives each test, so a denial has to be taken back here.
  permission.state = 'granted';
  DesktopNotification.shown = [];
  vi.mocked(playMessageTone).mockClear();
  ZRApp.loginInfo.uid = 'me';
  ZRApp.shared.notificationIsClose = false;
  const getImageURL = (path: string) => `/api/v1/${path}`;
  ZRApp.dataSource.commonDataSource = { getImageURL } as CommonDataSourceAPI;
  // Both are stored afresh for each test, so that a muted group doesn't stay muted for the next.
  know(group, '运营群');
  know(new Channel('u2', ChannelTypePerson), '南栖');
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a message is shown with its group and sender, and a click leads to it', () => {
  const show = vi.spyOn(ZRApp.endpoints, 'showConversation').mockImplementation(() => {});
  receive(hello);
  const [notification] = shown();
  expect(notification.title).toBe('运营群');
  expect(notification.options).toMatchObject({ body: '南栖: 今晚八点开麦', tag: 'message' });
  expect(playMessageTone).toHaveBeenCalledOnce();
  notification.onclick!();
  expect(notification.isOpen).toBe(false);
  expect(show).toHaveBeenCalledWith(group);
});

// The second one, shown at 3000 ms, closes the first. At 7900 ms it is still open, although the
// first one's five seconds ended at 5000 ms, and at 8100 ms it has closed: its time counts from
// its own beginning.
test('one notification at a time, each for five seconds', () => {
  receive(hello);
  vi.advanceTimersByTime(3000);
  receive(hello);
  expect(shown().map(({ isOpen }) => isOpen)).toEqual([false, true]);
  vi.advanceTimersByTime(4900);
  expect(shown()[1].isOpen).toBe(true);
  vi.advanceTimersByTime(200);
  expect(shown()[1].isOpen).toBe(false);
});

// Each row gives the expected outcome and a change made just before the message arrives, after the
// common setup. Showing and sounding are told apart because a muted chat or a missing permission
// stops only the first.
test.each<[string, { shows: boolean; sounds: boolean }, () => void]>([
  ['a muted chat only sounds', { shows: false, sounds: true }, () => know(group, '运营群', { mute: true })],
  [
    'without permission it only sounds',
    { shows: false, sounds: true },
    () => Object.assign(permission, { state: 'denied' }),
  ],
  [
    'switched off, nothing happens',
    { shows: false, sounds: false },
    () => Object.assign(ZRApp.shared, { notificationIsClose: true }),
  ],
  [
    'an unknown chat is shown all the same',
    { shows: true, sounds: true },
    () => vi.spyOn(im.channelManager, 'getChannelInfo').mockReturnValueOnce(undefined),
  ],
])('%s', (_name, { shows, sounds }, arrange) => {
  arrange();
  receive(hello);
  expect(shown()).toHaveLength(shows ? 1 : 0);
  expect(playMessageTone).toHaveBeenCalledTimes(sounds ? 1 : 0);
});

// A notice is silent even though `u2` is its sender, so its type alone must keep it from being
// shown.
test('own messages from another device and notices are silent', () => {
  receive(hello, { fromUID: 'me' });
  receive({ type: 1002, content: '{0} 加入群聊', extra: [] });
  expect(shown()).toEqual([]);
  expect(playMessageTone).not.toHaveBeenCalled();
});

test('any message ends the typing row of its chat; notices renew what they tell of', () => {
  // Forgets calls from earlier tests, which would spoil the exact count below; the mocked results
  // stay.
  vi.clearAllMocks();
  // Without a row to begin with, the check after the message would prove nothing.
  TypingManager.shared.addTyping(group, 'u2', '南栖');
  receive({ type: 1005, content: '' });
  expect(TypingManager.shared.hasTyping(group)).toBe(false);
  expect(fetchInfo).toHaveBeenCalledWith(group);
  receive({ type: 1003, content: '' });
  expect(syncMembers).toHaveBeenCalledExactlyOnceWith(group);
});

test('the stored name, number and sex follow the own profile', () => {
  const me = new Channel('me', ChannelTypePerson);
  const orgData = { short_no: '660101', sex: 1 };
  im.channelManager.notifyListeners(
    Object.assign(new ChannelInfo(), { channel: me, title: '知夏', orgData }),
  );
  // The group's info comes last and has neither number nor sex, so the check below fails if infos
  // of other channels are stored too.
  im.channelManager.notifyListeners(
    Object.assign(new ChannelInfo(), { channel: group, title: '运营群', orgData: {} }),
  );
  expect(ZRApp.loginInfo).toMatchObject({ name: '知夏', shortNo: '660101', sex: 1 });
});

test('a block on another device renews the contacts, once', () => {
  const sync = vi.spyOn(ZRApp.dataSource, 'contactsSync').mockResolvedValue();
  const channel = new Channel('u2', ChannelTypePerson);
  ZRApp.dataSource.contactsList = [Object.assign(new Contacts(), { uid: 'u2', status: 1 })];
  // The contact begins unblocked. The first info agrees with that and must not sync, which the
  // check at the start of the second round proves; the second info differs and syncs once.
  for (const status of [UserRelation.friend, UserRelation.blacklist]) {
    expect(sync).not.toHaveBeenCalled();
    im.channelManager.notifyListeners(Object.assign(new ChannelInfo(), { channel, orgData: { status } }));
  }
  expect(sync).toHaveBeenCalledOnce();
});
