// Pushed history entries change the document's address, so the page's own folder is noted at load.
const pageFolder =
  typeof document === 'undefined' ? 'http://localhost/' : new URL('.', document.baseURI).href;

/**
 * Address of a file that is delivered with the page. Paths such as "/audio/ring.mp3" or "./emoji/0_0.png"
 * are data in many places; served from a folder or by the desktop shell, only this gives their real place.
 */
export function assetURL(path: string): string {
  if (/^[a-z][a-z0-9+.-]*:/i.test(path) || path.startsWith('//')) return path;
  return new URL(path.replace(/^\.?\/+/, ''), pageFolder).href;
}
