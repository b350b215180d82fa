import path from 'node:path';

/**
 * Which addresses belong to the app. `entry` is the address of its page: that of the installed one, or in
 * development the page of a server on this machine.
 */

/** The scheme gives the installed page an origin of its own. Opened as a local file it couldn't fetch its own files. */
export const pageScheme = 'corvale';
/** As its requests name it. */
export const pageOrigin = `${pageScheme}://app`;
export const installedPage = `${pageOrigin}/index.html`;

const parse = (address: string) => (URL.canParse(address) ? new URL(address) : undefined);

/** Whether an origin is that of the app's own page. */
export function isOwnOrigin(entry: string, origin: string): boolean {
  const own = new URL(entry);
  const other = parse(origin);
  return own.protocol === other?.protocol && own.host === other.host;
}

/** Whether an address shows the app's own page, whatever its query and fragment. */
export function isOwnPage(entry: string, address: string): boolean {
  if (!isOwnOrigin(entry, address)) return false;
  // A server answers every path with the page.
  return entry !== installedPage || parse(address)?.pathname === new URL(entry).pathname;
}

/** The built file that an address of the installed page stands for. Nothing outside the folder has one. */
export function builtFile(
  folder: string,
  address: string,
  { join, sep }: Pick<path.PlatformPath, 'join' | 'sep'> = path,
): string | undefined {
  if (!isOwnOrigin(installedPage, address)) return undefined;
  try {
    // Joined first: dots may hide behind encoded slashes, and behind either kind of slash on Windows.
    const file = join(folder, decodeURIComponent(new URL(address).pathname));
    const inside = join(folder, sep);
    return file.startsWith(inside) && file !== inside ? file : undefined;
  } catch {
    return undefined;
  }
}

/** Whether the system's browser may open an address. */
export function isWebAddress(address: string): boolean {
  return ['http:', 'https:'].includes(parse(address)?.protocol ?? '');
}
