// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { im } from '../../../im';
import { Channel, ChannelInfo } from '../../../im/Channel';
import type { CommonDataSourceAPI } from '../../Service/DataSource/DataSource';
import { ZRApp } from '../../Service/ZRApp';
import { toast } from '../Look/toast';
import { GlobalSearchVM } from './GlobalSearchVM';

/**
 * One captured call of `post`, which stays pending until the test answers or fails it, in whatever
 * order it likes.
 */
interface Request {
  body: { keyword: string; page: number; content_type: number[] };
  answer(messages: string[]): Promise<void>;
  fail(): Promise<void>;
}

/**
 * In the order of sending, so `requests[1]` is the second one sent.
 */
let requests: Request[];
const getFavorites = vi.fn();
/**
 * A timer fires after the pending promise callbacks, so the view model has dealt with an answer
 * once this resolves.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));
/**
 * Numbered ids: `many(3, 20)` gives m20, m21 and m22.
 */
const many = (count: number, from = 1) => Array.from({ length: count }, (_, index) => `m${from + index}`);
const chat = { channel_id: 'g1', channel_type: 2, channel_name: '深夜场' };

beforeEach(() => {
  requests = [];
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(toast, 'error').mockImplementation(() => {});
  vi.spyOn(ZRApp.apiClient, 'post').mockImplementation((_path, body) => {
    return new Promise((resolve, reject) => {
      requests.push({
        body: body as Request['body'],
        answer: (ids) => {
          resolve({ messages: ids.map((id) => ({ message_idstr: id, from_uid: 'u2', channel: chat })) });
          return settle() as Promise<void>;
        },
        fail: () => {
          reject({ msg: '' });
          return settle() as Promise<void>;
        },
      });
    });
  });
  // Reset first, as one mock serves all the tests and would otherwise keep its earlier calls.
  getFavorites.mockReset().mockResolvedValue({
    items: [{ no: '1' }, { no: '2' }, { no: '3' }, { no: '4' }],
    has_more: false,
  });
  ZRApp.dataSource.commonDataSource = { getFavorites } as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
});
afterEach(() => vi.restoreAllMocks());

/**
 * Stands in for the component: `didMount` is called by hand. With `searchWhenEmpty` the view model
 * searches right away, without a keyword.
 */
const open = (channel?: Channel, searchWhenEmpty = false) => {
  const vm = new GlobalSearchVM(channel, searchWhenEmpty);
  vm.didMount();
  return vm;
};
const ids = (vm: GlobalSearchVM) => vm.shownMessages.map(({ message_idstr }) => message_idstr);

test('a late answer is dropped, and so is its failure', async () => {
  const vm = open();
  vm.handleInputChange(' ');
  // A blank keyword sends nothing.
  expect(requests).toHaveLength(0);
  vm.handleInputChange('夜');
  vm.handleInputChange('夜场');
  vm.handleInputChange('夜场1');
  // The newest request is answered first, so the two older ones end late, one with hits and one
  // with a failure.
  await requests[2]!.answer(['new']);
  await requests[0]!.answer(['old']);
  await requests[1]!.fail();
  expect(ids(vm)).toEqual(['new']);
  expect(vm.searchLoading).toBe(false);
  expect(toast.error).not.toHaveBeenCalled();
});

test('half words of an input method are not searched for', async () => {
  const vm = open();
  vm.handleInputChange('夜');
  vm.startComposition();
  vm.handleInputChange('夜c');
  // The answer to "夜" arrives during the composition and is dropped, and "夜c" has sent no request.
  await requests[0]!.answer(['old']);
  expect([requests.length, ids(vm)]).toEqual([1, []]);
  vm.finishComposition('夜场');
  // The input event that follows a composition brings the same text and must not search a second
  // time.
  vm.handleInputChange('夜场');
  expect(requests.map(({ body }) => body.keyword)).toEqual(['夜', '夜场']);
  await requests[1]!.answer(['new']);
  expect(ids(vm)).toEqual(['new']);
});

test('pages follow each other until a short one, and a failed one is asked for again', async () => {
  const vm = open();
  vm.handleInputChange('夜');
  // Ignored, because the first page is still on its way.
  vm.loadMore();
  await requests[0]!.answer(many(20));
  // Four favourites came back and three are shown; the fourth is what sets `favorites_has_more`,
  // although the answer itself said false.
  expect(vm.searchResult?.favorites).toHaveLength(3);
  expect(vm.searchResult?.favorites_has_more).toBe(true);
  vm.loadMore();
  // Sends nothing, as the call before it is still pending.
  vm.loadMore();
  await requests[1]!.fail();
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('搜索失败，请稍后重试');
  expect(ids(vm)).toHaveLength(20);
  vm.loadMore();
  // A new message has moved the last one of the first page here.
  await requests[2]!.answer(many(20, 20));
  // The second page starts with m20, which the first one already had, so 20 and 20 make 39
  // different messages.
  expect(ids(vm)).toEqual(many(39));
  vm.loadMore();
  // 19 are fewer than the limit of 20, so this is the last page and the next call asks for
  // nothing.
  await requests[3]!.answer(many(19, 40));
  vm.loadMore();
  // Page 2 appears twice because its first request failed; a failure doesn't move the page on.
  expect(requests.map(({ body }) => body.page)).toEqual([1, 2, 2, 3]);
  expect(getFavorites).toHaveBeenCalledExactlyOnceWith({ keyword: '夜', limit: 4 });
});

test('another tab starts from its own first page', async () => {
  const vm = open(new Channel('g1', 2), true);
  expect(requests[0]!.body).toEqual({
    keyword: '',
    page: 1,
    limit: 20,
    content_type: [],
    channel_id: 'g1',
    channel_type: 2,
    only_message: 1,
  });
  await requests[0]!.answer(many(20));
  vm.loadMore();
  vm.onTabClick('media');
  // This is page 2 of the tab that was left, so its messages must not show up among the media.
  await requests[1]!.answer(many(20, 21));
  expect(ids(vm)).toEqual([]);
  await requests[2]!.answer(['picture']);
  expect(requests[2]!.body).toMatchObject({ page: 1, content_type: [2, 5] });
  expect(ids(vm)).toEqual(['picture']);
  // A search within one chat doesn't ask for favourites.
  expect(getFavorites).not.toHaveBeenCalled();
});

test('favourites that fail leave the other hits alone', async () => {
  getFavorites.mockRejectedValue({ msg: '' });
  const vm = open();
  vm.handleInputChange('夜');
  await requests[0]!.answer(['m']);
  // The failure leaves an empty list and not undefined, and the message stays.
  expect([ids(vm), vm.searchResult?.favorites]).toEqual([['m'], []]);
});

test('messages of a chat show only once it is known that it is not locked', async () => {
  // Silenced, so that nothing about the chat becomes known until the test says so.
  const ask = vi.spyOn(im.channelManager, 'needChannelInfo').mockImplementation(() => {});
  ZRApp.loginInfo.chatPwd = 'digest';
  const vm = open();
  const drawn = vi.fn();
  vm.listen(drawn);
  vm.handleInputChange('夜');
  await requests[0]!.answer(['m']);
  // The message has arrived, but without information on its chat it is held back and that
  // information is asked for.
  expect(ids(vm)).toEqual([]);
  expect(ask).toHaveBeenCalled();

  const info = Object.assign(new ChannelInfo(), {
    channel: new Channel('g1', 2),
    orgData: { chat_pwd_on: 1 },
  });
  im.channelManager.setChannleInfoForCache(info);
  expect(ids(vm)).toEqual([]);
  // A 0 in `chat_pwd_on` doesn't count as long as `isStandIn` is set, so the message stays hidden.
  Object.assign(info.orgData, { chat_pwd_on: 0, isStandIn: true });
  expect(ids(vm)).toEqual([]);
  Object.assign(info.orgData, { isStandIn: false });
  drawn.mockClear();
  // The info was changed in place, which nobody notices by itself; the notification is what leads
  // to the one new drawing.
  im.channelManager.notifyListeners(info);
  expect(drawn).toHaveBeenCalledOnce();
  expect(ids(vm)).toEqual(['m']);
  vm.didUnMount();
  // The login info is shared by the tests of this file, so the password is taken back.
  ZRApp.loginInfo.chatPwd = '';
});
