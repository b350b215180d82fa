/*
 * Runs real clients against a real service in a process of its own and checks that messages
 * survive broken lines and restarts. Each `Person` logs in, gets its connection address from the
 * service and collects what others write to it. `exchange` lets two of them write at once while a
 * given disturbance repeats, and `expectAll` compares what was sent with what arrived. The two
 * people and the service are shared by the tests, so later tests find the messages of earlier
 * ones.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { RunningService } from '../../service/main';
import type { SeedName } from '../../service/seed/people';
import { logIn } from '../../service/testing/logIn';
import { Peer } from '../../service/testing/Peer';
import { startKillable } from '../../service/testing/startKillable';
import { ConnectStatus } from './api';
import { Channel } from './Channel';
import { CMDContent } from './contents/CMDContent';
import { MessageText } from './contents/MessageText';
import type { Socket } from './Environment';
import { IMClient } from './IMClient';
import type { Message } from './Message';
import { Reason } from './wire';

const password = 'only-for-this-test';
/**
 * Every start uses this one directory, so a restarted service finds what the killed one had
 * stored.
 */
const dataDir = mkdtempSync(join(tmpdir(), 'im-'));
let service: RunningService;

async function start(): Promise<void> {
  service = await startKillable({ dataDir, password });
}

/** A client as the page sets it up, over a line that can be cut. */
class Person {
  readonly got: Message[] = [];
  private socket?: WebSocket;
  private networkBack = () => {};
  readonly client = new IMClient({
    openSocket: (at) => {
      // Every reconnect replaces the field, so `cut` hits the line that is in use now.
      this.socket = new WebSocket(at);
      return this.socket as unknown as Socket;
    },
    watchNetwork: (listener) => {
      this.networkBack = listener;
    },
  });

  static async login(name: SeedName): Promise<Person> {
    const { uid, token } = await logIn(service.address, name, password);
    const person = new Person();
    Object.assign(person.client.config, { uid, token });
    person.client.provider.connectAddrCallback = async (callback) => {
      // `service` is read when the client asks, not at login, because a restart puts another
      // object there, perhaps with another address.
      const { body } = await new Peer(service.address, uid, token).ask('GET', `users/${uid}/im`);
      callback(body.ws_addr);
    };
    person.client.chatManager.addMessageListener((message) => {
      // After a reconnect one's own messages may come as events too. Leaving them out keeps `got`
      // comparable with what the other side sent.
      if (message.fromUID !== uid) person.got.push(message);
    });
    return person;
  }

  get channel(): Channel {
    return new Channel(this.client.config.uid, 1);
  }

  async connect(): Promise<void> {
    this.client.connectManager.connect();
    await this.reaches(ConnectStatus.Connected);
  }

  async reaches(status: ConnectStatus): Promise<void> {
    await vi.waitFor(() => expect(this.client.connectManager.status).toBe(status));
  }

  cut(): void {
    // Drops the line without a closing handshake, as a lost network would.
    this.socket?.terminate();
    // Half of the time the machine learns at once that it may try again, else the client waits its turn.
    if (Math.random() < 0.5) this.networkBack();
  }

  say(text: string, to: Person): Message {
    return this.client.chatManager.send(new MessageText(text), to.channel);
  }
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const textsOf = (messages: Message[]) => messages.map(({ content }) => (content as MessageText).text);
const numbered = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${name} ${index}`);

let ann: Person;
let bob: Person;

beforeAll(async () => {
  await start();
  ann = await Person.login('知夏');
  bob = await Person.login('顾北');
  await Promise.all([ann.connect(), bob.connect()]);
});

afterAll(async () => {
  // Either may be undefined if the setup failed before the login.
  for (const person of [ann, bob]) person?.client.connectManager.disconnect();
  await service.stop();
  rmSync(dataDir, { recursive: true, force: true });
});

/** Both write `count` messages in bursts while `disturb` runs again and again. */
async function exchange(
  name: string,
  count: number,
  disturb: () => Promise<void>,
): Promise<[Message[], Message[]]> {
  // The listener goes on pushing to this same array, so it is emptied rather than replaced.
  ann.got.length = 0;
  bob.got.length = 0;
  const sent: [Message[], Message[]] = [[], []];
  let isOver = false;
  const disturbing = (async () => {
    while (!isOver) await disturb();
  })();
  while (sent[0].length < count) {
    // One to twenty messages, but no more than are left: with 990 of 1,000 written, at most ten.
    const burst = Math.min(1 + Math.floor(Math.random() * 20), count - sent[0].length);
    for (let left = burst; left > 0; left -= 1) {
      // The length before the push is the number in the text, so the texts run from 0 without gaps
      // in the order of sending.
      sent[0].push(ann.say(`${name} ${sent[0].length}`, bob));
      sent[1].push(bob.say(`${name} ${sent[1].length}`, ann));
    }
    await pause(Math.random() * 30);
  }
  // The disturbance goes on until every message is acknowledged, and a single refusal fails the
  // test.
  await Promise.all(sent.flat().map(({ acknowledged }) => acknowledged));
  isOver = true;
  // The last round may have just stopped the service. Waiting for it means that the service is up
  // again before the arrivals are counted.
  await disturbing;
  await vi.waitFor(() => expect([ann.got.length, bob.got.length]).toEqual([count, count]), 20_000);
  // Nothing more may follow.
  await pause(200);
  return sent;
}

/**
 * Equal lists of texts rule out loss, repeats and a wrong order at once. Both directions share one
 * sequence, so the numbers of both together must run without a gap. They are counted from the
 * lowest, because earlier tests may have used up the first ones.
 */
function expectAll(name: string, count: number, sent: [Message[], Message[]]): void {
  const texts = numbered(name, count);
  expect(textsOf(ann.got)).toEqual(texts);
  expect(textsOf(bob.got)).toEqual(texts);
  const seqs = sent.flat().map(({ messageSeq }) => messageSeq);
  // Without a comparison function, sort would compare as text and put 10 before 2.
  seqs.sort((one, other) => one - other);
  expect(seqs).toEqual(seqs.map((_, index) => seqs[0]! + index));
  for (const [own, got] of [
    [sent[0], bob.got],
    [sent[1], ann.got],
  ] as const) {
    // Sender and receiver learn the ids by different ways, from acknowledgements and from events,
    // and must end up with the same ones.
    expect(got.map(({ messageID }) => messageID)).toEqual(own.map(({ messageID }) => messageID));
    expect(got.map(({ messageSeq }) => messageSeq)).toEqual(own.map(({ messageSeq }) => messageSeq));
  }
}

describe('two people', () => {
  it('get 1,000 messages of each other once and in order over a line that breaks', async () => {
    const sent = await exchange('cut', 1_000, async () => {
      await pause(Math.random() * 300);
      (Math.random() < 0.5 ? ann : bob).cut();
    });
    expectAll('cut', 1_000, sent);

    // Numbers would take neighbouring ids for the same.
    const ids = sent.flat().map(({ messageID }) => messageID);
    expect(new Set(ids).size).toBe(2_000);
    expect(new Set(ids.map(Number)).size).toBeLessThan(2_000);
  });

  it('and over a service that is killed and started again', async () => {
    let kills = 0;
    const sent = await exchange('kill', 1_000, async () => {
      // The pause stands before the check, so that the loop in `exchange` still yields to timers
      // and sockets after the third kill.
      await pause(100 + Math.random() * 300);
      if (kills === 3) return;
      kills += 1;
      await service.stop();
      await start();
    });
    expectAll('kill', 1_000, sent);
    // An exchange that ended before the third kill fails here instead of passing with fewer
    // restarts.
    expect(kills).toBe(3);
  }, 180_000);
});

describe('one person', () => {
  it('connects after the address could not be had twice', async () => {
    const carl = await Person.login('南栖');
    const { provider, connectManager } = carl.client;
    const ask = provider.connectAddrCallback!;
    let asked = 0;
    provider.connectAddrCallback = async (callback) => {
      asked += 1;
      // The first two calls return without calling back, which the client has to take as a failure
      // and ask again.
      if (asked > 2) await ask(callback);
    };
    await carl.connect();
    expect(asked).toBe(3);
    connectManager.disconnect();
  });

  it('is turned away with a bad token, and does not insist', async () => {
    const carl = await Person.login('南栖');
    const reasons: unknown[] = [];
    // Changes only what the client sends on connecting. The address is still asked for with the
    // real token, so the refusal comes from the connection itself.
    carl.client.config.token = 'forged';
    carl.client.connectManager.addConnectStatusListener((...change) => reasons.push(change));
    carl.client.connectManager.connect();
    await vi.waitFor(() => expect(reasons.at(-1)).toEqual([ConnectStatus.Disconnect, Reason.authFail]));
  });

  it('can not forge a command', async () => {
    class Forged extends CMDContent {
      override encodeJSON() {
        // Names a message that ann got in an earlier test, so that the command points at something
        // real.
        return { cmd: 'messageRevoke', param: { message_id: ann.got[0]?.messageID } };
      }
    }
    const heard = vi.fn();
    bob.client.chatManager.addCMDListener(heard);
    const message = ann.client.chatManager.send(new Forged(), bob.channel);
    await expect(message.acknowledged).rejects.toMatchObject({ reasonCode: Reason.notAllowSend });
    // Sent after the refused command in the same chat. Once bob has this text, a command that had
    // slipped through would have reached him before it, so the last check isn't merely too early.
    await ann.say('still here', bob).acknowledged;
    await vi.waitFor(() => expect(textsOf(bob.got)).toContain('still here'));
    expect(heard).not.toHaveBeenCalled();
  });
});
