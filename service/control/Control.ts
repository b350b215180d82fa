import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { ChannelTypeGroup, ChannelTypePerson, ContentType, type Payload } from '../../src/im/wire.ts';
import type { Errands } from '../http/Errands.ts';
import { type Command, SYSTEM_UID } from '../im/Events.ts';
import type { Service } from '../Service.ts';
import { channelKey } from '../store/channels.ts';
import type { Audience } from '../store/records.ts';

export interface LoggedRequest {
  method: string;
  /** Without the base path, such as "conversation/sync". */
  path: string;
  query: string;
  uid: string;
  /** Of a JSON request that was let through. */
  body?: unknown;
  /** Of the reply; 0, like a missing uid, until it goes out. */
  status: number;
}

export interface Rule {
  /** Resolves when a request has matched. */
  matched: Promise<void>;
  /** Lets a held request go on. */
  release(): void;
}

/** What happens to a matching request. */
export type Action =
  /** Waits for `release`. */
  | 'hold'
  | { delay: number }
  /** Refused without being carried out. */
  | { fail: number; msg?: string; code?: string; details?: object }
  /** Cut off without being carried out. */
  | 'cut'
  /** Carried out, but its answer gets lost. */
  | 'lose';

interface Waiting {
  matches: string | RegExp;
  action: Action;
  times: number;
  hit(): void;
  released: Promise<void>;
}

/** Lets tests watch the service and make it misbehave. Only a service started for tests has one. */
export class Control {
  /** All API requests, the oldest first. */
  readonly requests: LoggedRequest[] = [];
  /** All that the API answers, such as "GET groups/:no", as it is registered. */
  readonly routes: string[] = [];
  private readonly rules: Waiting[] = [];

  constructor(
    readonly service: Service,
    /** What others would do, as the small pages offer it. */
    readonly errands: Errands,
  ) {}

  /** Acts on the next request (or the next few) whose "METHOD path" holds the text or fits the pattern. */
  next(matches: string | RegExp, action: Action, times = 1): Rule {
    let release = () => {};
    let hit = () => {};
    const released = new Promise<void>((resolve) => {
      release = resolve;
    });
    const matched = new Promise<void>((resolve) => {
      hit = resolve;
    });
    this.rules.push({ matches, action, times, hit, released });
    return { matched, release };
  }

  /** Forgets all rules that are still waiting. */
  clear(): void {
    this.rules.length = 0;
  }

  /** Cuts the connections of one user, or all, as a bad network does. */
  dropConnections(uid?: string): void {
    this.service.sockets.cut(uid);
  }

  delayAcks(ms: number): void {
    this.service.sockets.ackDelay = ms;
  }

  /** By the service's clock. */
  now(): number {
    return this.service.clock.now();
  }

  /** Moves the service's clock and does what becomes due; pages keep their own time. */
  advanceClock(ms: number): void {
    this.service.clock.advance(ms);
    this.service.schedule.run();
  }

  /** As if somebody had sent so many bytes of messages, and as many of files, today. */
  hasSent(uid: string, bytes: number): void {
    this.service.sent.count(uid, bytes);
    this.service.files.received.count(uid, bytes);
  }

  /** A numbered command, or with `live` one that nobody gets later. The chat is named as `from` sees it. */
  sendCommand(
    to: Audience,
    cmd: string,
    param: object = {},
    about: { from?: string; channelID?: string; channelType?: number; live?: boolean } = {},
  ): void {
    const { from = SYSTEM_UID, channelID, channelType = ChannelTypePerson, live } = about;
    const channel = channelID === undefined ? undefined : channelKey(from, channelID, channelType);
    this.service.events[live ? 'live' : 'command'](to, { channel, from, cmd, param } as Command);
  }

  typing(from: string, channelID: string, channelType = ChannelTypePerson): void {
    const param = { from_uid: from, from_name: this.service.store.users.get(from)?.name };
    const to = channelType === ChannelTypeGroup ? { group: channelID } : { uids: [channelID] };
    this.sendCommand(to, 'typing', param, { from, channelID, channelType, live: true });
  }

  /** Any message from anybody, also of types that only the service writes. */
  sendMessage(from: string, channelID: string, channelType: number, payload: Payload | string): string {
    const content = typeof payload === 'string' ? { type: ContentType.text, content: payload } : payload;
    const channel = channelKey(from, channelID, channelType);
    return this.service.chat.post({ channel, from, payload: content }).id;
  }

  attach(api: FastifyInstance, base: string): void {
    const logged = new WeakMap<FastifyRequest, LoggedRequest>();
    const losing = new WeakSet<FastifyRequest>();
    api.addHook('onRoute', ({ method, url }) => {
      this.routes.push(`${method} ${url.slice(base.length + 1)}`);
    });

    api.addHook('onRequest', async (request, reply) => {
      const [path = '', query = ''] = request.url.slice(base.length + 1).split('?');
      const entry: LoggedRequest = { method: request.method, path, query, uid: '', status: 0 };
      logged.set(request, entry);
      this.requests.push(entry);
      const rule = this.take(`${entry.method} ${path}`);
      if (!rule) return;
      const { action } = rule;
      rule.hit();
      if (action === 'hold') await rule.released;
      else if (action === 'lose') losing.add(request);
      else if (action === 'cut') breakOff(reply);
      else if ('delay' in action) await new Promise((resolve) => setTimeout(resolve, action.delay));
      else {
        const { fail, msg = '', ...facts } = action;
        return reply.code(fail).send({ msg, ...facts });
      }
    });
    api.addHook('preHandler', async (request) => {
      const entry = logged.get(request);
      if (entry) entry.body = request.body;
    });
    api.addHook('onSend', (request, reply, _payload, done) => {
      const entry = logged.get(request);
      if (entry) Object.assign(entry, { uid: request.uid, status: reply.statusCode });
      // Without the call of `done` the answer itself never goes out.
      if (losing.has(request)) breakOff(reply);
      else done();
    });
  }

  private take(request: string): Waiting | undefined {
    const index = this.rules.findIndex(({ matches }) =>
      typeof matches === 'string' ? request.includes(matches) : matches.test(request),
    );
    const rule = this.rules[index];
    if (rule) {
      rule.times -= 1;
      if (!rule.times) this.rules.splice(index, 1);
    }
    return rule;
  }
}

/** Ends the connection in the middle of an answer. Without its first bytes browsers quietly ask again. */
function breakOff(reply: FastifyReply): void {
  reply.hijack();
  reply.raw.writeHead(200, { 'access-control-allow-origin': '*', 'content-length': 2 });
  reply.raw.write('{', () => reply.raw.socket?.destroy());
}
