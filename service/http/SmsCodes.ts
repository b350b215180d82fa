import { randomInt } from 'node:crypto';
import type { Clock } from '../Clock.ts';
import { Refusal } from './Refusal.ts';
import { Tries } from './Tries.ts';

const VALID_MS = 5 * 60_000;
const MOST_GUESSES = 5;

/** One code for a phone. A code asked for to log in registers too, since the phone may turn out to have no account. */
export type CodePurpose = 'login' | 'reset';

interface Code {
  code: string;
  expires: number;
  guesses: number;
}

export class SmsCodes {
  private readonly codes = new Map<string, Code>();
  private readonly sent: Tries;

  constructor(
    private readonly clock: Clock,
    private readonly send: (phone: string, code: string) => void,
  ) {
    this.sent = new Tries(clock, 10, 3_600_000);
  }

  issue(phone: string, purpose: CodePurpose): void {
    this.sent.count(phone);
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    this.codes.set(`${purpose} ${phone}`, { code, expires: this.clock.now() + VALID_MS, guesses: 0 });
    this.send(phone, code);
  }

  /** Throws unless this is the phone's code. It stays good until `use`, so that a login that fails for another reason costs none. */
  check(phone: string, purpose: CodePurpose, code: string): void {
    const key = `${purpose} ${phone}`;
    const issued = this.codes.get(key);
    if (!issued || issued.expires < this.clock.now()) throw new Refusal('验证码已失效，请重新获取');
    if (issued.code === code) return;
    issued.guesses += 1;
    if (issued.guesses >= MOST_GUESSES) this.codes.delete(key);
    throw new Refusal('验证码不正确');
  }

  use(phone: string, purpose: CodePurpose): void {
    this.codes.delete(`${purpose} ${phone}`);
  }
}
