import type { FastifyInstance, FastifyReply } from 'fastify';
import { jsonInTurns } from './jsonInTurns.ts';
import { Refusal } from './Refusal.ts';

/** Of one person, in bytes or characters. */
const MOST_WAITING = 64_000_000;
const LONGEST_BODY = 1024 * 1024;
/** Logins and the like. Nobody knows who asks, so nothing else could be limited. */
const LONGEST_OPEN_BODY = 16 * 1024;

/**
 * Requests wait in memory until they have arrived, and replies until they are read: whoever begins more and more of
 * them and ends none is refused. Files don't wait in memory.
 */
export function limitWaiting(app: FastifyInstance): void {
  const waiting = new Map<string, Waiting>();

  function hold(uid: string, bytes: number, { raw }: FastifyReply): void {
    // Whoever asked has gone: nothing would tell any more that it's over.
    if (raw.closed) return;
    const own = waiting.get(uid) ?? new Waiting();
    waiting.set(uid, own);
    const release = own.add(bytes);
    raw.once('close', () => {
      release();
      if (own.isEmpty) waiting.delete(uid);
    });
  }

  const refuseTooMuch = (uid: string) => {
    if (waiting.get(uid)?.isTooMuch) throw new Refusal('请求过于频繁，请稍后再试', 429);
  };

  app.addHook('onRoute', (route) => {
    if (route.config?.open) route.bodyLimit = LONGEST_OPEN_BODY;
  });
  app.addHook('preParsing', async (request, reply) => {
    const { uid, headers } = request;
    if (!uid) return;
    refuseTooMuch(uid);
    const unknown = headers['transfer-encoding'] ? LONGEST_BODY : 0;
    if (!request.isMultipart()) hold(uid, Number(headers['content-length'] ?? unknown), reply);
  });
  // Whoever holds back the last bytes of many requests gets all their replies at once.
  app.addHook('preHandler', async ({ uid }) => refuseTooMuch(uid));

  const writing = new Map<string, Promise<string>>();
  // One after the other, so that each knows what waits by then.
  app.addHook('preSerialization', async ({ uid, routeOptions }, reply, payload) => {
    if (!routeOptions.config.long || reply.statusCode !== 200) return payload;
    const before = writing.get(uid);
    const write = async () => {
      await before?.catch(() => {});
      if (reply.raw.closed) return '';
      refuseTooMuch(uid);
      const text = await jsonInTurns(payload as object);
      hold(uid, text.length, reply);
      return text;
    };
    const own = write();
    writing.set(uid, own);
    try {
      const text = await own;
      reply.serializer(() => text);
      return payload;
    } finally {
      if (writing.get(uid) === own) writing.delete(uid);
    }
  });
  app.addHook('onSend', async ({ uid, routeOptions }, reply, payload) => {
    if (uid && typeof payload === 'string' && !routeOptions.config.long) hold(uid, payload.length, reply);
    return payload;
  });
}

class Waiting {
  private readonly all = new Set<{ bytes: number }>();
  private sum = 0;

  get isEmpty(): boolean {
    return this.all.size === 0;
  }

  /**
   * The largest doesn't count: a chat may hold a page of large messages, and whoever opens it asks for everything
   * else beside that page.
   */
  get isTooMuch(): boolean {
    if (this.sum <= MOST_WAITING) return false;
    let largest = 0;
    for (const { bytes } of this.all) largest = Math.max(largest, bytes);
    return this.sum - largest > MOST_WAITING;
  }

  add(bytes: number): () => void {
    const one = { bytes };
    this.all.add(one);
    this.sum += bytes;
    return () => {
      this.all.delete(one);
      this.sum -= bytes;
    };
  }
}
