import { createHash } from 'node:crypto';
import type { FastifyRequest } from 'fastify';
import type { Clock } from '../Clock.ts';
import type { Store } from '../store/Store.ts';
import type { Table } from '../store/Table.ts';
import { Fields } from './fields.ts';
import { Refusal } from './Refusal.ts';

const KEPT_MS = 3 * 86_400_000;

interface Answer {
  /** Of the request; the body itself may hold what must not be kept. */
  digest: string;
  at: number;
  answer: object;
}

/** Answers of writes that were carried out, for clients that ask again because they never heard. */
export class Answers {
  private readonly rows: Table<Answer>;
  private readonly running = new Map<string, Promise<unknown>>();

  constructor(
    store: Store,
    private readonly clock: Clock,
  ) {
    this.rows = store.table('answers');
  }

  /**
   * Carries out a write, but only the first time that its `request_id` comes; call it before any check. What
   * must be waited for goes into `prepare`: `write` changes rows without a pause, so that they and the answer
   * reach the disk together. A refusal isn't kept, since the next attempt may succeed.
   */
  async once<Answer extends object, Prepared = undefined>(
    request: FastifyRequest,
    write: (prepared: Prepared) => Answer,
    prepare?: () => Promise<Prepared>,
  ): Promise<Answer> {
    const { uid, method, url, body } = request;
    const key = `${uid}|${new Fields(body).text('request_id', undefined, 128)}`;
    const digest = createHash('sha256')
      .update(JSON.stringify([method, url, body]))
      .digest('base64url');
    for (let run = this.running.get(key); run; run = this.running.get(key)) await run.catch(() => {});
    const known = this.rows.get(key);
    if (known) {
      if (known.digest !== digest) throw new Refusal('请求编号已被使用，请重试', 422);
      return known.answer as Answer;
    }
    if (!prepare) return this.keep(key, digest, write(undefined as Prepared));
    const run = prepare().then((prepared) => this.keep(key, digest, write(prepared)));
    this.running.set(key, run);
    return run.finally(() => this.running.delete(key));
  }

  private keep<Answer extends object>(key: string, digest: string, answer: Answer): Answer {
    const now = this.clock.now();
    for (const [old, { at }] of this.rows.entries()) {
      if (at > now - KEPT_MS) break;
      this.rows.delete(old);
    }
    this.rows.put(key, { digest, at: now, answer });
    return answer;
  }
}
