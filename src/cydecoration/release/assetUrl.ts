/**
 * The address of a decoration file, or nothing when it isn't one to load from: that takes HTTPS or the
 * service itself, whose origin the caller names, and no login in the address.
 */
export function parseDecorationAssetUrl(value: unknown, serviceOrigin: string): URL | undefined {
  if (typeof value !== 'string' || !URL.canParse(value, serviceOrigin)) return undefined;
  const url = new URL(value, serviceOrigin);
  if (url.username || url.password) return undefined;
  return url.protocol === 'https:' || url.origin === serviceOrigin ? url : undefined;
}
