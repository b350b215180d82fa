import { createHash, randomBytes } from 'node:crypto';
import type { Session } from './records.ts';
import type { Store } from './Store.ts';

const digest = (token: string) => createHash('sha256').update(token).digest('base64url');

/** The login behind a token, with the key under which it is kept. */
export function sessionOf(store: Store, token: string): (Session & { key: string }) | undefined {
  const key = digest(token);
  const session = store.sessions.get(key);
  return session && { ...session, key };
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
