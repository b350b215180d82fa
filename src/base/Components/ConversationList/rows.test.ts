// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { im } from '../../../im';
import { Channel, ChannelInfo } from '../../../im/Channel';
import { Conversation, ConversationExtra, Reminder } from '../../../im/Conversation';
import { Message } from '../../../im/Message';
import { ReminderType } from '../../../im/wire';
import { ChannelSettingManager } from '../../Service/ChannelSettingManager';
import { ConversationWrap } from '../../Service/Model';
import { TypingManager } from '../../Service/TypingManager';
import { ZRApp } from '../../Service/ZRApp';
import { conversationDigestText } from './conversationDigestText';
import { type ConversationActions, conversationMenus } from './conversationMenus';
import { onlineTip } from './onlineTip';
import { RowState, rowView } from './RowState';

/**
 * Type 2 is a group and type 1 a person; the digest, the typing text and the menu all depend on
 * it.
 */
const group = new Channel('g1', 2);
const friend = new Channel('u2', 1);

beforeEach(() => {
  // Keeps the tests from asking for channel info; what is known comes from know() alone.
  vi.spyOn(im.channelManager, 'needChannelInfo').mockImplementation(() => {});
  ZRApp.loginInfo.uid = 'me';
  know(new Channel('u2', 1), '南栖');
  know(new Channel('u3', 1), '顾北');
});

/**
 * Puts a name into the cache of the channel manager, where the code under test looks it up, and
 * returns the info so that a test can also pass it to notifyListeners.
 */
function know(channel: Channel, title: string, fields: Partial<ChannelInfo> = {}): ChannelInfo {
  const info = Object.assign(new ChannelInfo(), { channel, title, orgData: { displayName: title } }, fields);
  im.channelManager.setChannleInfoForCache(info);
  return info;
}

/**
 * Builds a conversation as the list holds it. Without a payload it has no last message. The fields
 * are laid over the message last, so they can replace the default sender 'u2', as the case of the
 * stranger does.
 */
function row(
  channel: Channel,
  payload: object | undefined,
  fields: object = {},
  draft = '',
): ConversationWrap {
  const conversation = new Conversation(channel);
  if (payload) {
    const content = im.decodeContent(payload);
    const message = Object.assign(new Message(), { channel, fromUID: 'u2', content });
    conversation.lastMessage = Object.assign(message, fields);
  }
  conversation.remoteExtra = Object.assign(new ConversationExtra(), { channel, draft });
  return new ConversationWrap(conversation);
}

const text = { type: 1, content: '晚上见' };
const revoked = (revoker: string) => ({ remoteExtra: { revoke: true, revoker } });

// These conversations are built while the file loads, before beforeEach has cached any name. That
// works because the digest looks names up only when the test runs.
test.each<[string, ConversationWrap, string]>([
  ['nothing', row(friend, undefined), ''],
  ['a text from a friend', row(friend, text), '晚上见'],
  ['a text in a group', row(group, text), '南栖: 晚上见'],
  ['a text of somebody unknown', row(group, text, { fromUID: 'stranger' }), '晚上见'],
  ['a draft', row(group, text, {}, '@[南栖] 半句'), '@南栖 半句'],
  ['a draft in a cleared chat', row(friend, undefined, {}, '半句'), '半句'],
  ['a deleted message', row(friend, text, { isDeleted: true }), ''],
  ['a message taken back', row(friend, text, revoked('u2')), '南栖撤回了一条消息'],
  ['a message taken back by oneself', row(group, text, revoked('me')), '你撤回了成员“南栖”的一条消息'],
  ['a message that burns', row(friend, { ...text, flame: 1 }), '[此消息为阅后即焚消息，请在手机端查看]'],
])('the preview of %s', (_, conversation, digest) => {
  expect(conversationDigestText(conversation)).toBe(digest);
});

/**
 * In milliseconds, while lastOffline is in seconds. 125 s is 2.08 minutes and rounds to 2; 3599 s
 * rounds up to 60 minutes, and 3600 s is already outside the hour. The last row makes lastOffline
 * 0.
 */
const now = 1_700_000_000_000;
test.each([
  [true, 0, ''],
  [false, 0, '刚刚'],
  [false, 30, '刚刚'],
  [false, 125, '2分钟'],
  [false, 3599, '60分钟'],
  [false, 3600, undefined],
  [false, now / 1000, undefined],
])('online %s, last seen %d s ago: %j', (online, seconds, tip) => {
  expect(onlineTip({ online, lastOffline: now / 1000 - seconds }, now)).toBe(tip);
});

test('a row is told of names and writers, and only when what it shows has changed', () => {
  // The message is from 'u2', so this row follows the group and that one person, besides the
  // typing in the group.
  const state = new RowState(row(group, text));
  const changed = vi.fn();
  const stop = state.subscribe(changed);
  const first = state.read();
  expect(first.digest).toBe('南栖: 晚上见');

  im.channelManager.notifyListeners(know(friend, '南栖'));
  expect(changed).toHaveBeenCalledTimes(1);
  // The listener is called although the name is the same, but read() finds equal values and hands
  // back the same object, which is what spares the row a new drawing.
  expect(state.read()).toBe(first);
  im.channelManager.notifyListeners(know(friend, '小栖'));
  expect(state.read().digest).toBe('小栖: 晚上见');

  TypingManager.shared.addTyping(group, 'u3', '顾北');
  expect(state.read().typing).toBe('顾北');
  TypingManager.shared.removeTyping(group);
  expect(state.read().typing).toBeUndefined();

  // Neither change concerns the row: 'u3' isn't in its digest, and the typing is in another chat.
  changed.mockClear();
  im.channelManager.notifyListeners(know(new Channel('u3', 1), '别人'));
  TypingManager.shared.addTyping(friend, 'u2', '南栖');
  expect(changed).not.toHaveBeenCalled();
  // In a chat with one person the writer needs no name, so an empty string says that they are
  // typing and undefined that nobody is.
  expect(rowView(row(friend, text)).typing).toBe('');
  stop();
  im.channelManager.notifyListeners(know(friend, '南栖'));
  expect(changed).not.toHaveBeenCalled();
  // TypingManager is shared, so the entry would otherwise stay for the tests that follow.
  TypingManager.shared.removeTyping(friend);
});

const favorites = { groupNos: new Set<string>(), loading: false, error: '', changing: false };
const actions = {
  clearMentions: vi.fn(),
  close: vi.fn(),
  clearMessages: vi.fn(),
  clearAndClose: vi.fn(),
  reloadHallFavorites: vi.fn(),
  toggleHallFavorite: vi.fn(),
} satisfies ConversationActions;
const titles = (...args: Parameters<typeof conversationMenus>) =>
  conversationMenus(...args).map(({ title }) => title);

test('the menu of a friend, and that of a group with its states', () => {
  const always = ['关闭聊天窗口', '清空聊天记录', '关闭窗口并清空聊天记录'];
  // The count is set on the wrapped conversation, from which the wrapper takes it.
  const unread = (channel: Channel, count: number) => {
    const conversation = row(channel, text);
    conversation.conversation.unread = count;
    return conversation;
  };
  // Even with 3 unread messages a friend gets neither the mention entry nor the favourite one, as
  // both are for groups.
  expect(titles(unread(friend, 3), favorites, actions)).toEqual(['置顶', '开启免打扰', ...always]);

  know(group, '运营群', { top: true, mute: true });
  const own = ['取消置顶', '关闭免打扰'];
  expect(titles(unread(group, 3), favorites, actions)).toEqual([
    ...own,
    '清除 @ 提醒',
    '添加到排档收藏',
    ...always,
  ]);
  // Leaving the action out is how a caller says that favourites aren't offered; the entry then has
  // to be gone altogether.
  const { toggleHallFavorite: _, ...without } = actions;
  expect(titles(unread(group, 0), favorites, without)).toEqual([...own, ...always]);

  // The reminder is put on the conversation that the manager holds, not on the one given to the
  // menu. With 0 unread, only that reminder can bring the entry.
  const reminder = { channel: group, reminderType: ReminderType.mentionMe };
  const conversation = im.conversationManager.take(row(group, text).lastMessage!).channel;
  im.conversationManager.findConversation(conversation)!.reminders = [
    Object.assign(new Reminder(), reminder),
  ];
  expect(titles(unread(group, 0), favorites, without)).toContain('清除 @ 提醒');
  // Takes the shared conversation and its reminder away again, so that later menus of the group
  // don't show the entry.
  im.conversationManager.removeConversation(group);
});

// Two states are set at once in some rows to fix which one wins: an error over a change, and
// loading over an error.
test.each([
  [{ groupNos: new Set(['g1']) }, '移出排档收藏', actions.toggleHallFavorite],
  [{ changing: true, groupNos: new Set(['g1']) }, '正在更新排档收藏…', undefined],
  [{ error: '服务忙', changing: true }, '排档收藏加载失败，点击重试', actions.reloadHallFavorites],
  [{ loading: true, error: '服务忙' }, '正在读取排档收藏…', undefined],
])('the favourite entry with %j reads %s', (state, title, action) => {
  const entry = conversationMenus(row(group, text), { ...favorites, ...state }, actions).find((one) =>
    one.title.includes('排档收藏'),
  );
  // toEqual treats a missing onClick and an undefined one alike, so the waiting entries match.
  expect(entry).toEqual({ title, onClick: action });
});

test('pinning and muting turn what is set, and wait for the info', () => {
  const top = vi.spyOn(ChannelSettingManager.shared, 'top').mockResolvedValue();
  const mute = vi.spyOn(ChannelSettingManager.shared, 'mute').mockResolvedValue();
  const press = (channel: Channel) => {
    // Relies on pin and mute being the first two entries.
    const [pin, silence] = conversationMenus(row(channel, text), favorites, actions);
    pin.onClick?.();
    silence.onClick?.();
  };
  // know() is never called for this channel, so it has no info and the clicks must do nothing.
  press(new Channel('unknown', 2));
  expect(top).not.toHaveBeenCalled();
  // Only top is set, so pressing turns it to false, while mute, which isn't set, turns to true.
  know(group, '运营群', { top: true });
  press(group);
  expect(top).toHaveBeenCalledWith(false, group);
  expect(mute).toHaveBeenCalledWith(true, group);
});
