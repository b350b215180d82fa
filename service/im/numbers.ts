import { randomBytes } from 'node:crypto';

/** Unique number of a message that the service itself writes. */
export function newMessageNumber(): string {
  return randomBytes(16).toString('hex');
}

/**
 * Ids of 19 digits that grow by one. Numbers of this size lose their last digits in a page that takes them
 * for numbers, which shows here at once.
 */
export function messageID(count: number): string {
  return String(1_800_000_000_000_000_000n + BigInt(count));
}
