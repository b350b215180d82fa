import type { FastifyInstance } from 'fastify';
import { Refusal } from './Refusal.ts';

const MOST_UNREAD = 16_000_000;

/** Replies wait in memory until they are read: whoever asks for more and more of them and reads none is refused. */
export function limitUnread(app: FastifyInstance): void {
  /** Characters by person. */
  const unread = new Map<string, number>();

  app.addHook('preHandler', async ({ uid }) => {
    if ((unread.get(uid) ?? 0) > MOST_UNREAD) throw new Refusal('请求过于频繁，请稍后再试', 429);
  });
  app.addHook('onSend', async ({ uid }, reply, payload) => {
    if (!uid || typeof payload !== 'string') return payload;
    const { length } = payload;
    unread.set(uid, (unread.get(uid) ?? 0) + length);
    reply.raw.once('close', () => {
      const left = unread.get(uid)! - length;
      if (left) unread.set(uid, left);
      else unread.delete(uid);
    });
    return payload;
  });
}
