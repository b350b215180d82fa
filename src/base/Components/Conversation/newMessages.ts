/** How many messages have come below what the user has seen; 0 as long as nothing is known of that. */
export function countNewMessages(newestSeq: number, browseToMessageSeq: number | undefined): number {
  return browseToMessageSeq === undefined ? 0 : Math.max(0, newestSeq - browseToMessageSeq);
}

/** What to open the chat at next time: the first row in sight, or 0 when the last one was, too. */
export function seqToKeep(inSight: { messageSeq: number }[], lastSeq: number): number {
  const seqs = inSight.map(({ messageSeq }) => messageSeq).filter((seq) => seq > 0);
  if (seqs.length === 0 || seqs.at(-1)! >= lastSeq) return 0;
  return seqs[0]!;
}
