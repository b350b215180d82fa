import { looseEnd } from './warn';
import { withinTime } from './withinTime';

/** A request that is never answered must not hold up all later ones. */
const PATIENCE_MS = 30_000;
const AGAIN_AFTER_MS = 10_000;
/** Of a service that goes on refusing. */
const LONGEST_PAUSE_MS = 300_000;

/**
 * Runs a sync once at a time, so that an older answer never overwrites a newer one. Calls during a run share
 * the run that follows it: something may have changed after the service had put its answer together. One that fails
 * runs again after a while: nobody else would notice what is missing.
 */
export class Turns {
  private running?: Promise<void>;
  private next?: Promise<void>;
  private again?: ReturnType<typeof setTimeout>;
  private pause = AGAIN_AFTER_MS;

  constructor(private readonly work: () => Promise<void>) {}

  run(): Promise<void> {
    if (!this.running) return this.start();
    this.next ??= looseEnd(this.running.catch(() => {}).then(() => this.start()));
    return this.next;
  }

  private start(): Promise<void> {
    this.next = undefined;
    clearTimeout(this.again);
    const work = withinTime(this.work(), PATIENCE_MS, new Error('No answer'));
    const running = looseEnd(work.finally(() => this.end()));
    this.running = running;
    const done = () => {
      this.pause = AGAIN_AFTER_MS;
    };
    running.then(done, () => {
      this.again = setTimeout(() => this.run(), this.pause);
      this.pause = Math.min(2 * this.pause, LONGEST_PAUSE_MS);
    });
    return running;
  }

  private end(): void {
    this.running = undefined;
  }
}
