const MARKS = /<\/?mark>/g;

/** Finds a keyword in any case; nothing for a blank one. */
export function hitsOf(keyword: string): RegExp | undefined {
  const wanted = keyword.trim();
  return wanted ? new RegExp(wanted.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'giu') : undefined;
}

/** The text with marks around the hits, or nothing when there are none. Marks that somebody typed are left out. */
export function mark(text: string, hits?: RegExp): string | undefined {
  // Taking one out can put another together.
  const plain = text.replace(MARKS, '').replace(MARKS, ' ');
  if (!hits) return plain;
  const marked = plain.replace(hits, '<mark>$&</mark>');
  return marked === plain ? undefined : marked;
}
