const pause = 60_000;
const tick = 1000;

/**
 * When each phone may be sent its next code. This belongs to the phone and not to a form: whichever card shows
 * the number waits with it.
 */
export class CodeTimes {
  private readonly deadlines = new Map<string, number>();
  private readonly requests = new Set<string>();
  private timer?: ReturnType<typeof setInterval>;

  constructor(private readonly onChange: () => void) {}

  /** Seconds left; 0 when a code may be asked for. */
  countdown(phone: string): number {
    return Math.max(0, Math.ceil(((this.deadlines.get(phone) ?? 0) - Date.now()) / 1000));
  }

  isSending(phone: string): boolean {
    return this.requests.has(phone);
  }

  /** False when a code is on its way already, or was sent a moment ago. */
  begin(phone: string): boolean {
    if (this.isSending(phone) || this.countdown(phone) > 0) return false;
    this.requests.add(phone);
    this.onChange();
    return true;
  }

  finish(phone: string): void {
    this.requests.delete(phone);
    this.onChange();
  }

  sent(phone: string): void {
    this.deadlines.set(phone, Date.now() + pause);
    this.timer ??= setInterval(() => this.onTick(), tick);
    this.onChange();
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  private onTick(): void {
    for (const [phone, deadline] of this.deadlines) {
      if (deadline <= Date.now()) this.deadlines.delete(phone);
    }
    if (this.deadlines.size === 0) this.stop();
    this.onChange();
  }
}
