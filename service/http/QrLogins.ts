import { randomBytes } from 'node:crypto';
import type { Clock } from '../Clock.ts';

const VALID_MS = 2 * 60_000;
/** From one network address, so that nobody voids the codes of others. */
const MOST_OPEN = 1_000;

export interface QrLogin {
  /** Known to the waiting page only. */
  uuid: string;
  /** What the QR code shows: whoever sees it can confirm, but not wait for the login. */
  scan: string;
  status: 'waitScan' | 'scanned' | 'authed';
  deviceID: string;
  ip: string;
  expires: number;
  uid: string;
  /** Given to whoever proved to be `uid`; only they may confirm. */
  ticket: string;
  authCode: string;
}

const secret = () => randomBytes(16).toString('hex');

/** Logins that wait for somebody to scan a code. They live only minutes, so memory is enough. */
export class QrLogins {
  private readonly logins = new Set<QrLogin>();

  constructor(private readonly clock: Clock) {}

  open(deviceID: string, ip: string): QrLogin {
    const now = this.clock.steady();
    for (const login of this.logins) if (login.expires < now) this.logins.delete(login);
    const near = [...this.logins].filter((login) => login.ip === ip);
    if (near.length >= MOST_OPEN) this.logins.delete(near[0]!);
    const login: QrLogin = {
      uuid: secret(),
      scan: secret(),
      status: 'waitScan',
      deviceID,
      ip,
      expires: now + VALID_MS,
      uid: '',
      ticket: '',
      authCode: '',
    };
    this.logins.add(login);
    return login;
  }

  find(key: 'uuid' | 'scan' | 'authCode', value: string): QrLogin | undefined {
    if (!value) return undefined;
    for (const login of this.logins) {
      if (login[key] === value && login.expires >= this.clock.steady()) return login;
    }
    return undefined;
  }

  scanned(login: QrLogin, uid: string): void {
    login.status = 'scanned';
    login.uid = uid;
    login.ticket = secret();
  }

  confirm(login: QrLogin): void {
    login.status = 'authed';
    login.authCode = secret();
  }

  close(login: QrLogin): void {
    this.logins.delete(login);
  }

  /** Whatever was scanned or confirmed with a password that no longer holds. */
  closeOf(uid: string): void {
    for (const login of this.logins) if (login.uid === uid) this.logins.delete(login);
  }
}
