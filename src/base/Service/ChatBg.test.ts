// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { Channel } from '../../im/Channel';
import { ChannelTypeGroup } from '../../im/wire';
import { StorageService } from '../Utils/StorageService';
import {
  ensureNewChatBackground,
  getChatBg,
  getChatBgMode,
  migrateExistingChatBackgrounds,
  parseChatBgRecord,
  setChatBg,
  setChatBgMode,
  subscribeChatBg,
} from './ChatBg';
import { type AppearanceListener, registerDecorationAppearanceProvider } from './DecorationAppearance';
import { ZRApp } from './ZRApp';

const group = new Channel('g1', ChannelTypeGroup);
const other = new Channel('g2', ChannelTypeGroup);
const picture = 'https://a/1.jpg';
/**
 * Reads the raw text under the key built from account, channel type (2 for these groups) and
 * channel id, so a test can tell what was written from what is merely assumed on reading.
 */
const stored = (channel: Channel) => localStorage.getItem(`chatbg:me:2:${channel.channelID}`);

// Only storage, mocks and the uid start afresh. The subscribers, the account's background and the
// unmarked chats live in the module and carry over from test to test.
beforeEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
  ZRApp.loginInfo.uid = 'me';
});

// Text that isn't JSON is taken as a bare address, so the picture passes while "common/1.jpg"
// fails for lack of a drawable scheme. "null" does parse, and is turned down for having no
// version. The scheme is matched without regard to case, hence "DATA:".
test.each([
  ['{"version":2,"mode":"follow_account"}', 'follow_account', undefined],
  ['{"version":2,"mode":"custom","url":"DATA:image/png;base64,AA"}', 'custom', 'DATA:image/png;base64,AA'],
  [picture, 'custom', picture],
  ['{"version":2,"mode":"custom","url":"/api/v1/1.jpg"}', 'system_default', undefined],
  ['{"version":2,"mode":"custom","url":"javascript:alert(1)"}', 'system_default', undefined],
  ['{"version":3,"mode":"custom","url":"https://a"}', 'system_default', undefined],
  ['null', 'system_default', undefined],
  ['common/1.jpg', 'system_default', undefined],
])('%s is read as %s', (text, mode, url) => {
  expect(parseChatBgRecord(text)).toMatchObject({ mode, ...(url && { url }) });
});

test("a chat without a choice shows the account's background, and hears of a new one", () => {
  // Holds the listener that the module hands to the provider, so that the test can play a change
  // of the account's background.
  let wear: AppearanceListener = () => {};
  registerDecorationAppearanceProvider({
    subscribeMessageAppearance: vi.fn(),
    subscribeAccountBackground: (listener) => {
      wear = listener;
      return vi.fn();
    },
  });
  expect([getChatBgMode(group), getChatBg(group)]).toEqual(['follow_account', '']);
  const heard = vi.fn();
  const stop = subscribeChatBg(heard);
  // Calls made while subscribing don't count here.
  heard.mockClear();
  wear({ url: 'https://a/worn.png' });
  expect(heard.mock.calls).toEqual([[undefined, undefined]]);
  expect(getChatBg(group)).toBe('https://a/worn.png');

  setChatBg(group, picture);
  expect(heard).toHaveBeenLastCalledWith(group, picture);
  expect([getChatBg(group), getChatBg(other)]).toEqual([picture, 'https://a/worn.png']);
  // The new record has no url and doesn't follow the account, so the result is "" although the
  // account still wears a picture.
  setChatBgMode(group, 'system_default');
  expect(getChatBg(group)).toBe('');

  heard.mockClear();
  ZRApp.loginInfo.uid = 'another';
  // The first read notices the other uid, drops the worn background and announces that once; the
  // second finds the uid unchanged and stays silent.
  expect([getChatBg(group), getChatBg(group)]).toEqual(['', '']);
  expect(heard).toHaveBeenCalledOnce();
  stop();
  registerDecorationAppearanceProvider(null);
});

test('conversations that were there before backgrounds stay plain, later ones follow the account', () => {
  // An empty list returns before the flag is set, otherwise the real migration below would be
  // skipped.
  migrateExistingChatBackgrounds([]);
  localStorage.setItem('chatbg:me:2:g1', picture);
  migrateExistingChatBackgrounds([group, other]);
  expect(JSON.parse(stored(group)!)).toEqual({ version: 2, mode: 'custom', url: picture });
  expect(getChatBgMode(other)).toBe('system_default');

  const late = new Channel('g3', ChannelTypeGroup);
  // The flag is set by now, so this leaves the late chat without a record, and the next call can
  // let it follow the account. The other chat already has one, which is kept.
  migrateExistingChatBackgrounds([late]);
  ensureNewChatBackground(late);
  ensureNewChatBackground(other);
  expect([getChatBgMode(late), getChatBgMode(other)]).toEqual(['follow_account', 'system_default']);
});

test('a full storage loses no choice, and the next one that fits counts', () => {
  localStorage.setItem('chatbg:me:2:g1', picture);
  const setItem = vi.spyOn(StorageService.shared, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  // Neither write succeeds. The first chat's old text is still readable, and the second is
  // remembered in memory as plain.
  migrateExistingChatBackgrounds([group, other]);
  expect([getChatBg(group), getChatBgMode(other)]).toEqual([picture, 'system_default']);
  const heard = vi.fn();
  const stop = subscribeChatBg(heard);
  heard.mockClear();
  expect(() => setChatBg(other, picture)).toThrow('full');
  expect(heard).not.toHaveBeenCalled();
  stop();

  setItem.mockRestore();
  // A write that succeeds also takes the chat off the in-memory list; otherwise the stored picture
  // would stay hidden behind the plain default.
  setChatBg(other, picture);
  expect(getChatBg(other)).toBe(picture);
});
