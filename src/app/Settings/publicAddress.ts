import { pageSettings } from '../../base/Utils/pageSettings';

/**
 * Where others can open Corvale in a browser: this page's own origin, unless only this machine reaches it, as in
 * the desktop shell. "" when nobody has set the public address there.
 */
export function publicAddress(
  { protocol, hostname, origin }: Pick<Location, 'protocol' | 'hostname' | 'origin'>,
  configured = pageSettings.publicURL,
): string {
  const isPublic = /^https?:$/.test(protocol) && hostname !== 'localhost' && hostname !== '127.0.0.1';
  return isPublic ? origin : configured.trim();
}
