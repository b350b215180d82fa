import { randomUUID } from 'node:crypto';
import type { DecorationQuote } from '../../src/cydecoration/api/records.ts';
import { perStore } from '../store/perStore.ts';

const VALID_MS = 5 * 60_000;

interface Offer extends Omit<DecorationQuote, 'quote_token'> {
  uid: string;
  until: number;
}

/** Prices that were named to somebody. They live as long as the process: whoever comes later asks again. */
class Quotes {
  private readonly offers = new Map<string, Offer>();

  add(offer: Omit<Offer, 'until'>, now: number): string {
    for (const [token, { until }] of this.offers) if (until <= now) this.offers.delete(token);
    const token = randomUUID();
    this.offers.set(token, { ...offer, until: now + VALID_MS });
    return token;
  }

  get(token: string): Offer | undefined {
    return this.offers.get(token);
  }

  /** Each is bought on once. */
  use(token: string): void {
    this.offers.delete(token);
  }
}

export const quotesOf = perStore(() => new Quotes());
