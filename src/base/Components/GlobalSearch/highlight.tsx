import type { ReactNode } from 'react';
import { splitAtHits } from './markedText';

/** The text with its hits in elements of our own: whatever else stands in it is drawn as text. */
export function searchResultText(text: string, keyword?: string): ReactNode {
  return splitAtHits(text, keyword).map((part, index) =>
    index % 2 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a stretch is known by its place alone
      <mark key={index} className="zr-globalsearch-hit">
        {part}
      </mark>
    ) : (
      part
    ),
  );
}
