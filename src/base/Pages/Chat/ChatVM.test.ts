// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { im } from '../../../im';
import { ConnectStatus } from '../../../im/api';
import { Channel, ChannelInfo } from '../../../im/Channel';
import { Conversation } from '../../../im/Conversation';
import { Message } from '../../../im/Message';
import { HallFavoriteGroupService } from '../../Hall/HallFavoriteGroups';
import { ProhibitwordsService } from '../../Service/ProhibitwordsService';
import { ZRApp } from '../../Service/ZRApp';
import { ChatVM } from './ChatVM';

/**
 * Only groupNo matters in most of these tests, so the other fields stay empty.
 */
const favorite = (groupNo: string) => ({ groupNo, name: '', avatar: '', favoritedAt: '' });
const friend = (id: string) => new Channel(id, 1);

let seq = 0;
/**
 * Each call takes the next seq, so no two messages share a clientMsgNo. ChatVM compares that
 * number to tell whether a deleted message was the last one.
 */
function message(channel: Channel, timestamp: number, content: string): Message {
  seq += 1;
  const fields = { channel, timestamp, messageSeq: seq, clientMsgNo: `no${seq}`, fromUID: 'u9' };
  return Object.assign(new Message(), fields, { content: im.decodeContent({ type: 1, content }) });
}

function conversation(id: string, timestamp: number, top = 0): Conversation {
  // This must run before the fields are built: it raises seq, and newestSeq then equals the
  // messageSeq of this last message.
  const lastMessage = message(friend(id), timestamp, `来自 ${id}`);
  const fields = { lastMessage, timestamp, newestSeq: seq, extra: { top } };
  return Object.assign(new Conversation(friend(id)), fields);
}

let vm: ChatVM;
const listed = () => vm.conversations.map(({ channel }) => channel.channelID);
/**
 * Sets what the next sync returns; it doesn't start one.
 */
const answer = (...conversations: Conversation[]) => {
  im.provider.syncConversationsCallback = async () => conversations;
};

beforeEach(async () => {
  localStorage.clear();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // It has to return a promise, because ChatVM chains a catch onto it for favourites without known
  // channel info.
  vi.spyOn(im.channelManager, 'fetchChannelInfo').mockResolvedValue(new ChannelInfo());
  vi.spyOn(im.channelManager, 'needChannelInfo').mockImplementation(() => {});
  vi.spyOn(HallFavoriteGroupService.shared, 'list').mockResolvedValue([favorite('g1'), favorite('g2')]);
  vm = new ChatVM();
  vm.didMount();
  answer(conversation('a', 100), conversation('pinned', 10, 1), conversation('b', 200));
  // Mounting asks for the list only when connected, so the tests ask for it themselves. Every test
  // then starts from pinned (10), b (200) and a (100).
  await vm.reloadRequestConversationList();
});

afterEach(() => {
  vm.didUnMount();
  // The im managers are shared by all tests, so leftovers would leak into the next one. The loop
  // runs over a copy because it removes entries as it goes.
  for (const { channel } of [...im.conversationManager.conversations]) {
    im.conversationManager.removeConversation(channel);
  }
});

test('pinned conversations stand first, then the newest', () => {
  expect(listed()).toEqual(['pinned', 'b', 'a']);
});

test('a message moves its conversation, and only that one is drawn again', () => {
  // The copy is needed: an update replaces the wrap inside the same array and sorts it in place,
  // so a mere reference would already contain the new row and the filter below would find nothing.
  const before = [...vm.conversations];
  im.conversationManager.take(message(friend('a'), 300, '新消息'));
  expect(listed()).toEqual(['pinned', 'a', 'b']);
  expect(
    vm.conversations.filter((row) => !before.includes(row)).map(({ channel }) => channel.channelID),
  ).toEqual(['a']);
});

// An added conversation is put in front without sorting, even above the pinned one. The update of
// a at 250 then sorts everything: pinned, new (300), a (250), b (200).
test('a new conversation comes first and stays there until the next change sorts the list', () => {
  im.conversationManager.take(message(friend('new'), 300, '你好'));
  expect(listed()).toEqual(['new', 'pinned', 'b', 'a']);
  im.conversationManager.take(message(friend('a'), 250, '在'));
  expect(listed()).toEqual(['pinned', 'new', 'a', 'b']);
  im.conversationManager.removeConversation(friend('new'));
  expect(listed()).toEqual(['pinned', 'a', 'b']);
});

test('pinning reorders as soon as the changed info is there', () => {
  const info = (top: boolean) => Object.assign(new ChannelInfo(), { channel: friend('a'), top });
  // Now both a and pinned are on top, and a wins by its later time, 100 against 10. Unpinned
  // again, it falls behind b with 200.
  im.channelManager.notifyListeners(info(true));
  expect(listed()).toEqual(['a', 'pinned', 'b']);
  im.channelManager.notifyListeners(info(false));
  expect(listed()).toEqual(['pinned', 'b', 'a']);
});

// Masking happens where a conversation is wrapped into a row, so both ways in are tried: a single
// message that arrives, and a whole synced list.
test('previews are masked', async () => {
  vi.spyOn(ProhibitwordsService.shared, 'filter').mockImplementation((text) => text.replace('坏话', '**'));
  const digest = () => vm.findConversation(friend('a'))?.lastMessage?.content.conversationDigest;
  im.conversationManager.take(message(friend('a'), 300, '一句坏话'));
  expect(digest()).toBe('一句**');
  answer(Object.assign(conversation('a', 400), { lastMessage: message(friend('a'), 400, '又是坏话') }));
  await vm.reloadRequestConversationList();
  expect(digest()).toBe('又是**');
});

// The rejection is caught inside the reload, so awaiting it doesn't throw. Only the flag and the
// timer for the next attempt change.
test('a failed sync leaves the list as it was', async () => {
  im.provider.syncConversationsCallback = () => Promise.reject(new Error('offline'));
  await vm.reloadRequestConversationList();
  expect(listed()).toEqual(['pinned', 'b', 'a']);
  expect(vm.conversationsFailed).toBe(true);
});

test('a missed first connection is no failure of the list until it stays missing', async () => {
  vi.useFakeTimers();
  const listen = vi.spyOn(im.connectManager, 'addConnectStatusListener');
  const starting = new ChatVM();
  starting.didMount();
  // The spy was set after the shared vm had mounted, so the first recorded call belongs to the new
  // one.
  const follow = listen.mock.calls[0]![0];
  follow(ConnectStatus.Disconnect);
  // One second is half of the two that ChatVM waits, so connecting next still cancels the failure.
  await vi.advanceTimersByTimeAsync(1000);
  const answers: ((list: Conversation[]) => void)[] = [];
  im.provider.syncConversationsCallback = () => new Promise((resolve) => answers.push(resolve));
  // The later repeat reads this status instead of the last event, so it must stay Connected
  // although a Disconnect follows.
  const status = vi.spyOn(im.connectManager, 'status', 'get').mockReturnValue(ConnectStatus.Connected);
  follow(ConnectStatus.Connected);
  await vi.advanceTimersByTimeAsync(5000);
  expect(starting.conversationsFailed).toBe(false);
  follow(ConnectStatus.Disconnect);
  await vi.advanceTimersByTimeAsync(5000);
  expect(starting.conversationsFailed).toBe(true);

  // An answer that the line has swallowed is asked for again.
  await vi.advanceTimersByTimeAsync(30_000);
  // The first request at second 1 is never answered. Its repeat is due 30 seconds later, at 31,
  // and the clock now stands at 41, so the second resolver exists.
  answers[1]!([]);
  await vi.advanceTimersByTimeAsync(0);
  expect(starting.conversationBaselineComplete).toBe(true);
  starting.didUnMount();
  status.mockRestore();
  vi.useRealTimers();
});

test('deleting the last message puts the one before it into the list', () => {
  const last = vm.findConversation(friend('a'))!.lastMessage!;
  const older = message(friend('a'), 90, '更早的');
  // This message isn't the last one of a, so the preview must stay.
  ZRApp.shared.notifyMessageDeleteListener(message(friend('a'), 80, '别的'), undefined);
  expect(vm.findConversation(friend('a'))!.lastMessage).toBe(last);
  ZRApp.shared.notifyMessageDeleteListener(last, older);
  expect(vm.findConversation(friend('a'))!.lastMessage).toBe(older);
});

test('clearing empties preview and count, except for what arrives meanwhile', async () => {
  const cleared = vi.fn();
  ZRApp.endpointManager.setMethod('clearChannelMessages', cleared);
  // Replaced at each request, which lets the test decide when the service answers.
  let answerClear = () => {};
  const clearConversationMessages = vi.fn(() => new Promise<void>((resolve) => (answerClear = resolve)));
  ZRApp.conversationProvider = { clearConversationMessages } as unknown as typeof ZRApp.conversationProvider;
  const row = () => vm.findConversation(friend('a'))!;

  await vm.clearMessages(friend('nobody'));
  expect(clearConversationMessages).not.toHaveBeenCalled();

  row().conversation.unread = 5;
  const clearing = vm.clearMessages(friend('a'));
  // This works only because the request goes out before clearMessages first waits; otherwise the
  // empty function would be called and the test would hang.
  answerClear();
  await clearing;
  expect([row().lastMessage, row().unread]).toEqual([undefined, 0]);
  expect(cleared).toHaveBeenCalledWith(friend('a'));

  // The message comes in between request and answer, so clearing must keep it as the preview, with
  // one unread.
  const later = vm.clearMessages(friend('a'));
  const arrived = message(friend('a'), 500, '刚到');
  arrived.header.reddot = true;
  im.conversationManager.take(arrived);
  answerClear();
  await later;
  expect([row().lastMessage, row().unread]).toEqual([arrived, 1]);
});

test('a favourite that is added while the list loads stays in it', async () => {
  let answerList = (_: ReturnType<typeof favorite>[]) => {};
  vi.mocked(HallFavoriteGroupService.shared.list).mockReturnValue(
    new Promise((resolve) => {
      answerList = resolve;
    }),
  );
  const loading = vm.reloadHallFavoriteGroups();
  expect(vm.hallFavoritesLoading).toBe(true);
  vi.spyOn(ZRApp.apiClient, 'put').mockResolvedValue({ group_no: 'g3' });
  await expect(vm.toggleHallFavorite('g3')).resolves.toBe(true);
  // Adding g3 raised the change version after the load had noted it, so this older answer is
  // dropped. Otherwise only g1 would be left.
  answerList([favorite('g1')]);
  await loading;
  expect([...vm.hallFavoriteGroupNos]).toEqual(['g3', 'g1', 'g2']);
  expect(vm.hallFavoritesLoading).toBe(false);
});

test('a failed load says why, until a change from elsewhere shows what is known', async () => {
  vi.mocked(HallFavoriteGroupService.shared.list).mockRejectedValue({ msg: '服务忙' });
  await vm.reloadHallFavoriteGroups();
  expect(vm.hallFavoritesError).toBe('服务忙');
  vi.spyOn(ZRApp.apiClient, 'delete').mockResolvedValue(undefined);
  // Called on the service and not on the view model, so the change arrives through the
  // subscription, which clears the error and drops g1 from the groups kept since before the
  // failure.
  await HallFavoriteGroupService.shared.remove('g1');
  expect(vm.hallFavoritesError).toBe('');
  expect([...vm.hallFavoriteGroupNos]).toEqual(['g2']);
});

test('favourites without a conversation are listed under what they are called', () => {
  const group = new Channel('g2', 2);
  im.conversationManager.take(message(group, 300, '大家好'));
  // The slash shows that the number is encoded in the logo path, while the channel keeps it as it
  // is.
  vm.hallFavoriteGroups = [{ ...favorite('g/1'), name: '晚风电台' }, favorite('g2')];
  const rows = vm.hallFavoriteConversations();
  expect(rows.map(({ channel }) => channel.channelID)).toEqual(['g/1', 'g2']);
  expect(rows[0].channelInfo).toMatchObject({ title: '晚风电台', logo: 'groups/g%2F1/avatar' });
  expect(rows[1]).toBe(vm.findConversation(group));
  expect(vm.hallFavoriteConversations()[0]).toBe(rows[0]);
});
