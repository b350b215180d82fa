import type { Message } from '../../../im/Message';
import { PullMode } from '../../../im/wire';

/** Rows above a place that is jumped to, so that it doesn't stand alone. */
const CONTEXT_ROWS = 5;

export interface PageRequest {
  startMessageSeq: number;
  /** The newest page when absent. */
  pullMode?: PullMode;
}

export interface ReadingState {
  unread: number;
  /** Highest sequence that the user has seen. */
  browseTo: number;
  /** First row on screen when the chat was last left; 0 at its end. */
  keepMessageSeq: number;
}

/** Where a chat opens when nobody asked for a place: the message to put at the top, or 0 for its end. */
export function openingSeq({ unread, browseTo, keepMessageSeq }: ReadingState): number {
  if (unread === 0) return keepMessageSeq;
  if (keepMessageSeq > 0 && keepMessageSeq < browseTo) return keepMessageSeq;
  // Nothing read yet: from the beginning.
  return Math.max(browseTo, 1);
}

/** What to open the chat at next time: the first row in sight, or 0 when the last one was, too. */
export function seqToKeep(inSight: { messageSeq: number }[], lastSeq: number): number {
  const seqs = inSight.map(({ messageSeq }) => messageSeq).filter((seq) => seq > 0);
  if (seqs.length === 0 || seqs.at(-1)! >= lastSeq) return 0;
  return seqs[0]!;
}

/** The page that should hold this message; `newestSeq` is 0 while none is known. */
export function pageFor(seq: number, newestSeq: number, limit: number): PageRequest {
  const isFar = newestSeq > 0 ? newestSeq - seq >= limit : seq > limit;
  return seq > 0 && isFar ? pageAround(seq) : { startMessageSeq: 0 };
}

export function pageAround(seq: number): PageRequest {
  return { startMessageSeq: Math.max(seq - CONTEXT_ROWS, 0), pullMode: PullMode.up };
}

/** Whether the service has newer messages than this page. Deleted ones count: they fill pages, too. */
export function hasNewer(
  page: Pick<Message, 'messageSeq'>[],
  { pullMode }: PageRequest,
  newestSeq: number,
  limit: number,
): boolean {
  if (pullMode !== PullMode.up || page.length < limit) return false;
  return newestSeq <= 0 || page.at(-1)!.messageSeq < newestSeq;
}
