import { randomInt } from 'node:crypto';
import type { Clock } from '../Clock.ts';
import { Refusal } from './Refusal.ts';
import { Tries } from './Tries.ts';

const VALID_MS = 5 * 60_000;
const MOST_GUESSES = 5;
const HOUR_MS = 3_600_000;

/** One code for a phone. A code asked for to log in registers too, since the phone may turn out to have no account. */
export type CodePurpose = 'login' | 'reset';

interface Code {
  code: string;
  expires: number;
  guesses: number;
}

/** Codes hold for the network address that asked for them: otherwise anybody could void those of others. */
export class SmsCodes {
  private readonly codes = new Map<string, Code>();
  private readonly sent: Tries;
  /** To one phone, whoever asks. */
  private readonly received: Tries;

  constructor(
    private readonly clock: Clock,
    private readonly send: (phone: string, code: string) => void,
  ) {
    this.sent = new Tries(clock, 10, HOUR_MS);
    this.received = new Tries(clock, 200, HOUR_MS);
  }

  issue(phone: string, ip: string, purpose: CodePurpose): void {
    this.sent.count(`${phone} ${ip}`);
    this.received.count(phone);
    const now = this.clock.now();
    for (const [key, { expires }] of this.codes) {
      if (expires > now) break;
      this.codes.delete(key);
    }
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    const key = `${purpose} ${phone} ${ip}`;
    // The oldest stand first.
    this.codes.delete(key);
    this.codes.set(key, { code, expires: now + VALID_MS, guesses: 0 });
    this.send(phone, code);
  }

  /** Throws unless this is the code. It stays good until `use`, so that a login that fails for another reason costs none. */
  check(phone: string, ip: string, purpose: CodePurpose, code: string): void {
    const key = `${purpose} ${phone} ${ip}`;
    const issued = this.codes.get(key);
    if (!issued || issued.expires < this.clock.now()) throw new Refusal('验证码已失效，请重新获取');
    if (issued.code === code) return;
    issued.guesses += 1;
    if (issued.guesses >= MOST_GUESSES) this.codes.delete(key);
    throw new Refusal('验证码不正确');
  }

  use(phone: string, ip: string, purpose: CodePurpose): void {
    this.codes.delete(`${purpose} ${phone} ${ip}`);
  }
}
