/** How many messages have come below what the user has seen; 0 as long as nothing is known of that. */
export function countNewMessages(newestSeq: number, browseToMessageSeq: number | undefined): number {
  return browseToMessageSeq === undefined ? 0 : Math.max(0, newestSeq - browseToMessageSeq);
}
