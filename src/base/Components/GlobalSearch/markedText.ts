import { ProhibitwordsService } from '../../Service/ProhibitwordsService';

/** The service puts these around what was found; everything else in a text is what somebody wrote. */
const MARKED = /<mark>([\s\S]*?)<\/mark>/;

/** Cuts a text into plain stretches and hits, in turns; the first is plain and may be empty. */
export function splitAtHits(text: string, keyword = ''): string[] {
  const parts = text.split(MARKED);
  if (parts.length > 1 || !keyword) return parts;
  return text.split(keyword).flatMap((part, index) => (index ? [keyword, part] : [part]));
}

export function searchResultPlainText(text: string): string {
  return text.replace(/<\/?mark>/g, '');
}

/** Masks listed words, also those that a mark cuts in two. */
export function maskMarked(text: string): string {
  const plain = searchResultPlainText(text);
  const masked = ProhibitwordsService.shared.filter(plain);
  if (masked === plain) return text;
  const characters = [...masked];
  let at = 0;
  return text.replace(/<\/?mark>|[\s\S]/gu, (part) => (/^<\/?mark>$/.test(part) ? part : characters[at++]!));
}

/** For a narrow line: a text whose first hit stands far back starts shortly before it. */
export function startNearHit(text: string): string {
  const hit = text.indexOf('<mark>');
  const before = [...text.slice(0, Math.max(0, hit))];
  return before.length > 12 ? `…${before.slice(-6).join('')}${text.slice(hit)}` : text;
}
