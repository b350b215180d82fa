/*
 * Runs whole calls against a real test service, with peers that speak HTTP and the event socket,
 * and with the page's own Signalling class for the conference. Most tests open a room with call,
 * act on it with step, and then wait for the commands and the closing message that reach the
 * peers. Two clocks are in play: advanceClock moves the service's time for ringing and durations,
 * while dropped connections are waited for in real time. The service is started afresh for each
 * test, so rooms and counts don't carry over.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { CommandPayload } from '../../src/im/wire.ts';
import { Signalling } from '../../src/rtc/conference/Signalling.ts';
import type { ClientFrame, ServerFrame } from '../../src/rtc/conference/wire.ts';
import { ANSWERED_ELSEWHERE_CODE, RoomCommand, type RTCRoomRecord } from '../../src/rtc/wire.ts';
import { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';

/**
 * Shared by all tests and replaced by the last one, so afterEach stops whichever service is
 * current.
 */
let service: TestService;

beforeEach(async () => {
  // Signalling opens its socket through the global WebSocket. With the one from ws in its place,
  // tests can also call terminate, which the browser's class doesn't have.
  vi.stubGlobal('WebSocket', WebSocket);
  service = await startTestService();
});
afterEach(() => service.stop());

/**
 * A group from the sample data. Its members are called by name below, so taking one of them out of
 * the group there breaks these tests.
 */
const GROUP = 'g_700503';

/**
 * In a chat between two the channel is the other person, hence uids[0]; a group call names the
 * group and lists the people separately. The status is checked here, so a test that expects a
 * refusal must post by itself.
 */
async function call(caller: Peer, uids: string[], group = false): Promise<string> {
  const chat = group ? { channel_id: GROUP, channel_type: 2 } : { channel_id: uids[0], channel_type: 1 };
  const body = { name: '', ...chat, uids, call_type: 0, invite_on: 1 };
  const reply = await caller.ask('POST', 'rtc/rooms', body);
  expect(reply.status).toBe(200);
  return reply.body.room_id;
}

/**
 * Returns the reply without looking at its status, since many tests are after a 400, 403, 404 or
 * 409. A step that must succeed has to be checked by the test.
 */
const step = (peer: Peer, room: string, name: string, body: object = {}) =>
  peer.ask('POST', `rtc/rooms/${room}/${name}`, body);

/**
 * 9989 is the type of the line that a call leaves in the chat. This looks only at what has arrived
 * so far, so wait for the message first, or an empty list proves nothing.
 */
const results = (peer: Peer) =>
  peer.messages.filter(({ payload }) => payload.type === 9989).map(({ payload }) => payload.content);

/** Goes into the conference of a room as a page does. */
async function meet(peer: Peer, room: string) {
  const { body } = await step(peer, room, 'prejoin');
  const frames: ServerFrame[] = [];
  // Changes after meet has returned, so it is handed out as the function isLost; a plain value
  // would stay false for good.
  let lost = false;
  const signalling = new Signalling(body.token, {
    frame: (frame) => frames.push(frame),
    lost: () => {
      lost = true;
    },
  });
  // Searches all frames since the start, so one that came before the question counts too. Of
  // several the latest is returned: after two people have come in, find('participant') gives the
  // second.
  const find = async <T extends ServerFrame['t']>(t: T) => {
    await vi.waitFor(() => expect(frames.some((frame) => frame.t === t)).toBe(true));
    return frames.findLast((frame) => frame.t === t) as Extract<ServerFrame, { t: T }>;
  };
  // Waiting for this frame means that a meeting is really in the conference when meet returns, and
  // gives the id by which others address it.
  const { self } = await find('joined');
  return { signalling, frames, find, self, isLost: () => lost };
}

type Meeting = Awaited<ReturnType<typeof meet>>;

/** Whether a join token still lets somebody in. */
function enter(token: string): Promise<'in' | 'refused'> {
  // Whichever comes first decides, a frame or the loss. Closing after the first frame can't turn
  // "in" into "refused", as a promise settles only once. The token is used up by this, so ask only
  // about one that nobody needs afterwards.
  return new Promise((resolve) => {
    const signalling = new Signalling(token, {
      frame: () => {
        signalling.close();
        resolve('in');
      },
      lost: () => resolve('refused'),
    });
  });
}

test('a call between two is told to both sides as each sees it, and leaves one message', async () => {
  const a = await service.connect('知夏');
  const b = await service.connect('南栖');
  const room = await call(a, [b.uid]);
  // The same room under two names: the caller opened it in the chat with b, but b has to find it
  // in the chat with a.
  expect((await b.command(RoomCommand.invoke)).payload.param).toMatchObject({
    room_id: room,
    channel_id: a.uid,
    channel_type: 1,
    inviter: a.uid,
    call_type: 0,
  });

  // The caller's own coming starts no clock. started_at stays 0 until b, who was called, has come
  // in too.
  expect((await step(a, room, 'joined')).body.started_at).toBe(0);
  const joined = await step(b, room, 'joined');
  expect(joined.body).toMatchObject({ channel_id: a.uid, started_at: expect.any(Number) });
  expect((await a.command(RoomCommand.joined)).payload.param).toMatchObject({
    participant: b.uid,
    channel_id: b.uid,
  });
  // The caller's coming must not look like an answer.
  expect(b.commands(RoomCommand.joined).map(({ payload }) => payload.param)).toMatchObject([
    { participant: b.uid },
  ]);
  // After an answer the caller can only hang up. Cancelling is a conflict, not a second way to end
  // the call.
  expect((await step(a, room, 'cancel')).status).toBe(409);

  // 135 seconds are 2 minutes and 15 seconds, which the pattern below expects as 02:15, with up to
  // four seconds to spare.
  service.control.advanceClock(135_000);
  // Hanging up twice and cancelling after the end must all go through without adding a message;
  // toEqual with a single entry below would catch a second one.
  await step(b, room, 'hangup');
  await step(b, room, 'hangup');
  await step(a, room, 'cancel');
  await a.message(({ payload }) => payload.type === 9989);
  await b.command(RoomCommand.ended);
  // A busy machine adds a second of its own.
  expect(results(a)).toEqual([expect.stringMatching(/^通话时长 02:1[5-9]$/)]);
  const [message] = b.messages;
  // An answered call is no news to b, so its message sets no red dot, unlike the missed calls in
  // the next test.
  expect(message).toMatchObject({ from_uid: a.uid, header: { red_dot: 0 }, payload: { is_answered: 1 } });
  expect((await a.ask('GET', `rtc/rooms/${room}`)).body.ended_at).toBeGreaterThan(0);
});

// Each row holds the text, the step that ends the call, its body and the milliseconds of ringing
// before it. Without a step, the service has to end the call by itself, which it has done by 70
// seconds.
test.each([
  ['已拒绝', 'refuse', { reason: 'reject' }, 1_000],
  ['忙线中', 'refuse', { reason: 'busy' }, 1_000],
  ['已取消', 'cancel', {}, 5_000],
  // The caller's page gives up after a minute.
  ['无人接听', 'cancel', {}, 60_000],
  ['无人接听', undefined, {}, 70_000],
  // Left while it still rang.
  ['已拒绝', 'hangup', {}, 1_000],
])('a call that nobody answered reads "%s" after %s', async (text, name, body, after) => {
  const a = await service.connect('知夏');
  const b = await service.connect('南栖');
  const room = await call(a, [b.uid]);
  // Keeps the caller in the conference while it rings. A call whose caller isn't there is
  // cancelled after 15 seconds, as the next test shows, and the rows of 60 and 70 seconds would
  // never get their turn.
  const caller = await meet(a, room);
  service.control.advanceClock(after);
  // Only the caller may cancel; refusing and hanging up are done by the one who was called.
  if (name) await step(name === 'cancel' ? a : b, room, name, body);
  const message = await b.message();
  expect(message).toMatchObject({ header: { red_dot: 1 }, payload: { content: text, is_answered: 0 } });
  expect(results(b)).toHaveLength(1);
  caller.signalling.close();
});

test('a call whose owner never learnt of it stops ringing with their next one, or soon by itself', async () => {
  const a = await service.connect('知夏');
  const b = await service.connect('南栖');
  const lost = await call(a, [b.uid]);
  const next = await call(a, [b.uid]);
  // Boils b's frames down to invoke and cancel with their room, in order of arrival. Other frames
  // yield an empty object, whose missing cmd is tested as the word "undefined" and so drops out.
  const told = () =>
    b.frames.flatMap((frame) => {
      const { cmd, param } = (frame.t === 'event' ? frame.message.payload : {}) as CommandPayload;
      return /invoke|cancel/.test(cmd) ? [`${cmd} ${(param as RTCRoomRecord).room_id}`] : [];
    });
  await b.until(() => told().length === 3);
  // The order matters: the old room must stop ringing before the new one begins, or b would see
  // two calls from the same person at once.
  expect(told()).toEqual([`room.invoke ${lost}`, `room.cancel ${lost}`, `room.invoke ${next}`]);
  // The caller never went into the conference of this call either, so 15 seconds are enough for it
  // to be given up, long before the 70 of an unanswered call.
  service.control.advanceClock(15_000);
  await b.until(() => told().length === 4);
  expect(told().at(-1)).toBe(`room.cancel ${next}`);
});

test('a window that closes leaves a call ringing in the others, and hanging up in one ends it in all', async () => {
  const a = await service.connect('知夏');
  const windows = [await service.connect('南栖')];
  // All three windows share one login. Logging in again would end the first one's session, so the
  // others are built from its uid and token.
  const [{ uid, token }] = windows as [Peer];
  while (windows.length < 3) windows.push(new Peer(service.address, uid, token));
  await Promise.all(windows.slice(1).map((window) => window.connect()));
  const room = await call(a, [uid]);
  const isOver = async () => !!(await a.ask('GET', `rtc/rooms/${room}`)).body.ended_at;
  // A page that closes sends a hang-up and then loses its connection. The two together must not
  // count as an answer from the person, who still has two other windows ringing.
  await step(windows[0]!, room, 'hangup');
  windows[0]!.cut();
  // Real time has to pass before looking, because an end that came a little late would otherwise
  // go unnoticed.
  await new Promise((resolve) => setTimeout(resolve, 2_500));
  expect(await isOver()).toBe(false);
  // Answered there, but never got in.
  await step(windows[1]!, room, 'hangup');
  await windows[2]!.command(RoomCommand.ended);
  expect(results(a)).toEqual(['已拒绝']);
});

test('only friends and members are called, and only who was called gets in', async () => {
  const a = await service.login('知夏');
  const stranger = await service.login('半夏');
  const chat = { channel_type: 1, call_type: 0 };
  // The two are not friends, so a direct call is refused; the next body tries the same stranger
  // through a group they aren't in.
  const refused = { ...chat, channel_id: stranger.uid, uids: [stranger.uid] };
  expect((await a.ask('POST', 'rtc/rooms', refused)).status).toBe(400);
  const outsider = { ...chat, channel_id: GROUP, channel_type: 2, uids: [stranger.uid] };
  expect((await a.ask('POST', 'rtc/rooms', outsider)).status).toBe(400);

  const b = await service.login('南栖');
  const room = await call(a, [b.uid]);
  // The empty body is valid even for refuse, whose reason defaults to "reject", so what turns the
  // stranger away is the lookup of the room, with the same 404 for each step.
  for (const name of ['prejoin', 'joined', 'hangup', 'cancel', 'refuse']) {
    expect((await step(stranger, room, name)).status).toBe(404);
  }
  // b belongs to the call, hence 403 and not 404: cancelling is the caller's alone.
  expect((await step(b, room, 'cancel')).status).toBe(403);
});

test('whoever has blocked the caller is not rung through a group, and seems not to answer', async () => {
  const a = await service.connect('小满');
  const b = await service.connect('江晚');
  const c = await service.connect('阿鹿');
  // Has to come before the call, as it decides who is rung when the room is opened.
  await b.ask('POST', `user/blacklist/${a.uid}`);
  const room = await call(a, [b.uid, c.uid], true);
  await c.command(RoomCommand.invoke);
  await step(c, room, 'refuse');
  // c has refused, so only b is still open. The caller gets the text for no answer after 70
  // seconds, as with anybody who just didn't pick up, and learns nothing of the block.
  service.control.advanceClock(70_000);
  await a.message(({ payload }) => payload.type === 9989);
  expect(results(a)).toEqual(['无人接听']);
  expect(b.commands(RoomCommand.invoke)).toEqual([]);
});

test('a call by who may not write in the group leaves no line: its end tells them how it went', async () => {
  const a = await service.connect('小满');
  const b = await service.connect('江晚');
  const owner = await service.login('知夏');
  // With this set, an ordinary member such as the caller may not write in the group, but may still
  // call there.
  await owner.ask('PUT', `groups/${GROUP}/setting`, { forbidden: 1 });
  await step(b, await call(a, [b.uid], true), 'refuse');
  expect((await a.command(RoomCommand.ended)).payload.param).toMatchObject({ result_text: '已拒绝' });
  await owner.ask('PUT', `groups/${GROUP}/setting`, { forbidden: 0 });
  // The second call is the control: had the first left a line too, it would have come earlier, and
  // b would count two instead of one.
  await step(b, await call(a, [b.uid], true), 'refuse');
  await b.message(({ payload }) => payload.type === 9989);
  expect(results(b)).toHaveLength(1);
});

test('whoever is removed from a group leaves its call, also while it still rings', async () => {
  const owner = await service.login('知夏');
  const [a, b, c, d] = await Promise.all(
    (['小满', '江晚', '阿鹿', '白榆'] as const).map((name) => service.connect(name)),
  );
  const [one, two, three, four] = [a!, b!, c!, d!];
  const room = await call(one, [two.uid, three.uid, four.uid], true);
  // Three are in and the fourth still rings, so that one removal covers both cases: b's shows up
  // as a hang-up, d's as a refusal.
  for (const peer of [one, two, three]) await step(peer, room, 'joined');
  const meeting = await meet(two, room);
  await owner.ask('DELETE', `groups/${GROUP}/members`, { members: [two.uid, four.uid] });
  expect((await two.command(RoomCommand.hangup)).payload.param).toMatchObject({ participant: two.uid });
  expect((await four.command(RoomCommand.refuse)).payload.param).toMatchObject({ participant: four.uid });
  await vi.waitFor(() => expect(meeting.isLost()).toBe(true));
  // Refused with 400, not 404: b is still listed in the room, but as out, and prejoin gives no
  // token to such people.
  expect((await step(two, room, 'prejoin')).status).toBe(400);
  // The caller and c are left, which is enough for the call to go on. Only disbanding the group
  // ends it for them.
  expect(three.commands(RoomCommand.ended)).toEqual([]);
  await owner.ask('DELETE', `groups/${GROUP}/disband`);
  await three.command(RoomCommand.ended);
});

test('nobody begins more than thirty calls in ten minutes', async () => {
  const a = await service.login('知夏');
  const b = await service.login('南栖');
  // Each of these replaces the one before it, so the limit counts calls that were begun, not calls
  // that are open.
  for (let count = 0; count < 30; count += 1) await call(a, [b.uid]);
  const again = { channel_id: b.uid, channel_type: 1, uids: [b.uid], call_type: 0 };
  expect((await a.ask('POST', 'rtc/rooms', again)).status).toBe(400);
  // 600,000 milliseconds are the full ten minutes of the limit, after which the first thirty no
  // longer count.
  service.control.advanceClock(600_000);
  await call(a, [b.uid]);
});

test('a group call goes on without those who refuse, and ends when only one is left', async () => {
  const a = await service.connect('知夏');
  const b = await service.connect('小满');
  const c = await service.connect('江晚');
  const busy = await service.login('阿鹿');
  const room = await call(a, [b.uid, c.uid, busy.uid], true);
  // Before the caller, who is still asked for the microphone, is there.
  await step(busy, room, 'refuse', { reason: 'busy' });
  expect((await step(a, room, 'joined')).status).toBe(200);
  // Has answered, and is still asked for the microphone.
  const coming = await meet(b, room);
  // Whoever hasn't answered by now is counted as having refused.
  service.control.advanceClock(70_000);
  expect((await step(b, room, 'joined')).status).toBe(200);
  // More than one, because the first refusal is that of the busy one; the second can only come
  // from the passing of time.
  await a.until(() => a.commands(RoomCommand.refuse).length > 1);
  expect((await a.command(RoomCommand.refuse)).payload.param).toMatchObject({ participant: c.uid });
  expect((await step(c, room, 'prejoin')).status).toBe(400);
  // No closing line yet: with a and b left the call still goes on.
  expect(results(b)).toEqual([]);
  await step(a, room, 'hangup');
  expect((await b.command(RoomCommand.hangup)).payload.param).toMatchObject({ participant: a.uid });
  await b.command(RoomCommand.ended);
  // c refused by silence but is a member of the group, and so gets its closing line as well.
  await c.message(({ payload }) => payload.type === 9989);
  // The time runs from b's answer, which came after the 70 seconds. Counted from the opening of
  // the room it would read 01:10 or more, and the pattern would fail.
  expect(results(c)).toEqual([expect.stringMatching(/^通话时长 00:/)]);
  coming.signalling.close();
});

test('a broken conference connection comes back, and nothing that was said meanwhile is lost or doubled', async () => {
  const a = await service.connect('知夏');
  const b = await service.connect('南栖');
  const room = await call(a, [b.uid]);
  const one = await meet(a, room);
  const two = await meet(b, room);
  // Waits until each knows of the other, since the texts below are addressed by conference id.
  expect(await one.find('participant')).toMatchObject({ participant: { id: two.self, user: b.uid } });

  const say = (from: typeof one, to: string, text: string) =>
    from.signalling.send({ t: 'text', to, text } satisfies ClientFrame);
  say(one, two.self, '1');
  // Cuts the line without a closing handshake, so nobody knows whether "1" has arrived. "2" is
  // said while there is no connection, and "3" is said to somebody who is away for the moment.
  (one.signalling as unknown as { socket: WebSocket }).socket.terminate();
  say(one, two.self, '2');
  say(two, one.self, '3');
  const texts = ({ frames }: typeof one) =>
    frames.flatMap((frame) => (frame.t === 'text' ? [frame.text] : []));
  // Exact lists, so a text that was lost, sent twice or out of order fails here.
  await vi.waitFor(() => expect([texts(one), texts(two)]).toEqual([['3'], ['1', '2']]));
  expect(one.isLost()).toBe(false);

  await Promise.all([step(a, room, 'joined'), step(b, room, 'joined')]);
  // As a page that is being closed: nobody waits for it.
  (two.signalling as unknown as { socket: WebSocket }).socket.close(1001);
  await a.command(RoomCommand.ended);
  expect(await one.find('left')).toMatchObject({ id: two.self });
  one.signalling.close();
  two.signalling.close();
});

test('whoever is gone for ten seconds has hung up', async () => {
  const a = await service.connect('知夏');
  const b = await service.connect('南栖');
  const room = await call(a, [b.uid]);
  await Promise.all([step(a, room, 'joined'), step(b, room, 'joined')]);
  const one = await meet(a, room);
  const two = await meet(b, room);
  // Measured in real time, as the service's clock isn't moved here. The 9,900 leave a tenth of a
  // second for rounding and timers.
  const cutAt = Date.now();
  two.signalling.close();
  expect((await a.command(RoomCommand.hangup)).payload.param).toMatchObject({ participant: b.uid });
  expect(Date.now() - cutAt).toBeGreaterThan(9_900);
  await a.command(RoomCommand.ended);
  one.signalling.close();
});

test('of two windows that answer in the same second only the first is in', async () => {
  const a = await service.connect('知夏');
  const b = await service.connect('南栖');
  const room = await call(a, [b.uid]);
  const caller = await meet(a, room);
  const first = await meet(b, room);
  expect((await step(b, room, 'joined')).status).toBe(200);
  // The answer to the first may have got lost.
  expect((await step(b, room, 'joined')).status).toBe(200);
  const second = await meet(b, room);
  // The request is the same as the two before it. What has changed is that b has a second page in
  // the conference, and the code tells the page that its person has answered in another one, as a
  // 409 alone could mean other things.
  expect(await step(b, room, 'joined')).toMatchObject({
    status: 409,
    body: { code: ANSWERED_ELSEWHERE_CODE },
  });
  second.signalling.close();
  first.signalling.close();
  caller.signalling.close();
});

test('whoever has left a call is out of its conference, and comes in by no other page', async () => {
  const a = await service.connect('知夏');
  const b = await service.connect('小满');
  const c = await service.connect('江晚');
  const room = await call(a, [b.uid, c.uid], true);
  const [one, two, three] = [await meet(a, room), await meet(b, room), await meet(c, room)];
  for (const peer of [a, b, c]) await step(peer, room, 'joined');
  // Fetched while b is still in the call and never used, so that its refusal below can only come
  // from b's having left.
  const spare = (await step(b, room, 'prejoin')).body.token;
  await step(b, room, 'hangup');
  expect(await one.find('left')).toMatchObject({ id: two.self });
  await vi.waitFor(() => expect(two.isLost()).toBe(true));
  expect(await enter(spare)).toBe('refused');
  // Two people remain, so the call and their connections must outlast b's leaving.
  expect([one.isLost(), three.isLost()]).toEqual([false, false]);
  await step(a, room, 'hangup');
  await step(c, room, 'hangup');
  await vi.waitFor(() => expect([one.isLost(), three.isLost()]).toEqual([true, true]));
});

test('neither who says too much nor who takes nothing in throws others out of a call', async () => {
  const a = await service.connect('知夏');
  const [b, c] = [await service.login('小满'), await service.login('江晚')];
  const room = await call(a, [b.uid, c.uid], true);
  const [one, two] = [await meet(a, room), await meet(b, room)];
  // Opens the token by hand: it holds the address and the key, the latter being the first thing a
  // socket has to send.
  const { address, key } = JSON.parse(atob((await step(c, room, 'prejoin')).body.token));
  // A bare socket that never confirms what it gets, as a page that hangs would.
  const deaf = new WebSocket(address);
  deaf.on('open', () => deaf.send(JSON.stringify({ key })));
  // b's arrival may be reported first, so it waits until the latest participant is c.
  await vi.waitFor(async () => expect((await one.find('participant')).participant.user).toBe(c.uid));
  const { participant } = await one.find('participant');
  const say = ({ signalling }: Meeting, to: string, times: number, text = '') => {
    for (let count = 0; count < times; count += 1) signalling.send({ t: 'text', to, text });
  };
  say(one, participant.id, 1_500);
  // 1,500 texts of 10,000 characters are 15 million in all, far more than a call says in earnest.
  say(two, one.self, 1_500, 'x'.repeat(10_000));
  two.signalling.send({ t: 'publish', number: 1, source: { audio: 'mic' } });
  for (let count = 0; count < 1_500; count += 1) {
    // The id is made up of the sender's own id and the number 1 under which the line above
    // published its source.
    two.signalling.send({ t: 'mute', id: `${two.self}:1`, kind: 'audio', muted: true });
  }
  // Comes after the flood in both directions, so it also shows that whoever was flooded can still
  // be heard.
  say(one, two.self, 1, '还在');
  expect(await two.find('text')).toMatchObject({ text: '还在' });
  expect([one.isLost(), two.isLost(), deaf.readyState]).toEqual([false, false, WebSocket.OPEN]);
  for (const { signalling } of [one, two]) signalling.close();
});

test('nobody throws another out of a call by what they send', async () => {
  const a = await service.connect('知夏');
  const b = await service.connect('南栖');
  const room = await call(a, [b.uid]);
  const one = await meet(a, room);
  const two = await meet(b, room);
  // Asked anew each time, because Signalling replaces its socket when it reconnects; a kept one
  // would be the closed one.
  const socket = () => (one.signalling as unknown as { socket: WebSocket }).socket;
  // Two signals that are valid JSON but out of bounds: one nested 20,000 deep, the other a string
  // of 70,000 characters. The service answers with 1007, bad data, and 1009, too big.
  const signals = [`${'['.repeat(20_000)}${']'.repeat(20_000)}`, `"${'x'.repeat(70_000)}"`];
  for (const [index, signal] of signals.entries()) {
    // Listens before sending, so that the closing can't be missed.
    const closed = new Promise((resolve) => socket().addEventListener('close', ({ code }) => resolve(code)));
    // Written straight to the socket, past Signalling, as the type of a frame would let neither
    // signal through as it stands.
    socket().send(`{"seen":0,"n":${index + 1},"frame":{"t":"peer","to":"${two.self}","signal":${signal}}}`);
    expect(await closed).toBe([1007, 1009][index]);
    // Only the sender's connection is cut, and it comes back; the next round needs it open.
    await vi.waitFor(() => expect(socket().readyState).toBe(WebSocket.OPEN));
  }
  two.signalling.send({ t: 'text', to: one.self, text: '还在' });
  expect(await one.find('text')).toMatchObject({ text: '还在' });
  one.signalling.close();
  two.signalling.close();
});

test('a join token opens one conference once, and nobody is in one three times', async () => {
  const a = await service.connect('知夏');
  const b = await service.connect('南栖');
  const room = await call(a, [b.uid]);
  const { body } = await step(a, room, 'prejoin');
  const first = await meet(b, room);
  // One after the other, not at once: the first use goes in and spends the token, the second finds
  // it spent.
  expect([await enter(body.token), await enter(body.token)]).toEqual(['in', 'refused']);
  const second = await meet(b, room);
  // b's third page is turned away, and the two that are already in stay. A new page doesn't push
  // out an old one.
  expect(await enter((await step(b, room, 'prejoin')).body.token)).toBe('refused');
  expect([first.isLost(), second.isLost()]).toEqual([false, false]);
  first.signalling.close();
  second.signalling.close();
});

test('a conference hears no more of a login that has ended', async () => {
  const a = await service.connect('知夏');
  const b = await service.connect('南栖');
  const room = await call(a, [b.uid]);
  const { body } = await step(a, room, 'prejoin');
  const page = await meet(a, room);
  // A new login of the same person ends the earlier one, and with it both the unused token and the
  // page that is already in.
  await service.login('知夏');
  expect(await enter(body.token)).toBe('refused');
  await vi.waitFor(() => expect(page.isLost()).toBe(true));
});

test('no call outlives the service', async () => {
  // The service from beforeEach isn't wanted here: its data has to survive a restart, so another
  // is started on a directory of the test's own.
  await service.stop();
  const dataDir = mkdtempSync(join(tmpdir(), 'corvale-test-'));
  onTestFinished(() => rmSync(dataDir, { recursive: true }));
  service = await startTestService({ dataDir });
  const { port } = service;
  const a = await service.connect('知夏');
  const b = await service.connect('南栖');
  const room = await call(a, [b.uid]);
  await Promise.all([step(a, room, 'joined'), step(b, room, 'joined')]);
  await service.stop();
  // A service that was off for a day adds no day to the call.
  service = await startTestService({ dataDir, port, startAt: Date.now() + 86_400_000 });
  const state = await a.ask('GET', `rtc/rooms/${room}`);
  expect(state.body.ended_at).toBeGreaterThan(0);
  // Picks up from the last event that a has seen, and so gets the line written while it was away.
  await a.connect(a.lastEvent);
  await a.message(({ payload }) => payload.type === 9989);
  // Less than two minutes: the call ends at the time it was last known to go on, not when the
  // service came back.
  expect(results(a)).toEqual([expect.stringMatching(/^通话时长 0[01]:/)]);
});
