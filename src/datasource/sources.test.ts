// @vitest-environment happy-dom
import type { InternalAxiosRequestConfig } from 'axios';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { APIClient, http } from '../base/Service/APIClient';
import { obeyCommand } from '../base/Service/commands';
import { ZRApp } from '../base/Service/ZRApp';
import { im } from '../im';
import { ConnectStatus } from '../im/api';
import { Channel } from '../im/Channel';
import { Conversation, ConversationExtra } from '../im/Conversation';
import { MessageText } from '../im/contents/MessageText';
import { UnknownContent } from '../im/contents/UnknownContent';
import { wire } from '../im/fake/FakeService';
import { Message } from '../im/Message';
import { ChannelDataSource } from './ChannelDataSource';
import { CommonDataSource } from './CommonDataSource';
import { ConversationProvider } from './ConversationProvider';
import { DataSourceModule } from './module';

/** What the next request is answered with; an error when it is a number. */
let answer: unknown;
const requests: string[] = [];

async function adapter(config: InternalAxiosRequestConfig) {
  requests.push(`${config.method} ${http.getUri(config)} ${config.data ?? ''}`.trim());
  if (typeof answer === 'number') throw new Error('refused');
  return { data: answer, status: 200, statusText: '', headers: {}, config };
}

const person = new Channel('u/1', 1);
const group = new Channel('g1', 2);
const visitor = new Channel('v1', 3);
const conversations = new ConversationProvider();
const channels = new ChannelDataSource();
const common = new CommonDataSource();

beforeEach(() => {
  answer = undefined;
  requests.length = 0;
  APIClient.shared.config.apiURL = '/api/v1/';
  http.defaults.adapter = adapter;
  vi.spyOn(im.connectManager, 'isCaughtUp', 'get').mockReturnValue(true);
  // Requests that outlive the page go out through `fetch`.
  vi.stubGlobal('fetch', async (request: Request, options?: RequestInit) => {
    requests.push(
      `${request.method} ${new URL(request.url).pathname} ${await request.text()} ${options?.keepalive}`,
    );
    if (typeof answer === 'number') return new Response('{}', { status: answer });
    return new Response(JSON.stringify(answer ?? {}));
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const conversation = Object.assign(new Conversation(group), { newestSeq: 41, lastMessage: new Message() });
const favourite = (content: Message['content']) =>
  Object.assign(new Message(), { messageID: '7', fromUID: 'u1', content });
const extraOf = (extra: Partial<ConversationExtra>) => Object.assign(new ConversationExtra(), extra);

it.each<[string, () => unknown, string[]]>([
  ['deleting no message', () => conversations.deleteMessages([]), []],
  [
    'clearing after a failed last message',
    () => conversations.clearConversationMessages(conversation),
    ['post /api/v1/message/offset {"channel_id":"g1","channel_type":2,"message_seq":41}'],
  ],
  [
    'a page without a limit',
    () => conversations.syncMessages(group, { limit: 0, startMessageSeq: 9, endMessageSeq: 0 }),
    [
      'post /api/v1/message/channel/sync {"limit":15,"channel_id":"g1","channel_type":2,"start_message_seq":9,"end_message_seq":0}',
    ],
  ],
  ['leaving a person', () => channels.exitChannel(person), []],
  [
    'a setting of a person',
    () => channels.updateSetting({ mute: 1 }, person),
    ['put /api/v1/users/u%2F1/setting {"mute":1}'],
  ],
  ['a setting of a visitor', () => channels.updateSetting({ mute: 1 }, visitor), []],
  ['all favourites', () => common.getFavorites(), ['get /api/v1/favorites']],
  [
    'some favourites',
    () => common.getFavorites({ kinds: ['image', 'file'], keyword: ' 海报 ', cursor: '', recent: true }),
    ['get /api/v1/favorites?kinds=image,file&keyword=%E6%B5%B7%E6%8A%A5&recent=1'],
  ],
  [
    'a favourite whose content has no encoder',
    () =>
      common.favorities(favourite(Object.assign(new UnknownContent(), { contentObj: { type: 77, a: 1 } }))),
    [
      'post /api/v1/favorites {"type":0,"unique_key":"7","author_name":"","author_uid":"u1","payload":{"type":77,"a":1}}',
    ],
  ],
])('%s', async (_, operation, sent) => {
  await operation();
  expect(requests).toEqual(sent);
});

it('sends what must outlive the page with keepalive, but no draft that is too long for it', async () => {
  await conversations.markConversationUnread(group, -3);
  await channels.conversationExtraUpdate(extraOf({ channel: group, draft: '半句' }));
  await channels.conversationExtraUpdate(extraOf({ channel: group, draft: '长'.repeat(30_000) }));
  expect(requests[0]).toBe(
    'PUT /api/v1/coversation/clearUnread {"channel_id":"g1","channel_type":2,"unread":0} true',
  );
  expect(requests[1]).toMatch(/^POST \/api\/v1\/conversations\/g1\/2\/extra .*"draft":"半句"} true$/);
  expect(requests[2]).toMatch(/^post \/api\/v1\/conversations\/g1\/2\/extra /);
});

it.each([
  ['stays until that tab has saved it', 0, true],
  ['goes once another device has written something newer', 9, false],
])('a draft that another tab has kept on the device %s', async (_, version, stays) => {
  const listen = vi.spyOn(im.connectManager, 'addConnectStatusListener');
  const sync = vi.spyOn(im.conversationManager, 'syncExtra').mockResolvedValue();
  vi.spyOn(im.conversationManager, 'getExtra').mockReturnValue(extraOf({ channel: group, version }));
  channels.extraReports.start();
  // As an older version kept it.
  const place = `${ZRApp.loginInfo.uid}-unsaved-drafts`;
  const kept = { id: 'g1', type: 2, keepMessageSeq: 0, draft: '半句', version: 5 };
  localStorage.setItem(place, JSON.stringify({ [group.getChannelKey()]: kept }));
  listen.mock.calls[0][0](ConnectStatus.Connected);
  await sync.mock.results[0].value;
  await Promise.resolve();
  expect(Object.keys(localStorage)).toEqual(stays ? [`${place}:${group.getChannelKey()}`] : []);
  expect(requests).toEqual([]);
  localStorage.clear();
});

it('a draft stays on the device while an older one is being saved', async () => {
  const answers: (() => void)[] = [];
  vi.stubGlobal('fetch', () => new Promise((resolve) => answers.push(() => resolve(new Response('{}')))));
  const save = (draft: string) => channels.conversationExtraUpdate(extraOf({ channel: group, draft }));
  const older = save('半');
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  const newer = save('半句');
  answers[0]();
  await older;
  expect(Object.values(localStorage)).toEqual([expect.stringContaining('"半句"')]);
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1]();
  await newer;
  expect(localStorage).toHaveLength(0);
});

it('an unread count that the service did not hear is told again, as it is by then', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  answer = 500;
  expect(await conversations.markConversationUnread(group, 1)).toMatchObject({ status: 500 });
  im.chatManager.arrived(wire(41, { channel_id: 'g1', channel_type: 2 }));
  answer = undefined;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(requests.map((request) => request.match(/"unread":\d/)?.[0])).toEqual(['"unread":1', '"unread":2']);
});

it.each([
  [500, 2],
  [400, 1],
])('what was seen of reminders is told again after a %i: %i requests', async (status, count) => {
  vi.useFakeTimers();
  new DataSourceModule().init();
  answer = status;
  im.provider.reminderDoneCallback!([3]).catch(() => {});
  await vi.advanceTimersByTimeAsync(1000);
  answer = undefined;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(requests).toHaveLength(count);
});

it('a message that comes while its chat is reported as read stays unread', async () => {
  const told = conversations.markConversationUnread(group, 0);
  const here = { channel_id: 'g1', channel_type: 2 };
  im.chatManager.arrived(wire(42, here));
  im.chatManager.arrived(wire(43, { ...here, header: { red_dot: 0, no_persist: 0 } }));
  im.chatManager.arrived(wire(7));
  await told;
  await vi.waitFor(() => expect(requests).toHaveLength(2));
  expect(requests[1]).toContain('"unread":1');

  // Read by a second visit, which ends before the first one's report.
  const first = conversations.markConversationUnread(group, 0);
  im.chatManager.arrived(wire(44, here));
  await Promise.all([first, conversations.markConversationUnread(group, 0)]);
  await new Promise((resolve) => setTimeout(resolve));
  expect(requests).toHaveLength(4);
});

it('an unread count that is answered after a newer one does not stay', async () => {
  const answers: (() => void)[] = [];
  const told: string[] = [];
  vi.stubGlobal('fetch', async (request: Request) => {
    told.push(await request.text());
    return new Promise((resolve) => answers.push(() => resolve(new Response('{}'))));
  });
  const older = conversations.markConversationUnread(group, 5);
  const newer = conversations.markConversationUnread(group, 0);
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1]();
  await newer;
  im.chatManager.arrived(wire(45, { channel_id: 'g1', channel_type: 2 }));
  answers[0]();
  await older;
  await vi.waitFor(() => expect(told).toHaveLength(3));
  expect(told[2]).toContain('"unread":1');
});

it('a refused unread count is not told again', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  answer = 400;
  await conversations.markConversationUnread(group, 1);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(requests).toHaveLength(1);
});

it.each([
  ['https://cdn/a.png', 'https://cdn/a.png'],
  ['http', '/api/v1/http'],
  ['groups/1/avatar', '/api/v1/groups/1/avatar'],
])('the address of %s is %s', (path, address) => {
  expect(common.getImageURL(path)).toBe(address);
});

it('friends who are gone are not found', async () => {
  answer = [
    { uid: 'a', name: 'A', is_deleted: 1 },
    { uid: 'b', name: 'B' },
  ];
  new DataSourceModule().init();
  expect((await common.searchFriends()).map(({ title }) => title)).toEqual(['B']);
});

it('the synced conversations find the infos of their channels in the cache', async () => {
  new DataSourceModule().init();
  answer = {
    conversations: [
      { channel_id: 'g1', channel_type: 2, recents: [{ message_seq: 3, payload: { type: 1 } }] },
    ],
    groups: [{ group_no: 'g1', name: '运营群' }],
  };
  const [synced] = await im.provider.syncConversationsCallback!();
  expect(synced.lastMessage?.content).toBeInstanceOf(MessageText);
  expect(im.channelManager.getChannelInfo(group)?.title).toBe('运营群');

  answer = null;
  expect(await im.provider.syncConversationsCallback!()).toEqual([]);
  expect(await im.provider.syncSubscribersCallback!(group, 0)).toEqual([]);
});

it('who came online while the list was on its way isn’t shown as gone', async () => {
  new DataSourceModule().init();
  answer = { users: [{ uid: 'u1', name: '白榆', online: 0, last_offline: 1 }] };
  await im.provider.syncConversationsCallback!();
  const asked = im.provider.syncConversationsCallback!();
  obeyCommand(
    Object.assign(new Message(), { content: { cmd: 'onlineStatus', param: { uid: 'u1', online: 1 } } }),
  );
  await asked;
  const isOnline = () => im.channelManager.getChannelInfo(new Channel('u1', 1))?.online;
  expect(isOnline()).toBe(true);
  await im.provider.syncConversationsCallback!();
  expect(isOnline()).toBe(false);
});

it('a read report that fails is left at that', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  new DataSourceModule().init();
  answer = 500;
  await expect(im.provider.messageReadedCallback!(group, [new Message()])).resolves.toBeUndefined();
});
