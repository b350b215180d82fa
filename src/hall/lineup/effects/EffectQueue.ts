/** Something that happened in a hall and is shown for a moment. Times are in milliseconds of the service's clock. */
export interface HallEffect {
  eventID: string;
  occurredAt: number;
  /** It is never shown later. */
  endsAt: number;
}

interface Rules {
  /** Events that were offered, whether taken or not, with the time at which each may be forgotten. */
  offered: Map<string, number>;
  mostWaiting: number;
  /** With less left, an event isn't begun any more. */
  leastLeftMs: number;
}

const REMEMBERED_MS = 60_000;
const MOST_REMEMBERED = 512;

/** One effect on show, and a few that wait. Belongs to one account in one group, its `scope`. */
export class EffectQueue<Effect extends HallEffect> {
  private active?: Effect;
  private waiting: Effect[] = [];

  constructor(
    private readonly scope: string,
    private readonly rules: Rules,
  ) {}

  /** Whether the event will be shown. One that was refused once isn't taken later. */
  receive(event: Effect, now: number, listeningSince: number, visible: boolean): boolean {
    const { mostWaiting, leastLeftMs } = this.rules;
    if (!this.remember(event.eventID)) return false;
    if (!visible || event.occurredAt < listeningSince || event.endsAt - now < leastLeftMs) return false;
    if (!this.advance(now)) this.active = event;
    else if (this.waiting.length < mostWaiting) this.waiting.push(event);
    else return false;
    return true;
  }

  /** What is on show now. */
  advance(now: number): Effect | undefined {
    if (this.active && this.active.endsAt > now) return this.active;
    const next = this.waiting.findIndex(({ endsAt }) => endsAt - now >= this.rules.leastLeftMs);
    this.active = this.waiting[next];
    this.waiting = next < 0 ? [] : this.waiting.slice(next + 1);
    return this.active;
  }

  finish(now: number): Effect | undefined {
    this.active = undefined;
    return this.advance(now);
  }

  clear(): void {
    this.active = undefined;
    this.waiting = [];
  }

  private remember(eventID: string): boolean {
    const { offered } = this.rules;
    const now = Date.now();
    for (const [key, until] of offered) if (until <= now) offered.delete(key);
    const key = JSON.stringify([this.scope, eventID]);
    if (offered.has(key)) return false;
    offered.set(key, now + REMEMBERED_MS);
    for (const oldest of offered.keys()) {
      if (offered.size <= MOST_REMEMBERED) break;
      offered.delete(oldest);
    }
    return true;
  }
}
