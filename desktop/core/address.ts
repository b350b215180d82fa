/**
 * Which addresses belong to the app. `entry` is the address of its page: a local file, or in development the
 * page of a server on this machine.
 */

function parse(address: string): URL | undefined {
  if (!URL.canParse(address)) return undefined;
  const url = new URL(address);
  // The runtime writes the letter of a Windows drive large, however the program's own path has it.
  if (url.protocol === 'file:') {
    url.pathname = url.pathname.replace(/^\/[a-z]:/, (drive) => drive.toUpperCase());
  }
  return url;
}

/** Whether an origin is that of the app's own page. All local files share one. */
export function isOwnOrigin(entry: string, origin: string): boolean {
  const own = parse(entry);
  const other = parse(origin);
  return own !== undefined && own.protocol === other?.protocol && own.host === other.host;
}

/** Whether an address shows the app's own page, whatever its query and fragment. */
export function isOwnPage(entry: string, address: string): boolean {
  if (!isOwnOrigin(entry, address)) return false;
  const own = parse(entry);
  return own?.protocol !== 'file:' || own.pathname === parse(address)?.pathname;
}

/** Whether the page may read a local file: what was built with it, and nothing else of the disk. */
export function isBuiltFile(entry: string, address: string): boolean {
  const own = parse(entry);
  const file = parse(address);
  if (own?.protocol !== 'file:' || file?.protocol !== 'file:' || file.host !== own.host) return false;
  const folder = new URL('.', own).pathname;
  // Parsing has resolved the dots; an encoded slash could still hide some.
  return file.pathname.startsWith(folder) && !/%2f|%5c/i.test(file.pathname);
}

/** Whether the system's browser may open an address. */
export function isWebAddress(address: string): boolean {
  return ['http:', 'https:'].includes(parse(address)?.protocol ?? '');
}
