import type { MomentRecord } from './records';

/** What a list shows of the moments that the service has. */
export interface Timeline {
  items: MomentRecord[];
  /** The last page that was read; 0 before the first. */
  pageIndex: number;
  hasMore: boolean;
}

/**
 * A first page that was read again behind a longer list. Whatever the list shows beyond that page stays, so that
 * nobody loses their place in it.
 */
export function renewTimeline(shown: Timeline, first: Timeline): Timeline {
  const last = first.items.at(-1);
  const place = shown.items.findIndex(({ momentNo }) => momentNo === last?.momentNo);
  // Where the page doesn't reach what is shown, moments between them are unknown.
  if (!first.hasMore || place < 0) return first;
  const renewed = new Set(first.items.map(({ momentNo }) => momentNo));
  const older = shown.items.slice(place + 1).filter(({ momentNo }) => !renewed.has(momentNo));
  return { ...shown, items: [...first.items, ...older] };
}
