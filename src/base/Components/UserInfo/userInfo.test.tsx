// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { im } from '../../../im';
import { Channel, ChannelInfo, Subscriber } from '../../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../../im/wire';
import type { CommonDataSourceAPI } from '../../Service/DataSource/DataSource';
import type { RouteContext, RouteContextOptions } from '../../Service/Route';
import { Row, Section } from '../../Service/Section';
import { ZRApp } from '../../Service/ZRApp';
import { toast } from '../Look/toast';
import { friendApplyPush } from './friendApplyPush';
import { UserInfo, type UserInfoProps } from './UserInfo';
import { variantSections } from './variantSections';

const group = new Channel('g1', ChannelTypeGroup);
let root: Root;
let frame: HTMLElement;
/**
 * What the faked server knows: undefined makes the next read fail, an object is laid over the
 * default uid and name. A test sets it before it shows the card.
 */
let profile: object | undefined;

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // The view model compares this uid with the card's to recognise oneself, and the name ends the
  // prepared text of a friend request.
  Object.assign(ZRApp.loginInfo, { uid: 'me', name: '知夏' });
  ZRApp.dataSource.commonDataSource = {
    getImageURL: (path: string) => path,
  } as Partial<CommonDataSourceAPI> as CommonDataSourceAPI;
  // The uid comes out of the path, so users/u2 answers with u2. The given profile is spread last
  // and can therefore replace the default name.
  vi.spyOn(ZRApp.apiClient, 'get').mockImplementation(async (path) => {
    if (!profile) throw { msg: '服务暂不可用' };
    return { uid: path.replace('users/', ''), name: '南栖', ...profile };
  });
  frame = document.body.appendChild(document.createElement('div'));
  root = createRoot(frame);
});

// Unmounting inside act lets React finish its cleanup while the frame and the mocks are still
// there.
afterEach(() => {
  act(() => root.unmount());
  frame.remove();
  vi.restoreAllMocks();
});

/**
 * The async act also waits for the profile read that mounting starts, so the card has its final
 * state afterwards. A second call renders into the same root, as a change of props would.
 */
const show = (props: Partial<UserInfoProps> = {}) =>
  act(async () => root.render(<UserInfo uid="u2" {...props} />));
const texts = (selector: string) => [...frame.querySelectorAll(selector)].map((one) => one.textContent);

const remark = { remark: '南南' };
const number = { short_no: '660175' };
// Each row gives the profile, the nickname in the group, and the expected heading followed by its
// lines.
test.each<[string, object, string, string[]]>([
  ['a remark and a nickname in the group', remark, '栖栖', ['南南', '昵称： 南栖', '群昵称： 栖栖']],
  ['a nickname in the group', number, '栖栖', ['栖栖', '昵称： 南栖', '苍屿号： 660175']],
  ['neither', number, '', ['南栖', '苍屿号： 660175']],
])('a card names the person by %s', async (_, given, nickname, lines) => {
  profile = given;
  const member = Object.assign(new Subscriber(), { uid: 'u2', remark: nickname });
  // The member record has to be cached before the card mounts, because the view model looks it up
  // then.
  im.channelManager.setSubscribesForCache(group, [member]);
  await show({ fromChannel: group });
  expect(texts('h2, .zr-profilehead-line')).toEqual(lines);
});

// The friend and oneself both carry a code, which shows that the relation and the own uid are
// checked before it.
test.each<[string, object, Partial<UserInfoProps>, string[]]>([
  ['a friend', { follow: 1, vercode: 'c' }, {}, ['发消息', '语音通话', '视频通话']],
  ['a stranger who may be asked', { vercode: 'c' }, {}, ['添加好友']],
  ['a stranger whose code the caller has', {}, { vercode: 'c' }, ['添加好友']],
  ['a stranger who may not be asked', {}, {}, []],
  ['oneself', { follow: 1, vercode: 'c' }, { uid: 'me' }, []],
])('the buttons for %s', async (_, given, props, buttons) => {
  profile = given;
  await show(props);
  expect(texts('.zr-userinfo-foot button')).toEqual(buttons);
});

test('a card says why it has no profile, tries again, and starts anew for somebody else', async () => {
  profile = undefined;
  await show();
  expect(texts('[role="alert"] p')).toEqual(['服务暂不可用']);
  profile = remark;
  // Retrying reads again, this time with a profile, so the heading replaces the failure.
  await act(async () => frame.querySelector<HTMLElement>('[role="alert"] button')!.click());
  expect(texts('h2')).toEqual(['南南']);
  profile = { name: '顾北' };
  // Only the uid prop changes here; the new heading shows that nothing of u2 is kept.
  await show({ uid: 'u3' });
  expect(texts('h2')).toEqual(['顾北']);
});

test.each([
  ['a group', group, '我是群聊"八点档"的知夏'],
  ['a chat of two', new Channel('u9', ChannelTypePerson), '我是知夏'],
])('a friend request from a card in %s starts with who one is', async (_, fromChannel, text) => {
  profile = {};
  // Both channels get the same title, so the second row proves that the title enters the text only
  // for a group. The info is cached before mounting because the view model reads it at that point.
  im.channelManager.setChannleInfoForCache(
    Object.assign(new ChannelInfo(), { channel: fromChannel, title: '八点档' }),
  );
  await show({ fromChannel, vercode: 'c' });
  await act(async () => frame.querySelector<HTMLElement>('.zr-userinfo-foot button')!.click());
  expect(frame.querySelector('textarea')!.value).toBe(text);
});

test('small cards show a few sections, in a shorter form', () => {
  const section = (id: string, ...rows: object[]) => {
    const made = new Section({ rows: rows.map((properties) => new Row({ cell: () => null, properties })) });
    made.id = `userinfo.${id}`;
    return made;
  };
  const joined = { title: '进群方式', subTitle: '2026-10-28 顾北邀请入群' };
  // There is no labels section here although the member variant asks for one, and no small variant
  // asks for the source section; neither may appear in the results.
  const all = [
    section('remark', { title: '设置备注' }, joined),
    section('source', {}),
    section('moments', {}),
  ];
  const shown = (...args: Parameters<typeof variantSections>) =>
    variantSections(...args).map(({ id, rows }) => [id, ...rows!.map(({ properties }) => properties)]);
  const moments = ['userinfo.moments', { limit: 4, variant: 'card' }];
  expect(shown('search-result', all, '')).toEqual([moments]);
  expect(shown('conversation-member', all, '')).toEqual([
    [
      'userinfo.remark',
      { title: '设置备注', subTitle: '点击设置备注' },
      { title: '进群方式', subTitle: '顾北邀请入群' },
    ],
    moments,
  ]);
  // Compares identity: the default variant hands back the very array it was given.
  expect(variantSections('default', all, '')).toBe(all);
});

test('a friend request goes out once, and its page stays until that has succeeded', async () => {
  let page!: RouteContextOptions;
  // Keeps the page's options instead of rendering the page, so the test can press the finish
  // button and ask about leaving by itself.
  const push = (_view: unknown, config?: RouteContextOptions) => {
    page = config!;
  };
  const context = { push, loading: () => {}, disable: () => {} };
  // Each request takes the next outcome: the first fails, the second succeeds.
  const outcomes = [() => Promise.reject({ msg: '暂时无法添加' }), () => Promise.resolve()];
  const friendApply = vi.fn(async () => outcomes.shift()!());
  Object.assign(ZRApp.dataSource.commonDataSource, { friendApply });
  const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
  const sent = vi.fn();
  friendApplyPush(
    context as Partial<RouteContext> as RouteContext,
    { uid: 'u2', vercode: 'c', groupName: '群' },
    sent,
  );
  const finish = () => page.onFinish!() as unknown as Promise<void>;
  // The elements are evaluated in order before anything is awaited. The second finish therefore
  // meets a request under way and returns without sending, and canPop is asked while the first is
  // still pending.
  await Promise.all([finish(), finish(), expect(page.canPop!()).toBe(false)]);
  expect(friendApply).toHaveBeenCalledExactlyOnceWith({
    uid: 'u2',
    vercode: 'c',
    remark: '我是群聊"群"的知夏',
  });
  expect(error).toHaveBeenCalledWith('暂时无法添加');
  // After the failure onSent has not run and the page may be left again, since the sending flag is
  // reset on both outcomes.
  expect([sent.mock.calls.length, page.canPop!()]).toEqual([0, true]);
  // Sends the same text again without any typing, and this time the callback runs.
  await finish();
  expect(sent).toHaveBeenCalledOnce();
});
