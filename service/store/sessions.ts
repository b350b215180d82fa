import { createHash, randomBytes } from 'node:crypto';
import type { Clock } from '../Clock.ts';
import { perStore } from './perStore.ts';
import type { Session } from './records.ts';
import type { Store } from './Store.ts';

const digest = (token: string) => createHash('sha256').update(token).digest('base64url');

/** After a logout its pages still tell what was read and half written as they go. */
const LAST_WORDS_MS = 10_000;
/** Until when, by the login's key. Not kept, so that nothing brings a login back. */
const lastWords = perStore(() => new Map<string, number>());

export interface Login extends Session {
  /** Under which it is kept. */
  key: string;
}

/** The login behind a token. */
export function sessionOf(store: Store, token: unknown): Login | undefined {
  const login = anySessionOf(store, token);
  return login?.ended === undefined ? login : undefined;
}

/** The same, or one that ended just now: good for nothing but its pages' last words. */
export function leavingSessionOf(store: Store, token: unknown, clock: Clock): Login | undefined {
  const login = anySessionOf(store, token);
  const isOver = login?.ended !== undefined && clock.steady() > (lastWords(store).get(login.key) ?? 0);
  return isOver ? undefined : login;
}

export function isOpen(store: Store, key: string): boolean {
  const session = store.sessions.get(key);
  return !!session && session.ended === undefined;
}

function anySessionOf(store: Store, token: unknown): Login | undefined {
  if (typeof token !== 'string') return undefined;
  const key = digest(token);
  const session = store.sessions.get(key);
  return session && { ...session, key };
}

export function endSession(store: Store, key: string, clock: Clock): void {
  store.sessions.patch(key, { ended: clock.seconds() });
  lastWords(store).set(key, clock.steady() + LAST_WORDS_MS);
}

export function closeSessions(store: Store, uid: string): void {
  for (const [key, session] of [...store.sessions.entries()]) {
    if (session.uid !== uid) continue;
    store.sessions.delete(key);
    lastWords(store).delete(key);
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
