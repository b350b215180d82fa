/**
 * Without the signs that break a line, or turn the direction of whatever follows them: among others they can make a
 * program look like a document.
 */
export function plainLine(text: string): string {
  return text.replace(/[\p{Cc}\p{Cs}\u202a-\u202e\u2066-\u2069]/gu, '');
}
