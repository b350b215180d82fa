import type { Clock } from '../Clock.ts';
import { Refusal } from './Refusal.ts';

/** Strangers can ask for any number of phones, and must not push out those that they have tried too often. */
const MOST_KEYS = 200_000;

export const DAY_MS = 86_400_000;

/** Counts attempts by key and refuses more than `limit` of them within `ms`. */
export class Tries {
  private readonly times = new Map<string, number[]>();

  constructor(
    private readonly clock: Clock,
    private readonly limit: number,
    private readonly ms: number,
  ) {}

  /** Counts one attempt; it throws when there were too many. */
  count(key: string): void {
    if (!this.allows(key)) throw new Refusal('尝试次数过多，请稍后再试');
  }

  /** The same for whoever tells it in another way. */
  allows(key: string): boolean {
    const now = this.clock.steady();
    const recent = (this.times.get(key) ?? []).filter((time) => time > now - this.ms);
    if (recent.length >= this.limit) return false;
    // Those that were used last stand last.
    this.times.delete(key);
    this.times.set(key, [...recent, now]);
    for (const [old, times] of this.times) {
      if (this.times.size <= MOST_KEYS && times.at(-1)! > now - this.ms) break;
      this.times.delete(old);
    }
    return true;
  }

  /** After a success earlier failures no longer count. */
  clear(key: string): void {
    this.times.delete(key);
  }
}
