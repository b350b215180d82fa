/** 32 random hex digits. Plain HTTP pages lack the browser's own function for unique ids. */
export function newClientMsgNo(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

let lastClientSeq = 0;

/**
 * Grows with every message, also from one page load to the next: it starts at the current time, which leaves
 * room for a thousand messages in each millisecond.
 */
export function nextClientSeq(): number {
  lastClientSeq = Math.max(lastClientSeq + 1, Date.now() * 1000);
  return lastClientSeq;
}

/** An earlier page may have had a clock that was ahead. */
export function goOnAfterClientSeq(seq: number): void {
  lastClientSeq = Math.max(lastClientSeq, seq);
}
