/**
 * Tells file types by their opening bytes; past the end nothing matches, so short input fails
 * without an error.
 */
const isText = (bytes: Uint8Array, at: number, text: string) =>
  [...text].every((letter, index) => bytes[at + index] === letter.charCodeAt(0));

export function isPngSignature(bytes: Uint8Array): boolean {
  // The size fields read later end at byte 24.
  return bytes.length >= 24 && bytes[0] === 0x89 && isText(bytes, 1, 'PNG') && isText(bytes, 12, 'IHDR');
}

export function isWebpSignature(bytes: Uint8Array): boolean {
  return bytes.length >= 12 && isText(bytes, 0, 'RIFF') && isText(bytes, 8, 'WEBP');
}

export function isPagSignature(bytes: Uint8Array): boolean {
  return isText(bytes, 0, 'PAG');
}
