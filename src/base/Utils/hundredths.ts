/** Task values of halls: decimal texts with at most two decimals, computed with as whole hundredths. */

/** From 0.01 to 99999999.99; anything else, zero included, is no task value. */
export function parseHundredths(value: unknown): number | null {
  const match = /^(0|[1-9]\d{0,7})(?:\.(\d{1,2}))?$/.exec(String(value).trim());
  if (!match) return null;
  return Number(match[1]) * 100 + Number((match[2] ?? '').padEnd(2, '0')) || null;
}

export function formatHundredths(hundredths: number): string {
  return String(Math.max(0, Math.floor(hundredths)) / 100);
}

/** What is left of a task; a text that is no task value counts as 0. */
export function remainingHundredths(total: unknown, done: unknown): number {
  return Math.max(0, (parseHundredths(total) ?? 0) - (parseHundredths(done) ?? 0));
}
