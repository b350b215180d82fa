// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { im } from '../../im';
import { Channel, ChannelInfo } from '../../im/Channel';
import { ConversationAction } from '../../im/Conversation';
import { Message } from '../../im/Message';
import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';
import { toast } from '../Components/Look/toast';
import { EndpointCategory } from './Const';
import { obeyCommand } from './commands';
import { FriendApplyState } from './FriendApply';
import { playMessageTone } from './messageTone';
import { ZRApp } from './ZRApp';

// Lets the test count the tones without playing one.
vi.mock('./messageTone', () => ({ playMessageTone: vi.fn() }));

const group = new Channel('g1', ChannelTypeGroup);
const friend = new Channel('u2', ChannelTypePerson);
const syncContacts = vi.spyOn(ZRApp.dataSource, 'contactsSync');
const fetchInfo = vi.spyOn(im.channelManager, 'fetchChannelInfo');
/**
 * Registered once for all tests, so its calls add up until a mock is cleared.
 */
const changed = vi.fn();
im.conversationManager.addConversationListener(changed);

beforeEach(() => {
  localStorage.clear();
  // Forgets the calls but keeps the implementations, so the answers are set again below, also
  // after a test that made them reject.
  vi.clearAllMocks();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(ZRApp.apiClient, 'get').mockResolvedValue({ count: 1 });
  fetchInfo.mockResolvedValue(new ChannelInfo());
  syncContacts.mockResolvedValue();
  Object.assign(ZRApp.loginInfo, { uid: 'me', token: 'token' });
});

/**
 * Decodes the command from its wire form and hands it over directly, without a connection. The
 * timestamp 1700 comes back later as `createdAt` of a friend request.
 */
function receive(cmd: string, param: object, channel = group, fromUID = 'u2'): void {
  const command = Object.assign(new Message(), { channel, fromUID, timestamp: 1700 });
  command.content = im.decodeContent({ type: 99, cmd, param });
  obeyCommand(command);
}

/** A conversation with one message in it. */
function conversationIn(channel: Channel) {
  // `group` is shared by the tests; without this, the unread count and last message of an earlier
  // one would still be there.
  im.conversationManager.removeConversation(channel);
  const message = Object.assign(new Message(), { channel, messageID: '9007199254740993', fromUID: 'u2' });
  message.content = im.decodeContent({ type: 1, content: '在吗' });
  im.conversationManager.take(message);
  // Only notifications that the tested command causes should count, not those from setting up the
  // conversation.
  changed.mockClear();
  return im.conversationManager.findConversation(channel)!;
}

// Missing and negative counts both end at 0: `undefined || 0` is 0, and `Math.max(0, -3)` is 0.
test.each([
  [3, 3],
  [-3, 0],
  [undefined, 0],
])('a count of %s unread messages from another device becomes %s', (unread, shown) => {
  const conversation = conversationIn(group);
  conversation.unread = 9;
  receive('unreadClear', { channel_id: 'g1', channel_type: 2, unread });
  expect(conversation.unread).toBe(shown);
  expect(changed).toHaveBeenCalledExactlyOnceWith(conversation, ConversationAction.update);
  // No conversation is known for this channel, so the handler returns before it notifies and the
  // count of calls stays at one.
  receive('unreadClear', { channel_id: 'nobody', channel_type: 1, unread });
  expect(changed).toHaveBeenCalledOnce();
});

// Both ids become 9007199254740992 when read as numbers, because 2^53 + 1 has no exact form there.
// Only a comparison as strings leaves the message alone at the first command and revokes it at the
// second.
test('a revoked last message says so in the list, by its exact id', () => {
  const { lastMessage } = conversationIn(group);
  receive('messageRevoke', { message_id: '9007199254740992' });
  expect(lastMessage!.remoteExtra.revoke).toBe(false);
  receive('messageRevoke', { message_id: '9007199254740993' });
  expect(lastMessage!.remoteExtra).toMatchObject({ revoke: true, revoker: 'u2' });
  expect(changed).toHaveBeenCalledOnce();
});

test('a friend request is kept, counted and heard, and settled once it is accepted', () => {
  const redraw = vi.fn();
  ZRApp.endpointManager.setMethod('test', redraw, { category: EndpointCategory.friendApplyDataChange });
  receive('friendRequest', { apply_uid: 'u2', apply_name: '南栖', remark: '我是南栖', token: 't' });
  const request = { uid: 'u2', to_name: '南栖', remark: '我是南栖', token: 't', createdAt: 1700 };
  expect(ZRApp.shared.getFriendApplys()).toEqual([
    expect.objectContaining({ ...request, unread: true, status: FriendApplyState.apply }),
  ]);
  expect(ZRApp.apiClient.get).toHaveBeenCalledWith('/user/reddot/friendApply');
  expect(playMessageTone).toHaveBeenCalledOnce();

  // Without `to_uid` the command is dropped before anything is synced or settled.
  receive('friendAccept', { from_uid: 'me' });
  expect(syncContacts).not.toHaveBeenCalled();
  // From here on only redraws that the acceptance causes are counted.
  redraw.mockClear();
  receive('friendAccept', { to_uid: 'u2', from_uid: 'me' });
  expect(syncContacts).toHaveBeenCalledOnce();
  expect(fetchInfo).toHaveBeenCalledWith(new Channel('me', ChannelTypePerson));
  expect(ZRApp.shared.getFriendApplys()).toEqual([
    expect.objectContaining({ ...request, unread: false, status: FriendApplyState.accepted }),
  ]);
  expect(redraw).toHaveBeenCalledOnce();
});

// Each row gives the extra parameters, the failure of the info request, the expected notices and
// the sender. Notices left `undefined` mean that the chat stays open; an empty list means that it
// closes without a word.
test.each([
  ['the service says that the group was ended', { disbanded: 1 }, undefined, ['该群聊已解散']],
  ['its group is refused', {}, { status: 400 }, ['该群聊已解散，或你已不在群中']],
  ['the user has left it in another window', {}, { status: 400 }, [], 'me'],
  ['the user can still read it', {}, undefined, undefined],
  ['there is no answer', {}, { error: {} }, undefined],
])('the open chat of a deleted conversation, when %s', async (_when, said, failure, notices, by = 'u2') => {
  // Rows without a failure keep the default answer, which stands for a user who can still read the
  // group. `{ error: {} }` stands for a request that got no answer, which must not close the chat.
  if (failure) fetchInfo.mockRejectedValueOnce(failure);
  const close = vi.spyOn(ZRApp.endpoints, 'closeConversation').mockImplementation(() => {});
  ZRApp.shared.openChannel = group;
  const notice = vi.spyOn(toast, 'info').mockImplementation(() => {});
  receive('conversationDeleted', { channel_id: 'g1', channel_type: 2, ...said }, group, by);
  // The membership check runs in promises; a timer fires after they have settled, so the
  // expectations see the outcome.
  await new Promise((resolve) => setTimeout(resolve));
  expect(close.mock.calls).toEqual(notices ? [[group]] : []);
  expect(notice.mock.calls.flat()).toEqual(notices ?? []);
});

test('who goes offline was last seen now; an unknown person is asked for', () => {
  // Nothing is cached for this person yet, and the mocked request puts nothing into the cache, so
  // the info can be set by hand below.
  receive('onlineStatus', { uid: 'u2', online: 1 });
  expect(fetchInfo).toHaveBeenCalledWith(friend);

  // The handler alters the cached object itself, which is why `info` can be checked directly
  // afterwards.
  const info = Object.assign(new ChannelInfo(), { channel: friend, online: true });
  im.channelManager.setChannleInfoForCache(info);
  const told = vi.fn();
  im.channelManager.addListener(told);
  receive('onlineStatus', { uid: 'u2', online: 0 });
  expect(info.online).toBe(false);
  // The time is taken from the running clock, so a few seconds of difference are allowed. A value
  // in milliseconds would fail by far.
  expect(Math.abs(info.lastOffline - Date.now() / 1000)).toBeLessThan(5);
  expect(told).toHaveBeenCalledWith(info);
});

test('nothing that fails, or that a feature listens for, gets in the way; no parameter is logged', async () => {
  syncContacts.mockRejectedValue({ msg: '未知错误', status: 500 });
  fetchInfo.mockRejectedValue({ msg: '未知错误', status: 500 });
  receive('friendDeleted', {});
  receive('userAvatarUpdate', { uid: 'u2' });
  receive('hallQueueUpdated', { token: 'secret' });
  // The name of a property that plain objects inherit: looked up on an object it would find a
  // function, in the map it finds nothing.
  receive('constructor', {});
  // Two commands fail, the contacts sync and the avatar refresh, and each failure is logged once,
  // after its promise has rejected.
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalledTimes(2));
  expect(console.warn).toHaveBeenCalledWith('刷新用户头像的频道资料失败', '未知错误', 500);
  expect(JSON.stringify(vi.mocked(console.log).mock.calls)).not.toContain('secret');
});

test('whatever others do a hundred times is asked about once at a time, the last time after the last command', async () => {
  const get = vi.mocked(ZRApp.apiClient.get);
  // `ask` is the mock that each command ends up calling; a friend request is followed by a request
  // for the count.
  const kinds = [
    { cmd: 'channelUpdate', param: { channel_id: 'g9', channel_type: 2 }, ask: fetchInfo },
    { cmd: 'userAvatarUpdate', param: { uid: 'u9' }, ask: fetchInfo },
    { cmd: 'friendRequest', param: { apply_uid: 'u9', apply_name: '半夏' }, ask: get },
    { cmd: 'friendDeleted', param: {}, ask: syncContacts },
  ];
  for (const { cmd, param, ask } of kinds) {
    // What an earlier command has asked for is over.
    await new Promise((resolve) => setTimeout(resolve));
    // Becomes the `resolve` of the first request once that has begun, so the test decides how long
    // it stays open.
    let answer = () => {};
    ask
      .mockClear()
      .mockImplementationOnce(() => new Promise<never>((resolve) => (answer = resolve as never)));
    // All hundred arrive while the first request is still open, so just one call may be seen until
    // it is answered.
    for (let times = 0; times < 100; times += 1) receive(cmd, param);
    await new Promise((resolve) => setTimeout(resolve));
    expect(ask, cmd).toHaveBeenCalledTimes(1);
    answer();
    await new Promise((resolve) => setTimeout(resolve));
    // The 99 commands that came during the first request share one more, which makes 2 calls and
    // not 100.
    expect(ask, cmd).toHaveBeenCalledTimes(2);
  }
});
