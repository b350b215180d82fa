// @vitest-environment happy-dom
import type { ReactElement } from 'react';
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest';
import { toast } from '../base/Components/Look/toast';
import { ZRApp } from '../base/Service/ZRApp';
import { Channel } from '../im/Channel';
import { EndedRooms } from './endedRooms';
import { FakeConference } from './fakeConference';
import { RTCCallResultContent } from './messages';
import { P2PCallSession, P2PCallStatus } from './p2p/session';
import { RTCRoomSession, RTCRoomStatus } from './room/session';
import { RoomSignalling } from './signalling';
import { startP2PCall } from './startCall';
import { hideCallModal, showCallModal } from './views/callModal';
import { RoomCommand } from './wire';

/**
 * Calls to `vi.mock` are lifted above the imports, so what their factories use has to be lifted
 * too. It is a holder and not the world itself, because a new world is put into it for each test.
 */
const { world } = vi.hoisted(() => ({ world: { current: undefined as unknown as FakeConference } }));
vi.mock('./room/environment', async (load) => ({
  ...(await load<object>()),
  pageEnvironment: {
    // Getters, since the shared sessions outlive a test: every read finds the world of the test
    // that is running, and not the one that was there first.
    get createClient() {
      return world.current.environment.createClient;
    },
    get capture() {
      return world.current.environment.capture;
    },
    watchPageExit: () => () => {},
  },
}));

vi.mock('./views/callModal', () => ({ showCallModal: vi.fn(), hideCallModal: vi.fn() }));

/**
 * The same instances that `RoomSignalling` fetches for itself. They live as long as this test
 * file, so a call left running would make the next test find the line busy.
 */
const p2p = P2PCallSession.shared();
const group = RTCRoomSession.shared();
/**
 * Remembers ended rooms across all tests here. That is why room IDs carry the number of the test:
 * a room "a" ended earlier would otherwise never ring again.
 */
const signalling = new RoomSignalling(new EndedRooms());
const told = vi.spyOn(toast, 'info').mockImplementation(() => {});
const requests: string[] = [];
let rooms = 0;

beforeEach(() => {
  vi.useFakeTimers();
  // Forgets recorded calls but keeps the replaced behaviour, so `told` still shows no toast.
  vi.clearAllMocks();
  requests.length = 0;
  world.current = new FakeConference();
  Object.assign(ZRApp.loginInfo, { uid: 'me', token: 'token' });
  rooms += 1;
  const own = { room_id: `own-${rooms}`, owner: 'me', channel_type: 1, channel_id: 'friend' };
  // The fake conference and the record of the service have to name the same room.
  world.current.conference.id = own.room_id;
  vi.spyOn(ZRApp.apiClient, 'get').mockImplementation(async (path) =>
    path === 'rtc/config' ? { enabled: true, engine: 'owt', protocol: '1.1', room_max_count: 6 } : own,
  );
  vi.spyOn(ZRApp.apiClient, 'post').mockImplementation(async (path, body) => {
    // Shortens a request to room, action and reason: a refusal of "a-1" as busy becomes
    // "/a-1/refuse busy". Without a reason the trailing blank is trimmed.
    requests.push(`${path.replace('rtc/rooms', '')} ${(body as { reason?: string }).reason ?? ''}`.trim());
    return { ...own, token: 't', ice_servers: [{ urls: 'stun:a' }] };
  });
});

// The clock runs on for five seconds after both calls are ended and before real time returns, so
// that their last timers go off here and not in the next test.
afterEach(async () => {
  p2p.close();
  group.leave(false);
  await settle(5_000);
  vi.useRealTimers();
});

const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const refusals = () => requests.filter((request) => request.includes('refuse'));

/** An invitation to a room of its own, from a friend unless told otherwise. */
function invite(name: string, fields: object = {}): Promise<void> {
  const room = { room_id: `${name}-${rooms}`, channel_id: 'friend', channel_type: 1, call_type: 0 };
  return signalling.handleCommand(RoomCommand.invoke, { ...room, inviter: 'friend', ...fields });
}
const resultOf = (roomID: string) =>
  Object.assign(new RTCCallResultContent(9989), { roomID, content: '已拒绝' });
const inGroup = { channel_id: 'g1', channel_type: 2 };
/**
 * The view is never rendered. The handler is taken from the element last given to `showCallModal`
 * and called as the view would call it.
 */
const hangUpInView = () => {
  const [view] = vi.mocked(showCallModal).mock.lastCall!;
  (view as ReactElement<{ onHangup: () => void }>).props.onHangup();
};
const tell = (cmd: string, name: string, participant?: string) =>
  signalling.handleCommand(cmd, { room_id: `${name}-${rooms}`, participant });

test('a second caller hears that the line is busy, and the first call goes on ringing', async () => {
  // Both arrive in the same turn. The first is still waiting for the configuration, so "b" is
  // refused because an invitation is pending; "c" comes later and is refused because the first
  // call rings.
  await Promise.all([invite('a'), invite('b')]);
  await invite('c', inGroup);
  expect(refusals()).toEqual([`/b-${rooms}/refuse busy`, `/c-${rooms}/refuse busy`]);
  expect(p2p).toMatchObject({ status: P2PCallStatus.Calling, roomID: `a-${rooms}` });
});

test('two who call each other at the same time both hear that the line is busy', async () => {
  startP2PCall('friend', 0);
  await settle();
  await invite('theirs');
  expect(refusals()).toEqual([`/theirs-${rooms}/refuse busy`]);
  // The other page has done the same.
  await tell(RoomCommand.refuse, 'own', 'friend');
  expect(p2p.status).toBe(P2PCallStatus.None);
  expect(hideCallModal).toHaveBeenCalled();
  expect(world.current.devicesInUse).toBe(0);
});

it.each<[string, object]>([
  ['an own call of another device', { inviter: 'me' }],
  ['an unknown kind of chat', { channel_type: 3 }],
  ['an unknown kind of call', { call_type: 2 }],
  ['nobody', { inviter: '' }],
])('does not ring for %s', async (_, fields) => {
  await invite('a', fields);
  // Not even a refusal goes out: declining an own call of another device would end it there.
  expect([p2p.status, requests]).toEqual([P2PCallStatus.None, []]);
});

it('does not ring for a call that was cancelled before its invitation came, or meanwhile', async () => {
  await tell(RoomCommand.cancel, 'a');
  await invite('a');
  // "b" waits for the configuration while its cancel is handled. The cancel notes the room before
  // its own first wait, so the invitation finds it ended when it goes on.
  const ringing = invite('b');
  tell(RoomCommand.cancel, 'b');
  await ringing;
  expect(p2p.status).toBe(P2PCallStatus.None);
});

it('calls back the right one when the record was written for the caller', async () => {
  // The record names the called user as the chat. Taken as it stands, the user would seem to be
  // called by themselves, so the inviter is used.
  await invite('a', { channel_id: 'me' });
  expect(p2p.fromUID).toBe('friend');
});

test.each([
  ['a friend', {}, () => p2p.isBusy()],
  ['a group', inGroup, () => group.isBusy()],
])('what rings from %s ends here once another device has answered or declined', async (_, fields, busy) => {
  await invite('a', fields);
  expect(busy()).toBe(true);
  // The own user ID in "joined" means another device of the same user, as this one is still
  // ringing.
  await tell(RoomCommand.joined, 'a', 'me');
  expect(busy()).toBe(false);
  expect(told).toHaveBeenCalledWith('通话已在其他设备接听');
  await invite('b', fields);
  await tell(RoomCommand.refuse, 'b', 'me');
  expect(busy()).toBe(false);
  // This device stops in silence: a refusal or hang-up from here would reach the call that the
  // other device has taken.
  expect(requests).toEqual([]);
});

test.each([
  ['a friend', {}, () => p2p.isBusy()],
  ['a group', inGroup, () => group.isBusy()],
])('a call from %s goes on after a command that this version does not know', async (_, fields, busy) => {
  await invite('a', fields);
  // A command that slipped past the list of known ones would count as an end of the call, because
  // anything but "joined" ends a call between two.
  await tell('room.recorded', 'a', 'friend');
  expect(busy()).toBe(true);
});

it.each([
  [undefined, 1],
  [400, 0],
])('says again what ends a call after a failure with status %s: %i times', async (status, times) => {
  await invite('a');
  // Replaces the first request, which therefore does not get into `requests`. What is counted is
  // the repetition alone: one after a failure without a status, none after status 400.
  vi.mocked(ZRApp.apiClient.post).mockRejectedValueOnce({ error: {}, status });
  p2p.refuse().catch(() => {});
  await settle(500);
  expect(refusals()).toHaveLength(times);
});

test('an unanswered invitation of a group is declined after a minute', async () => {
  await invite('a', inGroup);
  // One millisecond short of the minute, so the next step shows the limit to be exactly 60,000 ms.
  await settle(59_999);
  expect(refusals()).toEqual([]);
  await settle(1);
  expect(refusals()).toEqual([`/a-${rooms}/refuse timeout`]);
  expect(hideCallModal).toHaveBeenCalled();
});

test('the result of a call ends it only in its own chat', async () => {
  await invite('a');
  // The room is right but the chat is not, so the result is dropped before the room is noted as
  // ended.
  await signalling.handleResult(resultOf(`a-${rooms}`), new Channel('stranger', 1));
  expect(p2p.status).toBe(P2PCallStatus.Calling);
  await signalling.handleResult(resultOf(`a-${rooms}`), new Channel('friend', 1));
  expect(p2p.status).toBe(P2PCallStatus.None);
  // The result that was accepted has also marked the room as ended, so a late invitation to it
  // does not ring.
  await invite('a');
  expect(p2p.status).toBe(P2PCallStatus.None);
});

it.each([
  ['refused', () => tell(RoomCommand.ended, 'own', 'friend'), 1],
  ['given up by the caller', () => hangUpInView(), 0],
  [
    'refused where no message tells it',
    () => signalling.handleCommand(RoomCommand.ended, { room_id: `own-${rooms}`, result_text: '已拒绝' }),
    1,
  ],
])('a call that was %s is told about %i times, wherever its chat is', async (_, end, times) => {
  startP2PCall('friend', 0);
  await settle();
  await end();
  // The message about the result arrives in all three cases. It speaks up in the first, where
  // nothing has been told yet; after a hang-up by the caller, or a text that came with the
  // command, it must stay silent.
  await signalling.handleResult(resultOf(`own-${rooms}`), new Channel('friend', 1));
  expect(told.mock.calls).toEqual(Array(times).fill(['已拒绝']));
});

test('a failed call tells why until the user closes it, whatever it sets off at the service', async () => {
  world.current.captureFailure = Object.assign(new Error(), { name: 'NotAllowedError' });
  // The failed call cancels its room, and the service sends this news back to the page that caused
  // it.
  const echo = async () => {
    for (const cmd of [RoomCommand.cancel, RoomCommand.ended]) await tell(cmd, 'own', 'me');
  };
  startP2PCall('friend', 0);
  await settle(5_000);
  await echo();
  expect(p2p).toMatchObject({ status: P2PCallStatus.Hangup, error: '未获得摄像头或麦克风权限' });
  // Closes the failed call first, so that the group call begins with a free line.
  await p2p.hangup(true);

  const channel = new Channel('g1', 2);
  await group.startOutgoing({ channel, uids: ['friend'], callType: 0 }).catch(() => {});
  await settle(5_000);
  await echo();
  expect(group.getSnapshot().status).toBe(RTCRoomStatus.Error);
});

test('only the last hundred ended rooms are remembered', () => {
  const ended = new EndedRooms();
  // 101 rooms are one too many: "1" makes room for "101", and "2" is now the oldest one kept.
  for (let room = 1; room <= 101; room += 1) ended.add(String(room));
  expect([ended.has('1'), ended.has('2'), ended.has('101')]).toEqual([false, true, true]);
});
