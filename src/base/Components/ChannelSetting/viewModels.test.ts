// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { im } from '../../../im';
import { Channel, ChannelInfo, Subscriber } from '../../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../../im/wire';
import type { ChannelDataSourceAPI, ChannelQrcodeResp } from '../../Service/DataSource/DataSource';
import { ZRApp } from '../../Service/ZRApp';
import { toast } from '../Look/toast';
import { ChannelQRCodeVM } from './ChannelQRCodeVM';
import { ChannelSettingVM } from './ChannelSettingVM';
import { SubscriberListVM } from './SubscriberListVM';

/**
 * Without orgData the info has a title but no member count, which the first test relies on.
 */
const infoOf = (channel: Channel, orgData = {}) =>
  Object.assign(new ChannelInfo(), { channel, title: '南栖', orgData });
const member = (uid: string, fields: Partial<Subscriber> = {}) =>
  Object.assign(new Subscriber(), { uid, status: 1, ...fields });

/** A request that is answered by hand. */
function held<T>() {
  // Each call adds one entry, so answers[n] settles the call with index n, and a test can answer
  // calls late or out of order.
  const answers: { resolve: (value: T) => void; reject: (reason: unknown) => void }[] = [];
  const request = vi.fn((..._query: unknown[]) => {
    return new Promise<T>((resolve, reject) => answers.push({ resolve, reject }));
  });
  return { request, answers };
}

vi.spyOn(ZRApp.shared, 'avatarUser').mockReturnValue('');
const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
// The account and the toast spy are shared by all tests here, so both are reset before each one.
beforeEach(() => {
  ZRApp.loginInfo.uid = 'me';
  error.mockClear();
});
// Runs after a failed test too, so fake timers don't leak into the next one.
afterEach(() => {
  vi.useRealTimers();
});

test('settings are built from what is known; without it a failure says so and can be repeated', async () => {
  const channel = new Channel('unknown', ChannelTypeGroup);
  const { request, answers } = held<ChannelInfo>();
  vi.spyOn(im.channelManager, 'fetchChannelInfo').mockImplementation(request);
  const vm = new ChannelSettingVM(channel);
  vm.didMount();
  // Mounting has already asked, and while that request is open a second call adds none.
  vm.requestChannelInfo();
  expect(request).toHaveBeenCalledOnce();
  answers[0].reject(new Error('offline'));
  await vi.waitFor(() => expect(vm.loadError).toBe('聊天信息加载失败，请重试'));
  vm.requestChannelInfo();
  expect(vm.loadError).toBe('');
  // The mocked fetch resolves without filling the cache, so the view model still has nothing to
  // build from and reports that instead of a failed load.
  answers[1].resolve(infoOf(channel));
  await vi.waitFor(() => expect(vm.loadError).toBe('聊天信息暂未就绪，请重试'));

  // Once info is cached, a failed request is no longer an error to show: the page is built from
  // the cache, and the title takes its 86 from member_count.
  im.channelManager.setChannleInfoForCache(infoOf(channel, { member_count: 86 }));
  vm.requestChannelInfo();
  answers[2].reject(new Error('offline'));
  await vi.waitFor(() => expect(vm.channelInfoLoading).toBe(false));
  expect([vm.loadError, vm.title]).toEqual(['', '聊天信息（86）']);

  const draw = vi.fn();
  vm.listen(draw);
  vm.requestChannelInfo();
  vm.didUnMount();
  // Forgets the draws made up to here, so that only those caused after unmounting would count.
  draw.mockClear();
  answers[3].resolve(infoOf(channel));
  im.channelManager.notifyListeners(infoOf(channel));
  // Gives the callbacks of the resolved promise a turn; checked at once, the test could pass too
  // early.
  await Promise.resolve();
  expect(draw).not.toHaveBeenCalled();
});

test('members are those in good standing, and a chat of two has the partner', () => {
  vi.spyOn(im.channelManager, 'fetchChannelInfo').mockResolvedValue(new ChannelInfo());
  const group = new Channel('g1', ChannelTypeGroup);
  // The helper's default status is 1, so only "bad", with status 2, is left out of the shown
  // members. It still counts in subscriberAll and in the title, hence 3 there against 2 shown.
  const all = [member('o', { role: 1 }), member('me', { role: 2 }), member('bad', { status: 2 })];
  im.channelManager.setSubscribesForCache(group, all);
  const vm = new ChannelSettingVM(group);
  vm.didMount();
  const page = vm.routeData;
  expect(page.subscribers.map(({ uid }) => uid)).toEqual(['o', 'me']);
  expect([page.subscriberAll?.length, page.isManagerOrCreatorOfMe, vm.title]).toEqual([
    3,
    true,
    '聊天信息（3）',
  ]);
  // The role alone isn't enough: with status 2 the user is no longer found among the members, and
  // the manager's rights go too. The same page object is read again, so it must have been updated
  // in place.
  im.channelManager.setSubscribesForCache(group, [member('me', { status: 2, role: 2 })]);
  im.channelManager.notifySubscriberChangeListeners(group);
  expect([page.subscriberOfMe, page.isManagerOrCreatorOfMe]).toEqual([undefined, false]);
  vm.didUnMount();

  const friend = new Channel('u2', ChannelTypePerson);
  im.channelManager.setChannleInfoForCache(infoOf(friend));
  const ofTwo = new ChannelSettingVM(friend);
  ofTwo.didMount();
  // No subscribers were cached for this chat; the partner's uid comes from the channel and the
  // name from the title of its info.
  expect(ofTwo.routeData.subscribers).toMatchObject([{ uid: 'u2', name: '南栖', status: 1 }]);
  expect(ofTwo.title).toBe('聊天信息（1）');
  ofTwo.didUnMount();
});

test('the member list asks page by page, and only the newest search counts', async () => {
  vi.useFakeTimers();
  const { request, answers } = held<Subscriber[]>();
  const source = { subscribers: request } as Partial<ChannelDataSourceAPI>;
  ZRApp.dataSource.channelDataSource = source as ChannelDataSourceAPI;
  const answer = async (index: number, members: Subscriber[]) => {
    answers[index].resolve(members);
    // Advancing by 0 ms lets the awaiting code finish without moving the clock.
    await vi.advanceTimersByTimeAsync(0);
  };
  const page = (start: number, count = 50) =>
    Array.from({ length: count }, (_, index) => member(`u${start + index}`));

  // Closed within the 250 ms that the first request waits, this list must not ask at all. The
  // check for exactly one request below covers that.
  const closedAtOnce = new SubscriberListVM(new Channel('g1', ChannelTypeGroup));
  closedAtOnce.didMount();
  closedAtOnce.didUnMount();
  const vm = new SubscriberListVM(new Channel('g1', ChannelTypeGroup));
  vm.didMount();
  await vi.advanceTimersByTimeAsync(250);
  expect(request).toHaveBeenCalledExactlyOnceWith(vm.channel, { page: 1, limit: 50, keyword: '' });
  // Page 1 is still open, so this call does nothing, and answers[1] belongs to the request for
  // page 2.
  vm.loadMoreSubscribersIfNeed();
  await answer(0, page(0));
  vm.loadMoreSubscribersIfNeed();
  answers[1].reject({ msg: '' });
  await vi.advanceTimersByTimeAsync(0);
  expect(error).toHaveBeenCalledExactlyOnceWith('群成员加载失败，请重试');
  // The failure left currPage at 1, so the next attempt asks for page 2 again and skips nothing.
  vm.loadMoreSubscribersIfNeed();
  expect(request.mock.lastCall?.[1]).toMatchObject({ page: 2 });
  // Somebody joined meanwhile: the last one of the first page comes again.
  await answer(2, page(49, 3));
  // The first page gave u0 to u49 and this one u49 to u51. With u49 dropped as known, 50 + 2 = 52
  // remain, and 3 members are fewer than the limit of 50, so no more pages are expected.
  expect([vm.subscribers.length, vm.hasMore]).toEqual([52, false]);

  // The second search gives up the first and asks at once, so answers[3] belongs to the old
  // keyword and answers[4] to the new one.
  vm.search('南');
  vm.search('南栖');
  await answer(4, [member('found')]);
  // The older answer arrives last, with 50 members, and must not replace the one found.
  await answer(3, page(0));
  expect(vm.subscribers.map(({ uid }) => uid)).toEqual(['found']);
  vm.didUnMount();
});

test.each([
  ['an answer', { qrcode: 'code', expire: '1月6日' }, ''],
  ['a blank code', { qrcode: ' ', expire: '' }, '二维码响应无效，请重试'],
  ['nothing', undefined, '二维码响应无效，请重试'],
])('a code for joining from %s', async (_name, reply, expected) => {
  const qrcode = async () => reply as ChannelQrcodeResp;
  ZRApp.dataSource.channelDataSource = { qrcode } as Partial<ChannelDataSourceAPI> as ChannelDataSourceAPI;
  const vm = new ChannelQRCodeVM(new Channel('g1', ChannelTypeGroup));
  vm.didMount();
  await vi.waitFor(() => expect(vm.reading.loading).toBe(false));
  // A reply is kept exactly when no error is expected; a code of only a space counts as missing.
  expect([vm.reading.error, !!vm.qrcodeResp]).toEqual([expected, !expected]);
});
