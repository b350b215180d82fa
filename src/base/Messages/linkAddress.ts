/** The address behind a link in a text. Nothing for one that isn't of the web: it stays plain text. */
export function linkAddress(text: string): string | undefined {
  if (/^https?:\/\//.test(text)) return text;
  return text.startsWith('www.') ? `http://${text}` : undefined;
}
