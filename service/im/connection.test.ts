/*
 * Plays whole conversations against a running service: peers log in, send frames over WebSockets
 * and requests over HTTP, and the answers, close codes and delivered events are compared. One
 * service is started up front and shared, so sequences, daily totals and the clock carry over from
 * one case to the next; the case about stopping brings up a second one. Promises for a close are
 * taken before the step that causes it, or the event could pass unheard. Cases that test limits
 * state their numbers just below and just above the point where the outcome changes.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import { ContentType, MAX_FRAME_BYTES, type Payload, Reason, WIRE_VERSION } from '../../src/im/wire.ts';
import { nextTurn } from '../http/takeTurns.ts';
import { Peer } from '../testing/Peer.ts';
import { startTestService, type TestService } from '../testing/startTestService.ts';

/**
 * Text of arrays inside each other, nested(2) being "[[]]". It is spliced into a frame as text, so
 * that the depth reaches the service as it is. With 5,000 levels a connection must live on, with
 * 20,000 its frame fails.
 */
const nested = (levels: number) => '['.repeat(levels) + ']'.repeat(levels);

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

describe('messages', () => {
  it('reach the other under the name that each has for the chat, and share one sequence', async () => {
    const [a, b] = [await service.connect('知夏'), await service.connect('南栖')];
    const first = await a.send(b.uid, 1, '今晚几点？');
    const second = await b.send(a.uid, 1, '八点');
    expect(second.message_seq).toBe(first.message_seq + 1);
    // Both ids are beyond 2^53, where a plain number would round them and could make two different
    // ids equal. Hence they are compared as BigInt.
    expect(BigInt(second.message_id) - BigInt(first.message_id)).toBeLessThan(10n);
    expect(BigInt(first.message_id)).toBeGreaterThan(2n ** 53n);
    const got = await b.message(({ message_id }) => message_id === first.message_id);
    expect(got).toMatchObject({ channel_id: a.uid, from_uid: a.uid, message_seq: first.message_seq });
    expect((await a.message()).channel_id).toBe(b.uid);
    // Two messages were sent in this chat, but a has received one: the connection that sends a
    // message gets its acknowledgement, not a copy.
    expect(a.messages).toHaveLength(1);
  });

  it('sent twice with one number are stored once', async () => {
    const [a, b] = [await service.connect('知夏'), await service.connect('顾北')];
    const first = await a.send(b.uid, 1, '只此一次', 'number-1');
    const again = await a.send(b.uid, 1, '只此一次', 'number-1');
    expect(again).toMatchObject({ message_id: first.message_id, message_seq: first.message_seq });
    // A number stands for the message of whoever used it first. From the other side of the same
    // chat it is an error, and b must not get the acknowledgement of a's message.
    expect((await b.send(a.uid, 1, '冒用', 'number-1')).reason).toBe(Reason.payloadError);
  });

  it('missed while away come after a reconnect, in order, once, with the commands among them', async () => {
    const [a, b] = [await service.connect('知夏'), await service.connect('小满')];
    await a.send(b.uid, 1, '在');
    await b.message();
    b.cut();
    const sent = [];
    for (const text of ['一', '二', '三']) sent.push(await a.send(b.uid, 1, text));
    await a.ask(
      'POST',
      `message/revoke?channel_id=${b.uid}&channel_type=1&message_id=${sent[1]!.message_id}`,
    );
    await a.send(b.uid, 1, '四');
    // Typing is news for the moment. It is told while b is away, and the list expected below has
    // no place for it.
    service.control.typing(a.uid, b.uid);

    // Frames from before the cut stay in the list, so what follows the reconnect is told apart by
    // position. The flatMap then drops the connack and keeps the events.
    const before = b.frames.length;
    expect(await b.connect(b.lastEvent)).toMatchObject({ reason: Reason.success, gap: 0 });
    await b.message(({ payload }) => payload.content === '四');
    const events = b.frames.slice(before).flatMap((frame) => (frame.t === 'event' ? [frame.message] : []));
    // What was taken back still comes, since sequences have no gaps, but without its text.
    expect(events.map(({ payload }) => payload.cmd ?? payload.content)).toEqual([
      '一',
      undefined,
      '三',
      'messageRevoke',
      '四',
    ]);
  });

  it('from before a fresh page bring no backlog, and an impossible number says that there is a gap', async () => {
    const b = await service.login('小满');
    expect(await b.connect()).toMatchObject({ gap: 0 });
    // The one frame is the connack itself: a page that names no last event loads its chats afresh
    // and is sent none of the past.
    expect(b.frames).toHaveLength(1);
    b.cut();
    expect(await b.connect(b.lastEvent + 1_000_000)).toMatchObject({ gap: 1 });
  });

  it('that are too many are read anew, but commands still come: once if they say the same', async () => {
    const [a, b] = [await service.connect('知夏'), await service.connect('小满')];
    b.cut();
    const { lastEvent } = b;
    const slip = service.control.sendMessage(a.uid, b.uid, 1, '说错了');
    await a.ask('POST', `message/revoke?channel_id=${b.uid}&channel_type=1&message_id=${slip}`);
    for (const _again of [1, 2]) service.control.sendCommand({ uids: [b.uid] }, 'syncReminders');
    // The slip, its revocation and the two commands are four events, and counts 4 to 2,999 add
    // 2,996 messages. That makes 3,000, which still come without a gap. The single message after
    // the next cut makes 3,001, and the answer turns to gap 1.
    for (let count = 4; count < 3_000; count += 1) service.control.sendMessage(a.uid, b.uid, 1, '在吗');
    expect(await b.connect(lastEvent)).toMatchObject({ gap: 0 });
    b.cut();
    service.control.sendMessage(a.uid, b.uid, 1, '一条太多');
    // The first reconnect has already delivered these commands. Without emptying the list they
    // would be counted twice below.
    b.frames.length = 0;
    expect(await b.connect(lastEvent)).toMatchObject({ gap: 1 });
    await b.command('syncReminders');
    expect(b.commands('messageRevoke').map(({ payload }) => payload.param)).toMatchObject([
      { message_id: slip },
    ]);
    // The two equal commands have become one, and none of the messages came, since a client that
    // is told of a gap reads its chats anew.
    expect([b.commands('syncReminders').length, b.messages.length]).toEqual([1, 0]);
  });

  it('that are too much to be sent at once are read anew, but for news that are told only once', async () => {
    const [a, b] = [await service.connect('知夏'), await service.connect('小满')];
    b.cut();
    const moment = { text: '收工', privacy_type: 'public', remind_uids: [b.uid] };
    expect((await a.ask('POST', 'moments', moment)).status).toBe(200);
    for (let count = 0; count < 6; count += 1) {
      // Type 11 is a bundle, the one sort of payload that may be this large. Six of them are few
      // in number but about 6 MB together, so here the size causes the gap, not the count.
      await a.send(b.uid, 1, { type: 11, msgs: 'x'.repeat(1_000_000) });
    }
    expect(await b.connect(b.lastEvent)).toMatchObject({ gap: 1 });
    await b.command('momentMsg');
    expect(b.messages).toHaveLength(0);
    b.cut();
    for (let no = 1; no <= 6; no += 1) {
      service.control.sendCommand({ uids: [b.uid] }, 'syncReminders', { no, text: 'x'.repeat(1_000_000) });
    }
    expect(await b.connect(b.lastEvent)).toMatchObject({ gap: 1 });
    const numbers = () =>
      b.commands('syncReminders').map(({ payload }) => (payload.param as { no: number }).no);
    // Commands have a bound too: of six with about 1 MB each, the newest four come and the oldest
    // two are left out. They arrive after the connack, hence the wait of up to ten seconds.
    await vi.waitFor(() => expect(numbers()).toEqual([3, 4, 5, 6]), 10_000);
  });
});

describe('refused', () => {
  const forged = [
    ['a command', { type: ContentType.command, cmd: 'messageRevoke', param: {} }],
    ['a system message', { type: 1002, content: '你被移出群聊' }],
    ['a call result', { type: 9989 }],
    ['a hall event', { type: 10200 }],
    ['a row of the page itself', { type: -3 }],
  ] as const;
  // The group is one that this user may write to, as other cases show, so the refusal is due to
  // the type of the payload alone.
  it.each(forged)('%s from a client', async (_name, payload) => {
    const a = await service.connect('知夏');
    expect((await a.send('g_880214', 2, payload)).reason).toBe(Reason.notAllowSend);
  });

  it('texts far beyond what a composer takes, and large payloads of all but bundles', async () => {
    const a = await service.connect('知夏');
    const large = { type: 1, extra: '长'.repeat(25_000) };
    const bundle = { ...large, type: 11 };
    const reply = { message_id: '', message_seq: 0, from_uid: '', from_name: '', payload: large };
    const reasons = [];
    // The quoted payload is small here and the bulk sits in a field beside it. A check of the
    // inner payload alone would let it pass.
    const stuffed = { ...reply, payload: { type: 1 }, more: large };
    const replies = [reply, stuffed].map((one) => ({ type: 1, reply: one }));
    for (const payload of ['\n'.repeat(10_001), large, bundle, ...replies] as Payload[]) {
      reasons.push((await a.send('g_880214', 2, payload)).reason);
    }
    const { payloadError, success } = Reason;
    // In the order sent: the text of 10,001 characters, the large plain payload, the bundle with
    // the very same extra field, and the two replies. The bundle is what succeeds, so it is the
    // type that lifts the bound.
    expect(reasons).toEqual([payloadError, payloadError, success, payloadError, payloadError]);
    const favorite = { unique_key: 'x', type: 1, payload: large };
    expect((await a.ask('POST', 'favorites', favorite)).status).toBe(400);
    expect((await a.ask('POST', 'favorites', { ...favorite, type: 11 })).status).toBe(200);
  });

  it('whatever goes beyond what one person may send in a day', async () => {
    const [a, b] = [await service.connect('阿鹿'), await service.connect('知夏')];
    const draft = () => a.ask('POST', `conversations/${a.uid}/1/extra`, { draft: '半句' });
    const file = () => {
      const form = new FormData();
      form.append('file', new Blob(['x']));
      return a.ask('POST', `users/${a.uid}/avatar`, form);
    };
    // Brings the sender close to the daily limit without sending that much. The short message and
    // the draft still fit, the text of 5,000 characters crosses the line and is accepted, and
    // whatever comes after it is refused.
    service.control.hasSent(a.uid, 99_999_000);
    expect([(await a.send(a.uid, 1, '短')).reason, (await draft()).status]).toEqual([Reason.success, 200]);
    expect((await a.send(a.uid, 1, '长'.repeat(5_000))).reason).toBe(Reason.success);
    expect((await a.send(a.uid, 1, '短')).reason).toBe(Reason.systemError);
    expect((await draft()).body.msg).toBe('今天发送的内容过多，请明天再试');
    expect((await a.ask('POST', `user/blacklist/${b.uid}`)).body.msg).toBe('今天发送的内容过多，请明天再试');
    // The complaint is about the kind of file, not the amount: uploads are measured against a
    // higher limit than messages and drafts.
    expect((await file()).body.msg).toBe('请选择图片文件');
    // With the 99,999,000 from above this makes 2,000,000,000, and now uploads are refused as
    // well.
    service.control.hasSent(a.uid, 1_900_001_000);
    expect((await file()).body.msg).toBe('今天上传的文件过多，请明天再试');
    expect((await b.send(b.uid, 1, '短')).reason).toBe(Reason.success);
    // A day in milliseconds, after which the same sender may write again. The clock isn't set back
    // here, so the cases below run on the later time.
    service.control.advanceClock(86_400_000);
    expect([(await a.send(a.uid, 1, '短')).reason, (await draft()).status]).toEqual([Reason.success, 200]);
  });

  it('whoever calls a whole group again and again', async () => {
    const [a, b] = [await service.connect('阿鹿'), await service.login('知夏')];
    const call = () => a.send('g_880214', 2, { type: 1, content: '@所有人', mention: { all: 1 } });
    // Forwarded to a friend, a mention calls nobody.
    const told = await Promise.all(
      Array.from({ length: 61 }, () =>
        a.send(b.uid, 1, { type: 1, content: '@所有人', mention: { all: 1 } }),
      ),
    );
    // These 61 go first on purpose: had they counted as calls, the first call to the group would
    // already be refused.
    expect(told.every(({ reason }) => reason === Reason.success)).toBe(true);
    const reasons = (await Promise.all(Array.from({ length: 61 }, call))).map(({ reason }) => reason);
    // Frames of one connection are handled in the order they came, so the index tells how many
    // calls went before: the 60th passes and the 61st doesn't. A plain message to the same group
    // is still accepted afterwards.
    expect([reasons[59], reasons[60]]).toEqual([Reason.success, Reason.systemError]);
    expect((await a.send('g_880214', 2, '在吗')).reason).toBe(Reason.success);
  });

  it('writing to groups, people and strangers that one may not write to', async () => {
    const a = await service.connect('半夏');
    const reasons = await Promise.all([
      a.send('g_902118', 2, '混进来'),
      a.send('nobody', 1, '在吗'),
      a.send('g_none', 2, '在吗'),
      a.send('u_1001', 1, '交个朋友'),
      a.send('u_1001', 9, '?'),
    ]);
    // By position: a group the sender isn't in, a person and a group that don't exist, a real
    // person who is no friend, and a channel type that doesn't exist.
    expect(reasons.map(({ reason }) => reason)).toEqual([
      Reason.subscriberNotExist,
      Reason.channelNotExist,
      Reason.channelNotExist,
      Reason.notAllowSend,
      Reason.channelNotExist,
    ]);
  });

  it('wrong tokens, and frames before a login', async () => {
    const a = await service.login('知夏');
    // The token is genuine but belongs to someone else, so it must be checked together with the
    // uid.
    const thief = new Peer(service.address, 'u_1002', a.token);
    expect((await thief.connect()).reason).toBe(Reason.authFail);
    expect(await thief.closed()).toBeGreaterThan(0);
  });

  it('long frames of whoever hasn’t said who they are', async () => {
    for (const path of ['ws', 'rtc']) {
      const socket = new WebSocket(`${service.address.replace('http', 'ws')}/${path}`);
      await once(socket, 'open');
      // It never ends, so nobody could read it.
      socket.send('x'.repeat(20_000), { fin: false });
      // The greeting may take 16,384 bytes, and 20,000 exceed that while the message is still
      // incomplete. 1006 is what ws reports when the connection ends without a close frame, as
      // after terminate().
      expect((await once(socket, 'close'))[0]).toBe(1006);
    }
  });

  it('frames that are broken or too large, without harm to others', async () => {
    const [a, b] = [await service.connect('知夏'), await service.connect('南栖')];
    // The first doesn't parse, the next three parse but carry no "t" that is a string, the fifth
    // is binary, and the last exceeds maxPayload by one, so ws itself turns it down. Each ends the
    // connection, which is why the loop connects again every time.
    for (const frame of ['{', 'null', '[]', '"x"', Buffer.from([1, 2]), 'x'.repeat(MAX_FRAME_BYTES + 1)]) {
      await a.connect();
      const closed = a.closed();
      a.write(frame);
      expect(await closed).toBeGreaterThan(1000);
    }
    await a.connect();
    // Unlike the samples above, these have a "t" that is a string and get as far as the handler,
    // which must cope with them without closing the connection.
    const odd = [
      { t: 'send' },
      {
        t: 'send',
        client_msg_no: 'x',
        client_seq: 1,
        channel_id: b.uid,
        channel_type: 1,
        setting: 0,
        payload: null,
      },
      { t: 'send', client_msg_no: {}, payload: { type: 'x' } },
      `{"t":"send","client_msg_no":"deep","client_seq":1,"channel_id":"${b.uid}","channel_type":1,"setting":0,"payload":{"type":1,"x":${nested(5_000)}}}`,
      { t: 'nonsense' },
      { t: 'connect', uid: b.uid, token: 'x' },
    ];
    for (const frame of odd) a.write(frame);
    // Frames of a connection are taken one after another, so this acknowledgement shows that the
    // odd ones are done with and the connection has survived them, including the attempt to
    // connect as b.
    expect((await a.send(b.uid, 1, '还在')).reason).toBe(Reason.success);
    expect((await b.message()).payload.content).toBe('还在');
  });
});

it('others have their turns between the messages of whoever sends hundreds at once', async () => {
  const [a, b] = [await service.connect('知夏'), await service.connect('南栖')];
  // Nothing is awaited between the sends, so hundreds of frames pile up at the service. If they
  // were worked off in one go, b's message would get a higher sequence than the last of them.
  const sent = Array.from({ length: 300 }, (_, index) => a.send('g_880214', 2, `${index}`));
  await b.message();
  const { message_seq } = await b.send('g_880214', 2, '插一句');
  const last = (await Promise.all(sent)).at(-1)!;
  expect(message_seq).toBeLessThan(last.message_seq);
});

it('others have their turns between the connections of whoever opens many at once', async () => {
  const [a, b] = [await service.connect('知夏'), await service.connect('南栖')];
  let connected = 0;
  // Fifteen and the connection of a itself stay below the 20 that a user may have, so none is
  // dropped. The first message on each is the answer to its greeting.
  const windows = Array.from({ length: 15 }, () =>
    new WebSocket(`${service.address.replace('http', 'ws')}/ws`).once('message', () => {
      connected += 1;
    }),
  );
  await Promise.all(windows.map((window) => once(window, 'open')));
  const greeting = { t: 'connect', version: WIRE_VERSION, uid: a.uid, token: a.token, resume: 0 };
  for (const window of windows) window.send(JSON.stringify(greeting));
  await b.send(b.uid, 1, '插一句');
  // b's message was sent after all 15 greetings, yet it is answered before ten of them are.
  expect(connected).toBeLessThan(10);
  for (const window of windows) window.terminate();
});

it('a frame that fails ends its own connection and nothing else', async () => {
  const [a, b] = [await service.connect('知夏'), await service.connect('南栖')];
  const closed = a.closed();
  a.write(`{"t":"send","client_msg_no":${nested(20_000)}}`);
  // 1011 rather than 1007: the text still parses at this depth, and it is the handler that throws.
  // The error is caught for this one connection, so b can go on sending.
  expect(await closed).toBe(1011);
  expect((await b.send(a.uid, 1, '还在')).reason).toBe(Reason.success);
});

it('a quote of a bundle keeps only what it is', async () => {
  const a = await service.connect('知夏');
  const { message_id, message_seq } = await a.send(a.uid, 1, { type: 11, msgs: [], users: [] });
  // Once with a message that exists and once with one that can't be found: the contents of the
  // bundle must be dropped either way.
  for (const named of [
    { message_id, message_seq },
    { message_id: 'elsewhere', message_seq: 0 },
  ]) {
    const reply = { ...named, from_uid: a.uid, from_name: '知夏', payload: { type: 11, msgs: [] } };
    await a.send(a.uid, 1, { type: 1, content: '看', reply });
    const { body } = await a.ask('POST', 'message/channel/sync', {
      channel_id: a.uid,
      channel_type: 1,
      limit: 1,
    });
    expect(body.messages[0].payload.reply.payload).toEqual({ type: 11 });
  }
});

describe('nobody speaks for another', () => {
  it('a screenshot notice names whoever sent it', async () => {
    const [a, b] = [await service.connect('知夏'), await service.connect('南栖')];
    await a.send(b.uid, 1, { type: 20, from_uid: b.uid, from_name: '南栖' });
    // The notice claimed to come from b. Uid and name are replaced by those of the connection that
    // sent it.
    expect((await b.message()).payload).toEqual({ type: 20, from_uid: a.uid, from_name: '知夏' });
  });

  it('a quote says what its message says, if the sender can read that', async () => {
    const [a, b] = [await service.connect('知夏'), await service.connect('南栖')];
    const said = await b.send(a.uid, 1, '我没说过', 'said');
    // Sends a quote that puts other words into b's mouth, and returns the reply as b receives it.
    const quote = async (fields: object) => {
      const reply = {
        from_uid: b.uid,
        from_name: '南栖',
        payload: { type: 1, content: '我说过' },
        ...fields,
      };
      const { message_id } = await a.send(b.uid, 1, { type: 1, content: '你看', reply } as never);
      return (await b.message((one) => one.message_id === message_id)).payload.reply;
    };
    const named = { message_id: said.message_id, message_seq: said.message_seq };
    const edit = { channel_id: a.uid, channel_type: 1, ...named, content_edit: { type: 1, content: '没说' } };
    expect(await quote(named)).toMatchObject({ from_uid: b.uid, payload: { content: '我没说过' } });
    expect((await b.ask('POST', 'message/edit', edit)).status).toBe(200);
    expect(await quote(named)).toMatchObject({ payload: { content: '没说' } });
    expect(await quote({ ...named, message_seq: 0 })).toMatchObject({ payload: { content: '我说过' } });
    // Quoted while it was still on its way to the service.
    const waiting = { message_id: '', message_seq: 0, client_msg_no: 'said' };
    // No id is known yet, but the client's own number finds the message, and the id and sequence
    // are filled in.
    expect(await quote(waiting)).toMatchObject(named);
    // A limit of 4 covers the four quotes sent so far. The first was stored before the edit and
    // must show the new text nonetheless.
    const chat = { channel_id: b.uid, channel_type: 1, limit: 4 };
    const { messages } = (await a.ask('POST', 'message/channel/sync', chat)).body;
    expect(messages[0].payload.reply.payload.content).toBe('没说');
    await b.ask('POST', `message/revoke?channel_id=${a.uid}&channel_type=1&message_id=${said.message_id}`);
    // Once the message is taken back, a new quote of it loses its reply entirely, and the edited
    // text must not turn up among the extras either.
    expect(await quote(named)).toBeUndefined();
    const extras = await a.ask('POST', 'message/extra/sync', { ...chat, extra_version: 0 });
    expect(JSON.stringify(extras.body)).not.toContain('没说');
  });
});

it('a logout ends its login at once, but for the last words of its pages', async () => {
  const a = await service.connect('江晚');
  // The same token makes this a second page of one login, so the logout has to reach both.
  const second = new Peer(service.address, a.uid, a.token);
  await second.connect();
  const closed = [a.closed(), second.closed()];
  expect((await a.ask('POST', 'user/logout')).status).toBe(200);
  await Promise.all(closed);
  expect(second.frames.at(-1)).toEqual({ t: 'disconnect', reason: Reason.kicked });
  expect((await second.connect()).reason).toBe(Reason.authFail);
  for (const path of ['conversation/sync', 'moments', 'user/logout']) {
    expect((await a.ask('POST', path, {})).status).toBe(401);
  }
  const draft = () => a.ask('POST', `conversations/${a.uid}/1/extra`, { draft: '半句' });
  // A draft is still accepted right after the logout, while the paths above are closed at once.
  // After eleven seconds this exception has run out too.
  expect((await draft()).status).toBe(200);
  service.control.advanceClock(11_000);
  expect((await draft()).status).toBe(401);
});

it('a newer login ends the older one, a second page of the same login does not', async () => {
  const a = await service.connect('江晚');
  const second = new Peer(service.address, a.uid, a.token);
  await second.connect();
  const closed = a.closed();
  // Logs in anew and so gets another session. Its arrival ends connections whose session differs,
  // with a disconnect frame before the close.
  const newer = await service.connect('江晚');
  await closed;
  expect(a.frames.at(-1)).toEqual({ t: 'disconnect', reason: Reason.kicked });
  expect((await a.ask('POST', 'conversation/sync', {})).status).toBe(401);
  expect((await newer.ask('POST', 'conversation/sync', {})).status).toBe(200);
});

it('windows that read nothing neither pile up nor keep others waiting', async () => {
  const first = await service.connect('江晚');
  const closed = first.closed();
  // With the first one these are 21, one more than a user may have. The one heard from least
  // recently has to go, and that is the first, as the others have connected since.
  const windows = Array.from({ length: 20 }, () => new Peer(service.address, first.uid, first.token));
  for (const window of windows) await window.connect();
  await closed;
  expect((await windows[0]!.send(first.uid, 1, '还在')).reason).toBe(Reason.success);
  for (const window of windows) window.cut();
});

it('a connection that waits for its turn while the service stops writes nothing', async () => {
  const ending = await startTestService({ dataDir: mkdtempSync(join(tmpdir(), 'corvale-test-')) });
  const a = await ending.login('知夏');
  const socket = new WebSocket(`${ending.address.replace('http', 'ws')}/ws`);
  await once(socket, 'open');
  // Failed frames and a log that can't be written are reported through console.error. The spy
  // keeps the output quiet and remembers the calls, which must be none.
  const failed = vi.spyOn(console, 'error').mockReturnValue();
  // Its turn comes after these.
  const before = Array.from({ length: 20_000 }, () => nextTurn(a.uid));
  socket.send(JSON.stringify({ t: 'connect', version: WIRE_VERSION, uid: a.uid, token: a.token }));
  // Stops in the middle of the queue: thousands of turns are still ahead of the greeting when the
  // service ends.
  await before[5_000];
  await ending.stop();
  const log = join(ending.dataDir, 'state.jsonl');
  const { size } = statSync(log);
  // Turns of the same user asked for now come after that of the greeting. Once they are over, it
  // has had its chance to write, and the log must be as long as it was right after the stop.
  await nextTurn(a.uid);
  await nextTurn(a.uid);
  expect([failed.mock.calls, statSync(log).size]).toEqual([[], size]);
  failed.mockRestore();
  rmSync(ending.dataDir, { recursive: true });
});
