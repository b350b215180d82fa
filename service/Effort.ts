import type { Clock } from './Clock.ts';
import { DailyLimit } from './DailyLimit.ts';
import { Refusal } from './http/Refusal.ts';

/** In characters: read in no time. */
export const SHORT_TEXT = 2_000;
const MOST_MS = 10_000;

/**
 * How long the service has read what each person sends. It can take half a second for a text of 1 MB, in which
 * nobody else is answered: after too many of these somebody can only send short ones today.
 */
export class Effort {
  private readonly spent: DailyLimit;

  constructor(clock: Clock) {
    this.spent = new DailyLimit(clock, MOST_MS);
  }

  read<T>(uid: string, text: string, parse: (text: string) => T): T {
    if (!uid || text.length < SHORT_TEXT) return parse(text);
    if (!this.spent.allows(uid)) throw new Refusal('今天发送的内容过多，请明天再试');
    const began = performance.now();
    try {
      return parse(text);
    } finally {
      this.spent.count(uid, performance.now() - began);
    }
  }
}
