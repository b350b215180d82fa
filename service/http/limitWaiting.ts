import { Readable } from 'node:stream';
import type { FastifyInstance, FastifyReply } from 'fastify';
import { jsonInTurns } from './jsonInTurns.ts';
import { Refusal } from './Refusal.ts';

/** Of one person, in bytes or characters. */
const MOST_WAITING = 64_000_000;
const LONGEST_BODY = 1024 * 1024;
/** Logins and the like. Nobody knows who asks, so nothing else could be limited. */
const LONGEST_OPEN_BODY = 16 * 1024;
/** Of a long reply that is written as it's read: a portion, and what it becomes on its way out. */
const WAITING_PORTION = 2_000_000;

/**
 * Requests wait in memory until they are whole, and replies until they are read. Whoever begins many large ones of
 * them and ends none is refused. Files don't wait in memory.
 */
export function limitWaiting(app: FastifyInstance): void {
  const waiting = new Map<string, number>();

  function hold(uid: string, bytes: number, { raw }: FastifyReply): void {
    // Whoever asked has gone: nothing would tell any more that it's over.
    if (raw.closed) return;
    waiting.set(uid, (waiting.get(uid) ?? 0) + bytes);
    raw.once('close', () => {
      const left = waiting.get(uid)! - bytes;
      if (left) waiting.set(uid, left);
      else waiting.delete(uid);
    });
  }

  const refuseTooMuch = (uid: string) => {
    if ((waiting.get(uid) ?? 0) > MOST_WAITING) throw new Refusal('请求过于频繁，请稍后再试', 429);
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
  app.addHook('preSerialization', async ({ uid, routeOptions }, reply, payload) => {
    if (!routeOptions.config.long || reply.statusCode !== 200) return payload;
    const text = await jsonInTurns(uid, payload as object);
    refuseTooMuch(uid);
    // What it gives goes on as it is, a stream as well.
    reply.serializer(() => text as string);
    return payload;
  });
  app.addHook('onSend', async ({ uid, routeOptions }, reply, payload) => {
    if (uid && typeof payload === 'string') hold(uid, payload.length, reply);
    else if (routeOptions.config.long && payload instanceof Readable) hold(uid, WAITING_PORTION, reply);
    return payload;
  });
}
