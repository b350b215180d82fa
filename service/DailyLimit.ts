import type { Clock } from './Clock.ts';
import { beijingDay } from './hall/rounds.ts';

/** How much of something each person may use up in a day: bytes that are kept, or milliseconds. */
export class DailyLimit {
  private day = 0;
  private readonly sums = new Map<string, number>();

  constructor(
    private readonly clock: Clock,
    private readonly most: number,
  ) {}

  /** Whether so many more are still allowed today. */
  allows(uid: string, amount = 1): boolean {
    return this.today(uid) + amount <= this.most;
  }

  count(uid: string, amount: number): void {
    this.sums.set(uid, this.today(uid) + amount);
  }

  /**
   * What somebody's doing makes the log keep of others counts a fifth: a change in a large group is written down for
   * thousands of members, but it mustn't fill the disk either.
   */
  countFollows(uid: string, bytes: number): void {
    this.count(uid, bytes / 5);
  }

  private today(uid: string): number {
    const day = beijingDay(this.clock.now());
    if (day !== this.day) this.sums.clear();
    this.day = day;
    return this.sums.get(uid) ?? 0;
  }
}
