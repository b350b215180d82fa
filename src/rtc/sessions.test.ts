/*
 * Plays whole calls through a room session and a two-party call session, against a fake conference
 * and a fake service and on a fake clock. Both fakes write their steps to the same `world.log`, so
 * a test can check how requests to the service and steps of the media follow one another. A test
 * steers a call from outside: it holds a step, refuses a request, changes the `room` that the
 * service answers with, or fires an event of the conference. It then lets time pass with `settle`
 * and reads the snapshot, the log and the devices still in use. The shared variables are rebuilt
 * before a test, so no call carries over to the next one.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import { ZRApp } from '../base/Service/ZRApp';
import { Channel } from '../im/Channel';
import type { Participant } from './conference/port';
import { RTCCallType } from './constants';
import { FakeConference, FakeMediaStream, remoteStream } from './fakeConference';
import { P2PCallSession, P2PCallStatus } from './p2p/session';
import type { RTCApiClient } from './RTCApiClient';
import { RTCRoomSession, RTCRoomStatus } from './room/session';
import { ANSWERED_ELSEWHERE_CODE } from './wire';

/**
 * `started_at: 0` stands for a call that nobody has answered, which is why ending it is told as
 * "cancel". Copies made of this record are shallow and share its `participants` array, so a test
 * must replace that array and not change it in place.
 */
const record = {
  room_id: 'room-1',
  channel_id: 'friend',
  channel_type: 1,
  call_type: RTCCallType.Video,
  owner: 'me',
  started_at: 0,
  participants: [
    { uid: 'me', status: 0 },
    { uid: 'friend', status: 0 },
  ],
};

let world: FakeConference;
/**
 * Read anew at each answer of the service: a field changed in the middle of a test shows in the
 * next reply.
 */
let room: typeof record & { ended_at?: number };
/**
 * Maps the plain name of a request to what it throws. The key has no reason in it: a refusal for
 * "refuse" also meets a request that is logged as "refuse timeout".
 */
let refusals: Map<string, object>;
let api: RTCApiClient;

/** The service as the sessions see it. Its steps can be held and refused like those of the conference. */
function fakeApi(): RTCApiClient {
  // Builds one request. A second argument that is a string becomes part of the log entry, so a
  // refusal of room-1 with "timeout" is logged as "refuse timeout".
  const answer = (name: string, result: () => object) => async (_roomID?: unknown, reason?: string) => {
    // The step is logged before it can fail, so refused requests are counted too. As the refusal
    // is looked up after the wait, one that is set while the step is held still takes effect.
    await world.step(typeof reason === 'string' ? `${name} ${reason}` : name);
    if (refusals.has(name)) throw refusals.get(name);
    return result();
  };
  return {
    requireEnabled: answer('config', () => ({ room_max_count: 6 })),
    createRoom: answer('create', () => room),
    preJoin: answer('prejoin', () => ({ ...room, token: 't', ice_servers: [{ urls: ' stun:a ' }] })),
    joined: answer('joined', () => room),
    state: answer('state', () => room),
    hangup: answer('hangup', () => ({})),
    cancel: answer('cancel', () => ({})),
    refuse: answer('refuse', () => ({})),
  } as unknown as RTCApiClient;
}

// The fake clock comes first, so that timers set by anything built later run on it. `fakeApi` can
// be built at any point after that, since its answers look up `world`, `room` and `refusals` when
// they are called.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('MediaStream', FakeMediaStream);
  world = new FakeConference();
  room = { ...record };
  refusals = new Map();
  api = fakeApi();
  // The login is global and is not put back after a test. One test changes the token, so both
  // fields are set again here.
  ZRApp.loginInfo.uid = 'me';
  ZRApp.loginInfo.token = 'token';
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Moves the fake clock and lets promise callbacks run between timers. With 0 it takes no time but
 * still carries a chain of answered requests forward.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const friend = { channel: new Channel('friend', 1), uids: ['friend'], callType: RTCCallType.Video };
/**
 * Compares whole entries: "refuse timeout" is not found by asking for "refuse".
 */
const times = (step: string) => world.log.filter((entry) => entry === step).length;

describe('a room', () => {
  let session: RTCRoomSession;
  const status = () => session.getSnapshot().status;

  beforeEach(() => {
    session = new RTCRoomSession(api, world.environment);
  });

  // The start is not awaited; `settle` carries it through its steps, and the check of the status
  // is what makes a test fail if one of them went wrong.
  const connect = async () => {
    session.startOutgoing(friend);
    await settle();
    expect(status()).toBe(RTCRoomStatus.Connected);
  };

  // The steps of an outgoing call in the order in which they happen. Each is held in turn, so
  // leaving is tried at every point where the session waits for something.
  it.each(['config', 'create', 'prejoin', 'join', 'capture', 'publish', 'joined'])(
    'that is left during "%s" leaves nobody ringing and no device on',
    async (held) => {
      const release = world.hold(held);
      const started = session.startOutgoing(friend);
      await settle();
      // Proves that the session really waits at the held step. Otherwise the test would leave at
      // another point and still pass.
      expect(world.log.at(-1)).toBe(held);
      // Not awaited, because the status has to be idle at once, while the held step is still open.
      session.leave();
      expect(status()).toBe(RTCRoomStatus.Idle);
      // The answer now reaches a call that is already over. A device that opens this late has to
      // be let go again, and a room that is created this late still has to be cancelled.
      release();
      await started;
      await settle(5_000);
      expect(status()).toBe(RTCRoomStatus.Idle);
      expect(world.devicesInUse).toBe(0);
      // During "config" no room has been asked for, so there is nothing to cancel. From "create"
      // on there is one, and it is cancelled exactly once.
      expect(times('cancel')).toBe(held === 'config' ? 0 : 1);
      if (times('join')) expect(times('leave')).toBeGreaterThan(0);
    },
  );

  it('tells the service first when its page is closed', async () => {
    await connect();
    // Emptied in place, so the log holds just what the closing of the page sets off.
    world.log.length = 0;
    world.leavePage();
    // Checked without any waiting in between: a page that closes may get no further turn, so all
    // three steps have to start within the event itself.
    expect(world.log).toEqual(['cancel', 'unpublish', 'leave']);
  });

  it.each([
    ['there is no camera', 'NotFoundError'],
    ['another program holds the camera', 'NotReadableError'],
    ['the camera does not start', 'AbortError'],
  ])('goes on by voice where %s', async (_, failure) => {
    // Makes the picture fail but not the sound, unlike `captureFailure`, which fails the capture
    // as a whole. So an AbortError lets this call go on by voice, while the same name ends the
    // call in the next test.
    world.cameraFailure = failure;
    await connect();
    const { localStream, videoEnabled } = session.getSnapshot();
    expect([localStream?.source, videoEnabled]).toEqual([{ audio: 'mic' }, false]);
  });

  it.each([
    ['NotAllowedError', '未获得摄像头或麦克风权限'],
    ['NotFoundError', '未找到可用的摄像头或麦克风'],
    ['NotReadableError', '摄像头或麦克风正被其他应用占用'],
    ['AbortError', '摄像头或麦克风正被其他应用占用'],
  ])('fails after %s with a text that stays', async (name, text) => {
    // The text for the user is chosen by the name of the error; its message, "denied", must not
    // show through.
    world.captureFailure = Object.assign(new Error('denied'), { name });
    await expect(session.startOutgoing(friend)).rejects.toThrow(text);
    // Long enough for any clean-up timer to run: neither the text nor the room ID may be wiped by
    // one.
    await settle(20_000);
    expect(session.getSnapshot()).toMatchObject({
      status: RTCRoomStatus.Error,
      error: text,
      roomID: 'room-1',
    });
    // A failed call stays on view but does not hold the line, so the next one can begin.
    expect(session.isBusy()).toBe(false);
    expect(times('cancel')).toBe(1);
  });

  it('ends when the microphone goes away, but only loses its picture with the camera', async () => {
    await connect();
    // The tracks are taken before the camera is opened again. `sound` is therefore the track of
    // the first capture, and that it still ends the call shows that the microphone was not
    // replaced with the camera.
    const [sound, camera] = world.tracks;
    camera!.pullOut();
    expect(session.getSnapshot()).toMatchObject({ status: RTCRoomStatus.Connected, videoEnabled: false });
    // A failed attempt to switch the camera back on is reported to whoever asked for it, and
    // leaves the call connected.
    world.captureFailure = Object.assign(new Error(), { name: 'NotFoundError' });
    await expect(session.setVideoEnabled(true)).rejects.toThrow('未找到可用的摄像头或麦克风');
    expect(status()).toBe(RTCRoomStatus.Connected);
    world.captureFailure = undefined;
    await session.setVideoEnabled(true);
    expect(session.getSnapshot().videoEnabled).toBe(true);
    // One capture at the start, one that was refused and one that worked: 1 + 1 + 1 = 3.
    expect(times('capture')).toBe(3);
    sound!.pullOut();
    expect(session.getSnapshot()).toMatchObject({
      status: RTCRoomStatus.Error,
      error: '麦克风已断开，请检查设备后重新发起通话',
    });
    expect(world.devicesInUse).toBe(0);
  });

  it('hangs up when its call was answered while it was being cancelled', async () => {
    await connect();
    // The service refuses to cancel, and `started_at` tells why: the call has begun. The session
    // has to ask for the state and then end the room by a hang-up, or the other side would stay in
    // a call that nobody is in.
    refusals.set('cancel', { status: 409, msg: '通话已经开始' });
    room.started_at = 5;
    await session.leave();
    expect(world.log.filter((entry) => /cancel|state|hangup/.test(entry))).toEqual([
      'cancel',
      'state',
      'hangup',
    ]);
  });

  it.each([
    ['no answer', {}],
    ['a conflict of another kind', { status: 409, error: { response: { data: { msg: '请稍后重试' } } } }],
  ])('is connected when its report got %s, but the service knows that it is in', async (_, failure) => {
    // Neither failure carries the code for a call answered elsewhere, so the report may have
    // arrived all the same. What decides is the room as the service gives it, where "me" has
    // status 1.
    refusals.set('joined', { msg: '未知错误', ...failure });
    room.participants = [{ uid: 'me', status: 1 }];
    await connect();
  });

  it('leaves without a hang-up when another window has answered first', async () => {
    const response = { data: { code: ANSWERED_ELSEWHERE_CODE } };
    // The same status 409 as in the test above, but here with the code that tells of another
    // window.
    refusals.set('joined', { status: 409, msg: '未知错误', error: { response } });
    session.prepareIncoming(record);
    await expect(session.acceptIncoming()).rejects.toThrow('通话已在其他设备接听');
    await settle();
    expect(status()).toBe(RTCRoomStatus.Idle);
    // The conference had been joined before the report was refused, so it has to be left. A
    // hang-up would speak for the same user who is now talking in the other window.
    expect([times('leave'), times('hangup'), world.devicesInUse]).toEqual([1, 0, 0]);
  });

  it('still hears somebody one of whose two windows has left', async () => {
    await connect();
    // Two participants with one user ID. Streams have to follow the participant: "s1" belongs to
    // "p1", so the end of "p2" must not take it away, although both are "friend".
    const [first, second]: Participant[] = ['p1', 'p2'].map((id) => ({ id, userID: 'friend' }));
    world.comes(first!);
    world.comes(second!);
    world.events.streamAdded(remoteStream('s1', 'p1'));
    await settle();
    second!.onLeft?.();
    expect(session.getSnapshot().remoteStreams).toMatchObject([{ id: 's1' }]);
    first!.onLeft?.();
    expect(session.getSnapshot().remoteStreams).toEqual([]);
  });

  it.each([
    ['the room has ended', RTCRoomStatus.Idle, '', () => Object.assign(room, { ended_at: 9 })],
    ['nobody answers', RTCRoomStatus.Error, '音视频连接已断开，请重新发起通话', () => world.hold('state')],
  ])('after a lost conference where %s is "%s"', async (_, expected, error, prepare) => {
    await connect();
    // Done after connecting, so the change meets the question that follows the loss and not the
    // start of the call.
    prepare();
    world.events.disconnected();
    // With "state" held, no answer ever comes. Three seconds must be enough for the session to
    // give up waiting and show the error.
    await settle(3_000);
    expect(session.getSnapshot()).toMatchObject({ status: expected, error });
  });

  it('ends without a word when another account logs in', async () => {
    await connect();
    world.log.length = 0;
    // The user ID stays the same; the changed token alone has to end the call, and within a
    // second.
    ZRApp.loginInfo.token = 'other';
    await settle(1_000);
    expect(status()).toBe(RTCRoomStatus.Idle);
    // Only steps of the conference. A cancel or hang-up would now go out under the other login.
    expect(world.log).toEqual(['unpublish', 'leave']);
  });

  it('takes streams once their publisher is known, and no mixed ones', async () => {
    await connect();
    // Nobody knows "p1" yet, so this stream cannot be given a user and is not subscribed to.
    world.events.streamAdded(remoteStream('s1', 'p1'));
    world.events.streamAdded(remoteStream('s2', 'p1', { audio: 'mixed' }));
    expect(times('subscribe s1')).toBe(0);
    world.comes({ id: 'p1', userID: 'friend' });
    // Announced a second time after its publisher has come. The count below must still be 1, not
    // 2.
    world.events.streamAdded(remoteStream('s1', 'p1'));
    await settle();
    expect(session.getSnapshot().remoteStreams).toMatchObject([{ id: 's1', uid: 'friend' }]);
    expect([times('subscribe s1'), times('subscribe s2')]).toEqual([1, 0]);
  });

  it('neither shows nor plays anybody before its own devices are heard', async () => {
    const release = world.hold('capture');
    session.startOutgoing(friend);
    await settle();
    world.comes({ id: 'p1', userID: 'friend' });
    const gone = remoteStream('s1', 'p1');
    for (const stream of [gone, remoteStream('s2', 'p1')]) world.events.streamAdded(stream);
    // The stream ends while it waits, so it must be gone from what is shown once the call
    // connects.
    gone.ended = true;
    await settle(10_000);
    // Ten seconds later nothing has followed the capture in the log, so no stream was subscribed
    // to in the meantime.
    expect(world.log.at(-1)).toBe('capture');
    release();
    await settle();
    expect(session.getSnapshot()).toMatchObject({
      status: RTCRoomStatus.Connected,
      remoteStreams: [{ id: 's2' }],
    });
  });

  it('goes on when somebody leaves before their stream has arrived', async () => {
    await connect();
    const stream = remoteStream('s1', 'p1');
    // Put straight into `holds` as a promise that rejects after 10 ms, so the subscription fails
    // instead of merely waiting. By then the stream is marked as ended, and its failure must not
    // end the call.
    world.holds.set('subscribe s1', new Promise((_, reject) => setTimeout(() => reject(new Error()), 10)));
    world.comes({ id: 'p1', userID: 'friend' });
    world.events.streamAdded(stream);
    stream.ended = true;
    await settle(10);
    expect(status()).toBe(RTCRoomStatus.Connected);
  });

  it('lets the other side of a call between two switch the camera off, and nobody else', async () => {
    await connect();
    world.comes({ id: 'p1', userID: 'friend' });
    world.comes({ id: 'p2', userID: 'stranger' });
    const say = (from: string, cmd: string, room_id = 'room-1') =>
      world.events.messageReceived(JSON.stringify({ room_id, cmd }), from);
    // Three messages that must change nothing: one from somebody who is not the other side, one
    // for another room, and one that is not valid JSON.
    say('p2', 'switch_audio');
    say('p1', 'switch_audio', 'room-2');
    world.events.messageReceived('{', 'p1');
    await settle();
    expect(session.getSnapshot().videoEnabled).toBe(true);
    say('p1', 'switch_audio');
    // Asked for video after the camera went off, the session answers with status 0 and leaves the
    // camera as it is.
    say('p1', 'request_video');
    await settle();
    expect(session.getSnapshot().videoEnabled).toBe(false);
    expect(world.log).toContain('send p1 {"room_id":"room-1","cmd":"video_response","status":0}');
  });
});

describe('a call between two', () => {
  let call: P2PCallSession;
  // Shared by the tests of this block, so calls to it add up unless they are cleared.
  const ringtone = { playRingtone: vi.fn(), stopRingtone: vi.fn() };

  beforeEach(() => {
    call = new P2PCallSession(api, new RTCRoomSession(api, world.environment), ringtone);
  });

  // Sets up a call from the friend. The owner is changed in `room` too, so that later answers of
  // the service agree with the invitation.
  const isCalled = () => {
    room.owner = 'friend';
    call.setupCall('friend', RTCCallType.Audio, false, { ...room, channel_id: 'me' });
  };

  it('is answered and hung up at once', async () => {
    isCalled();
    const answered = call.accept();
    // Neither call is awaited before the other begins, so the hang-up overtakes the acceptance. It
    // is told once as a hang-up, and the conference is never joined.
    const hungUp = call.hangup(true);
    await settle(5_000);
    await Promise.all([answered, hungUp]);
    expect(call.status).toBe(P2PCallStatus.None);
    expect([times('hangup'), times('cancel'), times('join'), world.devicesInUse]).toEqual([1, 0, 0, 0]);
  });

  test.each([
    ['callee', 'refuse timeout'],
    ['caller', 'cancel'],
  ])('that nobody answers ends after a minute, for the %s by "%s"', async (side, told) => {
    if (side === 'callee') isCalled();
    else {
      call.setupCall('friend', RTCCallType.Audio, true);
      call.invite();
    }
    // One second short of the limit both sides must still be ringing; the next second brings it to
    // 60. The callee then declines with a reason, while the caller takes the call back.
    await settle(59_000);
    expect(call.status).toBe(P2PCallStatus.Calling);
    await settle(1_000);
    expect(call.status).toBe(P2PCallStatus.None);
    expect(times(told)).toBe(1);
  });

  it('tells the service of its end before the media are let go', async () => {
    call.setupCall('friend', RTCCallType.Audio, true);
    await call.invite();
    world.log.length = 0;
    call.hangup(true);
    // Read right after the hang-up, with no wait: the service hears of the end before the media
    // are taken down.
    expect(world.log).toEqual(['cancel', 'unpublish', 'leave']);
  });

  it('rings until the other one is there, and its clock runs from the first sound', async () => {
    call.setupCall('friend', RTCCallType.Audio, true);
    const first = call.invite();
    // A second request while the first is under way must not create a second room.
    call.invite();
    await first;
    expect(times('create')).toBe(1);
    // Clears what setting up the call may have left, so the check below counts only a stop caused
    // by the other side joining.
    ringtone.stopRingtone.mockClear();
    call.handleParticipantJoined('friend', room);
    expect(call.status).toBe(P2PCallStatus.Answering);
    expect(ringtone.stopRingtone).toHaveBeenCalled();
    await settle(9_000);
    // Joining alone does not start the clock: after nine seconds without a stream it still stands
    // at 0.
    expect(call.getCallSeconds()).toBe(0);
    world.comes({ id: 'p1', userID: 'friend' });
    world.events.streamAdded(remoteStream('s1', 'p1'));
    // The clock starts with the stream. 61.5 seconds later 61 whole ones have passed, which is 1 ×
    // 60 + 1, shown as "01:01".
    await settle(61_500);
    expect(call.status).toBe(P2PCallStatus.Talking);
    expect(call.formatTime(call.getCallSeconds())).toBe('01:01');
  });

  it('that failed shows why, and gives way to the next one', async () => {
    world.captureFailure = Object.assign(new Error(), { name: 'NotAllowedError' });
    call.setupCall('friend', RTCCallType.Audio, true);
    await expect(call.invite()).rejects.toThrow('未获得摄像头或麦克风权限');
    expect(call).toMatchObject({ status: P2PCallStatus.Hangup, error: '未获得摄像头或麦克风权限' });
    expect(call.isBusy()).toBe(false);
    isCalled();
    // Gives timers left by the failed call time to run; they must not end the new call or bring
    // the old text back.
    await settle(5_000);
    expect(call).toMatchObject({ status: P2PCallStatus.Calling, error: '' });
  });
});
