import { createHash, randomBytes } from 'node:crypto';
import type { Session } from './records.ts';
import type { Store } from './Store.ts';

const digest = (token: string) => createHash('sha256').update(token).digest('base64url');

/** Seconds after a logout in which its pages still tell what was read and half written as they go. */
const LAST_WORDS = 10;

/** The login behind a token, with the key under which it is kept. */
export function sessionOf(
  store: Store,
  token: unknown,
  now: number,
): (Session & { key: string }) | undefined {
  if (typeof token !== 'string') return undefined;
  const key = digest(token);
  const session = store.sessions.get(key);
  if (!session || now > (session.ended ?? now) + LAST_WORDS) return undefined;
  return { ...session, key };
}

export function closeSessions(store: Store, uid: string): void {
  for (const [key, session] of [...store.sessions.entries()]) {
    if (session.uid === uid) store.sessions.delete(key);
  }
}

/** A new login ends all older ones of this user. The token itself is never kept. */
export function openSession(
  store: Store,
  uid: string,
  deviceID: string,
  at: number,
): { token: string; key: string } {
  closeSessions(store, uid);
  const token = randomBytes(32).toString('hex');
  const key = digest(token);
  store.sessions.put(key, { uid, device_id: deviceID, at });
  return { token, key };
}
