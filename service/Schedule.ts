import type { Clock } from './Clock.ts';
import type { Store } from './store/Store.ts';
import type { Table } from './store/Table.ts';

interface Due {
  at: number;
  kind: string;
  key: string;
}

/** Does what has become due. It changes rows without a pause; what comes next it plans itself. */
export type Work = (key: string, at: number) => void;

const LONGEST_WAIT_MS = 3_600_000;

/**
 * Things that must happen at a certain time, also when the service was off by then. What merely looks different
 * after some time, such as "expired", is worked out when it is read.
 */
export class Schedule {
  private readonly rows: Table<Due>;
  private readonly works = new Map<string, Work>();
  private timer?: NodeJS.Timeout;
  private next = 0;
  private started = false;
  private running = false;

  constructor(
    store: Store,
    private readonly clock: Clock,
  ) {
    this.rows = store.table('due', () => {
      this.next = 0;
    });
  }

  handle(kind: string, work: Work): void {
    this.works.set(kind, work);
  }

  start(): void {
    this.started = true;
    this.run();
    this.wait();
  }

  stop(): void {
    this.started = false;
    clearTimeout(this.timer);
  }

  /** Plans work for a time in milliseconds. The same kind and key again moves it. */
  plan(at: number, kind: string, key: string): void {
    this.rows.put(`${kind}|${key}`, { at, kind, key });
    this.wait();
  }

  drop(kind: string, key: string): void {
    this.rows.delete(`${kind}|${key}`);
  }

  /** Does everything that is due, the earliest first. */
  run(): void {
    if (this.running || !this.started || this.clock.now() < this.next) return;
    this.running = true;
    for (let due = this.first(); due && due.at <= this.clock.now(); due = this.first()) {
      this.drop(due.kind, due.key);
      try {
        this.works.get(due.kind)!(due.key, due.at);
      } catch (error) {
        console.error(`${due.kind} of ${due.key}: ${(error as Error).stack}`);
      }
    }
    this.running = false;
  }

  /** Work that this version of the service doesn't know waits for one that does. */
  private first(): Due | undefined {
    let first: Due | undefined;
    for (const due of this.rows.values()) {
      if (this.works.has(due.kind) && (!first || due.at < first.at)) first = due;
    }
    this.next = first?.at ?? Number.POSITIVE_INFINITY;
    return first;
  }

  private wait(): void {
    if (!this.started || this.running) return;
    clearTimeout(this.timer);
    const { at = Number.POSITIVE_INFINITY } = this.first() ?? {};
    const ms = Math.min(Math.max(0, at - this.clock.now()), LONGEST_WAIT_MS);
    this.timer = setTimeout(() => {
      this.run();
      this.wait();
    }, ms).unref();
  }
}
