import type { FastifyInstance, FastifyReply } from 'fastify';
import { Refusal } from './Refusal.ts';

/** Of one person, in bytes or characters. */
const MOST_WAITING = 16_000_000;
const LONGEST_BODY = 1024 * 1024;
/** Logins and the like. Nobody knows who asks, so nothing else could be limited. */
const LONGEST_OPEN_BODY = 16 * 1024;

/**
 * Requests wait in memory until they have arrived, and replies until they are read: whoever begins more and more of
 * them and ends none is refused. Files don't wait in memory.
 */
export function limitWaiting(app: FastifyInstance): void {
  const waiting = new Map<string, number>();

  function hold(uid: string, bytes: number, { raw }: FastifyReply): void {
    waiting.set(uid, (waiting.get(uid) ?? 0) + bytes);
    raw.once('close', () => {
      const left = waiting.get(uid)! - bytes;
      if (left) waiting.set(uid, left);
      else waiting.delete(uid);
    });
  }

  app.addHook('onRoute', (route) => {
    if (route.config?.open) route.bodyLimit = LONGEST_OPEN_BODY;
  });
  app.addHook('preParsing', async (request, reply) => {
    const { uid, headers } = request;
    if (!uid) return;
    if ((waiting.get(uid) ?? 0) > MOST_WAITING) throw new Refusal('请求过于频繁，请稍后再试', 429);
    const unknown = headers['transfer-encoding'] ? LONGEST_BODY : 0;
    if (!request.isMultipart()) hold(uid, Number(headers['content-length'] ?? unknown), reply);
  });
  app.addHook('onSend', async ({ uid }, reply, payload) => {
    if (uid && typeof payload === 'string') hold(uid, payload.length, reply);
    return payload;
  });
}
