// Plain, since the service tells kept links from other texts by the same rule.

/** In Chinese a sentence goes on right behind an address. */
const REST = String.raw`[^\s，。！？；：、“”‘’（）【】《》]`;
const WEB = String.raw`(?:https?:\/\/|www\.)${REST}+`;
const DOMAIN = String.raw`(?:[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?\.)+[a-z]{2,63}`;
const WHOLE = new RegExp(`^(?:${WEB}|${DOMAIN}(?:[/?#]${REST}*)?)$`, 'i');
const WITHIN = new RegExp(String.raw`(${WEB}|${DOMAIN}(?:\/${REST}*)?)`, 'gi');

/** Whether a text is one link and nothing else: an address of the web, or the name of a site. */
export function isLink(text: string): boolean {
  return WHOLE.test(text.trim());
}

/** The text in pieces; those with an address are links. */
export function linkPieces(text: string): { text: string; address?: string }[] {
  return text
    .split(WITHIN)
    .filter(Boolean)
    .map((piece) => ({ text: piece, address: isLink(piece) ? addressOf(piece.trim()) : undefined }));
}

function addressOf(link: string): string {
  return /^https?:\/\//i.test(link) ? link : `https://${link}`;
}
