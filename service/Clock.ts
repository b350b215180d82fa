/** The service's time, which tests can move. */
export class Clock {
  private shift: number;

  constructor(start = Date.now()) {
    this.shift = start - Date.now();
  }

  /** Milliseconds. */
  now(): number {
    return Date.now() + this.shift;
  }

  seconds(): number {
    return Math.floor(this.now() / 1000);
  }

  /** Milliseconds that only ever grow, also when somebody sets the computer's clock back. */
  steady(): number {
    return performance.now() + this.shift;
  }

  advance(ms: number): void {
    this.shift += ms;
  }
}
