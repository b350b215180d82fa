// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { Channel } from '../../../im/Channel';
import { Conversation } from '../../../im/Conversation';
import { FAVORITE_SEARCH_OPEN_EVENT } from '../../Service/favoriteSearch';
import { ConversationWrap } from '../../Service/Model';
import { ZRApp } from '../../Service/ZRApp';
import { type ConversationFilter, filterConversations } from './filterConversations';
import { handleGlobalSearchClick } from './handleGlobalSearchClick';

/**
 * The id g2 stands here twice, once with type 2 and once with type 1. A filter that looked at the
 * id alone would let both through.
 */
const rows = [
  ['u1', 1],
  ['g1', 2],
  ['v1', 3],
  ['g2', 2],
  ['g2', 1],
].map(([id, type]) => new ConversationWrap(new Conversation(new Channel(String(id), Number(type)))));

test.each<[ConversationFilter, string[]]>([
  ['all', ['u1-1', 'g1-2', 'v1-3', 'g2-2', 'g2-1']],
  ['person', ['u1-1', 'g2-1']],
  ['guild', ['g1-2', 'g2-2']],
  ['hall-favorite', ['g2-2']],
])('the tab %s shows %j', (filter, keys) => {
  // The set names g2 and u1, yet the favourites tab yields just g2-2: u1-1 and g2-1 have type 1
  // and fail the group check, and g1-2 isn't in the set.
  const shown = filterConversations(rows, filter, new Set(['g2', 'u1']));
  expect(shown.map(({ channel }) => channel.getChannelKey())).toEqual(keys);
});

const close = vi.fn();
const show = vi.spyOn(ZRApp.endpoints, 'showConversation').mockImplementation(() => {});
const open = vi.spyOn(window, 'open').mockReturnValue(null);
beforeEach(() => {
  // Clears the recorded calls but keeps the stubbed implementations, so that call counts start
  // from zero in each test.
  vi.clearAllMocks();
  ZRApp.apiClient.config.apiURL = 'https://files.example/';
  // Built anew each time, because a test below replaces getImageURL on this object.
  ZRApp.dataSource.commonDataSource = {
    getImageURL: (path: string) => `https://files.example/${path}`,
  } as typeof ZRApp.dataSource.commonDataSource;
});

test('people, groups and messages open their conversation, a message at its place', () => {
  // The expectations follow without an await, so the steps handed to leaveForChat and leavePage
  // must run synchronously here.
  handleGlobalSearchClick({ channel_id: 'g1', channel_type: 2 }, 'group', close);
  expect(show).toHaveBeenLastCalledWith(new Channel('g1', 2));
  const message = { message_seq: 42, channel: { channel_id: 'u1', channel_type: 1 } };
  handleGlobalSearchClick(message, 'message', close);
  expect(show).toHaveBeenLastCalledWith(new Channel('u1', 1), { initLocateMessageSeq: 42 });
  expect(close).toHaveBeenCalledTimes(2);
});

test.each([
  [
    'a/b.pdf',
    '排班&表#<mark>三月</mark>.pdf',
    'a/b.pdf?filename=%E6%8E%92%E7%8F%AD%26%E8%A1%A8%23%E4%B8%89%E6%9C%88.pdf',
  ],
  ['a?id=1', 'x.txt', 'a?id=1&filename=x.txt'],
  ['a', '\ud83d.txt', 'a?filename=%EF%BF%BD.txt'],
])('the file %s opens under its whole name, in the window of all files', (url, name, address) => {
  handleGlobalSearchClick({ payload: { url, name } }, 'file', close);
  expect(open).toHaveBeenCalledExactlyOnceWith(`https://files.example/${address}`, 'top');
  // A file leaves the search open, unlike the other hits.
  expect(close).not.toHaveBeenCalled();
});

test.each([
  ['https://elsewhere.example/a', [['https://elsewhere.example/a?filename=a', '_blank', 'noopener']]],
  [
    'https://files.example.elsewhere/a',
    [['https://files.example.elsewhere/a?filename=a', '_blank', 'noopener']],
  ],
  ['javascript:alert(1)//', []],
])('what else a sender names as a file gets no hold on this window: %s', (url, opened) => {
  // Hands the path back unchanged, so the url of the payload keeps its own host or scheme. The
  // second case merely begins like the file host and still counts as foreign.
  ZRApp.dataSource.commonDataSource.getImageURL = (path) => path;
  handleGlobalSearchClick({ payload: { url, name: 'a' } }, 'file', close);
  expect(open.mock.calls).toEqual(opened);
});

test('favourites are handed to their feature', () => {
  const heard = vi.fn();
  window.addEventListener(FAVORITE_SEARCH_OPEN_EVENT, (event) => heard((event as CustomEvent).detail));
  const item = { no: 'f1', search_keyword: '海报' };
  handleGlobalSearchClick(item, 'favorite', close);
  expect(heard).toHaveBeenLastCalledWith({ item, keyword: '海报' });
  // This hit has no search_keyword, so the keyword comes from its keyword field, and no item is
  // passed on.
  handleGlobalSearchClick({ keyword: '海报' }, 'favorite-more', close);
  expect(heard).toHaveBeenLastCalledWith({ item: undefined, keyword: '海报' });
});
