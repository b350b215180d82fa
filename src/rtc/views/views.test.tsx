// @vitest-environment happy-dom
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ZRApp } from '../../base/Service/ZRApp';
import { im } from '../../im';
import { Channel, ChannelInfo, Subscriber } from '../../im/Channel';
import { RTCCallType } from '../constants';
import { remoteStream } from '../fakeConference';
import { P2PCallSession, P2PCallStatus } from '../p2p/session';
import { RTCRoomSession, type RTCRoomSnapshot, RTCRoomStatus } from '../room/session';
import { ConferenceCallView } from './ConferenceCallView';
import { ConferenceMemberSelector } from './ConferenceMemberSelector';
import { P2PCallView } from './P2PCallView';

const subscribers = vi.fn();
let box: HTMLElement;
let root: Root;

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  Object.assign(ZRApp.loginInfo, { uid: 'me', token: 'token' });
  ZRApp.dataSource.channelDataSource = { subscribers } as never;
  ZRApp.dataSource.commonDataSource = { getImageURL: (path: string) => path } as never;
  im.provider.channelInfoCallback = async (channel) =>
    Object.assign(new ChannelInfo(), { channel, title: '南栖' });
  box = document.body.appendChild(document.createElement('div'));
  root = createRoot(box);
});

afterEach(async () => {
  await act(() => root.unmount());
  box.remove();
  vi.restoreAllMocks();
});

const draw = (view: ReactNode) => act(async () => root.render(view));
const button = (label: string) =>
  [...box.querySelectorAll('button')].find(({ textContent }) => textContent?.includes(label));
const click = (label: string) => act(async () => button(label)?.click());

const member = (uid: string) => Object.assign(new Subscriber(), { uid, name: `name-${uid}` });
const selector = (onStart = vi.fn()) => (
  <ConferenceMemberSelector
    channel={new Channel('g1', 2)}
    callType={RTCCallType.Audio}
    maxSelected={3}
    onCancel={() => {}}
    onStart={onStart}
  />
);

test('as many members can be chosen as a room holds, and a start that fails can be repeated', async () => {
  subscribers.mockResolvedValue(['a', 'b', 'me', 'c', 'd'].map(member));
  const start = vi.fn().mockRejectedValueOnce({ msg: '服务忙' }).mockResolvedValue(undefined);
  await draw(selector(start));
  expect(box.textContent).not.toContain('name-me');
  for (const uid of ['c', 'a', 'b', 'd']) await click(`name-${uid}`);
  expect(box.textContent).toContain('已选择 3/3 人');
  expect(box.textContent).toContain('单次最多邀请 3 位群成员');
  await click('name-a');
  expect(box.textContent).not.toContain('单次最多');
  await click('开始通话');
  expect(box.textContent).toContain('服务忙');
  await click('开始通话');
  expect(start.mock.calls).toEqual([[['c', 'b']], [['c', 'b']]]);
});

test('without members it says why', async () => {
  subscribers.mockRejectedValue({});
  await draw(selector());
  expect(box.textContent).toContain('没有可邀请的群成员');
  expect(box.textContent).toContain('群成员加载失败');
  expect(button('开始通话')?.disabled).toBe(true);
});

test('a second press where the call was answered doesn’t hang up, though the button moves there', async () => {
  vi.useFakeTimers();
  const snapshot = new RTCRoomSession().getSnapshot();
  let tell = (_room: RTCRoomSnapshot) => {};
  const manager = {
    getSnapshot: () => ({ ...snapshot, status: RTCRoomStatus.Connecting }),
    addListener: (listener: typeof tell) => {
      tell = listener;
      return () => {};
    },
  };
  const hangUp = vi.fn();
  await draw(<ConferenceCallView manager={manager as never} onHangup={hangUp} />);
  await click('挂断');
  expect(hangUp).toHaveBeenCalledTimes(1);
  await act(async () => tell({ ...snapshot, status: RTCRoomStatus.Connected }));
  await click('挂断');
  expect(hangUp).toHaveBeenCalledTimes(1);
  await act(() => vi.advanceTimersByTimeAsync(1_000));
  await click('挂断');
  expect(hangUp).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});

test('a call names its peer once known, tells why answering failed, and offers sound that was held back', async () => {
  const session = P2PCallSession.shared();
  const play = vi
    .spyOn(HTMLMediaElement.prototype, 'play')
    .mockRejectedValue(new DOMException('', 'NotAllowedError'));
  const answer = vi.fn().mockRejectedValue({});
  const show = (state: Partial<P2PCallSession>) => {
    Object.assign(session, state);
    return draw(<P2PCallView key={state.status} uid="friend" onHangup={() => {}} onAnswer={answer} />);
  };
  await show({ status: P2PCallStatus.Calling, isCaller: false, callType: RTCCallType.Video });
  expect(box.textContent).toContain('南栖邀请你视频通话');
  await click('接听');
  expect(box.querySelector('[role=alert]')?.textContent).toBe('接听失败');

  const remote = { ...remoteStream('s', 'p'), mediaStream: new MediaStream() };
  await show({ status: P2PCallStatus.Talking, isCaller: true, remoteStream: remote });
  expect(button('接听')).toBeUndefined();
  play.mockResolvedValue(undefined);
  await click('播放通话声音');
  expect(button('播放通话声音')).toBeUndefined();
  Object.assign(session, { status: P2PCallStatus.None });
});
