import type { Clock } from '../Clock.ts';
import { Refusal } from './Refusal.ts';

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
    const now = this.clock.now();
    const recent = (this.times.get(key) ?? []).filter((time) => time > now - this.ms);
    if (recent.length >= this.limit) throw new Refusal('尝试次数过多，请稍后再试');
    this.times.set(key, [...recent, now]);
    if (this.times.size > 10_000) this.times.delete(this.times.keys().next().value as string);
  }

  /** After a success earlier failures no longer count. */
  clear(key: string): void {
    this.times.delete(key);
  }
}
