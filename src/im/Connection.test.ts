/*
 * Drives a whole client against a fake service under fake timers, and checks how the connection
 * opens, stays alive, recovers and hands on events. Each test gets its own service and client;
 * `statuses` collects every reported change and `heard` the order of messages and commands. Most
 * tests connect, let the fake socket admit the client, then break something and move the clock.
 * The `resume` number in the first frame of a new socket shows how far the client believes it has
 * come.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ConnectStatus } from './api';
import type { CMDContent } from './contents/CMDContent';
import { command, FakeService, wire } from './fake/FakeService';
import { IMClient } from './IMClient';
import { Reason } from './wire';

let service: FakeService;
let client: IMClient;
let statuses: [ConnectStatus, number | undefined][];

const { Connected, Connecting, Disconnect, ConnectKick } = ConnectStatus;
const names = () => statuses.map(([status]) => status);

beforeEach(() => {
  // Faked before the client exists, so that no timer of the connection runs on real time.
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  service = new FakeService();
  client = new IMClient(service.environment);
  Object.assign(client.config, { uid: 'me', token: 'secret' });
  // Calls back at once, so `connect()` has opened a socket by the time it returns.
  client.provider.connectAddrCallback = (callback) => callback('ws://service');
  statuses = [];
  client.connectManager.addConnectStatusListener((status, reason) => statuses.push([status, reason]));
});
afterEach(() => {
  // Comes before the real timers return, so that the pending timer is cleared by the same fake
  // clock that set it.
  client.connectManager.disconnect();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('opening', () => {
  it('sends the token in the first frame only and reports each change once', () => {
    expect(statuses).toEqual([]);
    client.connectManager.connect();
    // The login is unchanged and the status is already Connecting, so the second call returns
    // without a new socket.
    client.connectManager.connect();
    expect(service.sockets).toHaveLength(1);
    service.socket.admit();
    expect(service.socket.address).toBe('ws://service');
    expect(service.socket.frames[0]).toMatchObject({ t: 'connect', uid: 'me', token: 'secret' });
    expect(service.socket.frames[0]).not.toHaveProperty('resume');
    expect(names()).toEqual([Connecting, Connected]);
  });

  it.each([
    ['never calls back', () => {}],
    [
      'throws',
      () => {
        throw new Error('no');
      },
    ],
    [
      'rejects',
      async () => {
        throw new Error('no');
      },
    ],
    ['ends without an address', async () => {}],
  ])('asks again when the address hook %s', async (_, failing) => {
    const working = client.provider.connectAddrCallback;
    client.provider.connectAddrCallback = failing;
    client.connectManager.connect();
    // Long enough for the hook that never calls back, which is given up after 10 s. The other
    // three fail at once and have been retried several times by then.
    await vi.advanceTimersByTimeAsync(12_000);
    expect(service.sockets).toHaveLength(0);
    expect(names()).toContain(Disconnect);
    client.provider.connectAddrCallback = working;
    // Steps until the next attempt, because the pause before it is partly random and grows with
    // each failure.
    while (service.sockets.length === 0) await vi.advanceTimersByTimeAsync(500);
    service.socket.admit();
    expect(client.connectManager.status).toBe(Connected);
  });

  it('still uses an address that comes after its time', async () => {
    let late = (_address: string) => {};
    client.provider.connectAddrCallback = (callback) => {
      late = callback;
    };
    client.connectManager.connect();
    // Exactly the time limit. The next attempt starts 500 to 1000 ms later, so the late address
    // still belongs to the current one and is accepted.
    await vi.advanceTimersByTimeAsync(10_000);
    expect(client.connectManager.status).toBe(Disconnect);
    late('ws://late');
    service.socket.admit();
    expect(names()).toEqual([Connecting, Disconnect, Connecting, Connected]);
    await vi.advanceTimersByTimeAsync(20_000);
    // Opening the late address replaced the retry timer; otherwise a second socket would have
    // appeared by now.
    expect(service.sockets).toHaveLength(1);
  });

  it.each([
    ['a bad token', 'connack', Reason.authFail, Disconnect],
    ['a newer login', 'disconnect', Reason.kicked, ConnectKick],
  ] as const)('ends for good after %s', async (_, t, reason, status) => {
    client.connectManager.connect();
    if (t === 'connack') service.socket.admit({ reason });
    else {
      service.socket.admit();
      service.socket.tell({ t, reason });
    }
    // The client has already let go of this socket, so its closing must not start a retry. The 60
    // s below far exceed the longest pause of 15 s.
    service.socket.onclose?.();
    expect(statuses.at(-1)).toEqual([status, reason]);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(service.sockets).toHaveLength(1);
  });
});

describe('staying open', () => {
  beforeEach(() => {
    client.connectManager.connect();
    service.socket.admit({ event: 7 });
    statuses = [];
  });

  it('keeps a quiet connection for hours, and notices a dead one within 30 s', async () => {
    await vi.advanceTimersByTimeAsync(3 * 3_600_000);
    expect(service.sockets).toHaveLength(1);
    service.socket.alive = false;
    // A pong may come just before the line dies. Then one heartbeat interval passes before the
    // next ping, and the rest of the limit before the silence counts as a failure.
    await vi.advanceTimersByTimeAsync(30_000);
    expect(names()).toContain(Disconnect);
    expect(service.sockets[0]!.closed).toBe(true);
  });

  it('takes any frame for a sign of life', async () => {
    service.socket.alive = false;
    // Twelve frames, 5 s apart, with no pong among them. Event number 0 is never compared with the
    // last one handled, so none is dropped as a repeat.
    for (let second = 0; second < 60; second += 5) {
      await vi.advanceTimersByTimeAsync(5_000);
      service.socket.tell({ t: 'event', event: 0, message: wire(0, command('typing')) });
    }
    expect(names()).toEqual([]);
  });

  it('begins anew at once when the network has changed, and goes by the clock of the service', () => {
    service.networkBack();
    expect(service.sockets).toHaveLength(2);
    service.socket.admit({ event: 7, time: Date.now() - 300_000 });
    // No Disconnect in between: a network change drops the old socket and begins anew without
    // reporting a failure.
    expect(names()).toEqual([Connecting, Connected]);
    expect(client.connectManager.now()).toBe(Date.now() - 300_000);
  });

  // The pause doubles from 1 s up to 15 s and is then multiplied by 0.5 to 1. The first is thus
  // 500 to 1000 ms, and the eighth, capped from 128 s, is 7.5 to 15 s. The bounds allow 100 ms
  // more for the step of the loop. No socket is admitted here, which would reset the count.
  it('waits longer after each failure, but never much', async () => {
    const pauses: number[] = [];
    for (let failure = 0; failure < 8; failure += 1) {
      const start = Date.now();
      const { socket } = service;
      socket.onclose?.();
      while (service.socket === socket) await vi.advanceTimersByTimeAsync(100);
      pauses.push(Date.now() - start);
    }
    expect(pauses[0]).toBeLessThanOrEqual(1_100);
    expect(pauses[7]).toBeGreaterThan(7_000);
    expect(pauses[7]).toBeLessThanOrEqual(15_100);
  });
});

describe('events', () => {
  const heard: string[] = [];
  const event = (n: number, message = wire(n)) => service.socket.tell({ t: 'event', event: n, message });
  const reconnect = async (answer: Parameters<typeof service.socket.admit>[0]) => {
    service.socket.onclose?.();
    // Covers the first pause, which is at most 1 s, since being admitted reset the failures.
    await vi.advanceTimersByTimeAsync(1_000);
    service.socket.admit(answer);
  };

  beforeEach(() => {
    heard.length = 0;
    client.chatManager.addMessageListener(({ messageSeq }) => heard.push(`message ${messageSeq}`));
    client.chatManager.addCMDListener(({ content }) => heard.push((content as CMDContent).cmd));
    client.connectManager.connect();
    // A first connection has nothing to resume, so 40 becomes the last event handled and 41 is the
    // first new one.
    service.socket.admit({ event: 40 });
  });

  it('come once and in order across a reconnect, commands in their place', async () => {
    event(41);
    event(42);
    await reconnect({ event: 45 });
    expect(service.socket.frames[0]).toMatchObject({ resume: 42 });
    // Already handled, so it is dropped. The 45 in the answer didn't move the mark past 42, or 43
    // and 44 would be lost as well.
    event(42);
    event(43);
    event(44, wire(0, command('messageRevoke')));
    // Cut before the last one: it must come again.
    await reconnect({ event: 45 });
    expect(service.socket.frames[0]).toMatchObject({ resume: 44 });
    event(45);
    expect(heard).toEqual(['message 41', 'message 42', 'message 43', 'messageRevoke', 'message 45']);
  });

  it('from a socket that was given up are left to the next one', async () => {
    const old = service.socket;
    service.networkBack();
    old.tell({ t: 'event', event: 41, message: wire(41) });
    expect(heard).toEqual([]);
  });

  it('that are lost for good make the client ask for everything anew', async () => {
    const sync = vi.fn(async () => []);
    client.provider.syncConversationsCallback = sync;
    // The gap moves the mark from 40 to 90, and the client reads the conversations again. The pong
    // that follows closes the gap, which is why the next resume is 91 and not 40.
    await reconnect({ event: 90, gap: 1 });
    await vi.advanceTimersByTimeAsync(0);
    expect(sync).toHaveBeenCalledTimes(1);
    event(91);
    await reconnect({ event: 91 });
    expect(service.socket.frames[0]).toMatchObject({ resume: 91 });
  });

  it('that are lost for good leave commands, which are asked for until all have come', async () => {
    service.networkBack();
    // Without a pong the gap stays open. The next socket therefore resumes at 40, where the gap
    // began, although event 91 has been handled.
    service.socket.alive = false;
    service.socket.admit({ event: 90, gap: 1 });
    event(91);
    await reconnect({ event: 91, gap: 1 });
    expect(service.socket.frames[0]).toMatchObject({ resume: 40 });
    event(0, wire(0, command('conversationDeleted')));
    await reconnect({ event: 91 });
    expect(service.socket.frames[0]).toMatchObject({ resume: 91 });
    expect(heard).toEqual(['message 91', 'conversationDeleted']);
  });

  it('survive a frame that makes no sense', () => {
    service.socket.onmessage?.({ data: '{"t":' });
    // Number 41 is noted before the missing message makes the handler throw. The error is caught,
    // and 42 still gets through.
    service.socket.tell({ t: 'event', event: 41 } as never);
    event(42);
    expect(heard).toEqual(['message 42']);
  });
});
