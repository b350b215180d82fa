import { failureMessage, logFailure } from '../Utils/Failure';

/**
 * For what is read again and again: only the answer to the latest question counts. `changed` is told whenever
 * `loading`, `error` or something taken has changed.
 */
export class LatestRead {
  loading = false;
  /** Why the latest reading failed, for the user. */
  error = '';
  private latest = 0;

  constructor(private readonly changed: () => void = () => {}) {}

  /**
   * Hands the answer to `take`, unless it is out of date by then. `failed` is the text for a failure that brings
   * none, or makes the text. Resolves with whether the answer was taken.
   */
  run<Answer>(
    ask: () => Promise<Answer>,
    take: (answer: Answer) => void,
    failed: string | ((failure: unknown) => string),
  ): Promise<boolean> {
    this.loading = true;
    this.error = '';
    return this.read(ask, take, failed, true);
  }

  /** Reads again behind what is shown, which stays as it is when that fails. */
  refresh<Answer>(
    ask: () => Promise<Answer>,
    take: (answer: Answer) => void,
    failed: string | ((failure: unknown) => string),
  ): Promise<boolean> {
    return this.read(ask, take, failed, false);
  }

  /** Whatever is on its way is out of date: the view has gone, or shows something else. */
  drop(): void {
    this.latest += 1;
    this.loading = false;
    this.error = '';
  }

  private async read<Answer>(
    ask: () => Promise<Answer>,
    take: (answer: Answer) => void,
    failed: string | ((failure: unknown) => string),
    tell: boolean,
  ): Promise<boolean> {
    this.latest += 1;
    const { latest } = this;
    if (tell) this.changed();
    let error = '';
    try {
      const answer = await ask();
      if (latest !== this.latest) return false;
      take(answer);
    } catch (failure) {
      if (latest !== this.latest) return false;
      error = typeof failed === 'string' ? failureMessage(failure, failed) : failed(failure);
      logFailure(typeof failed === 'string' ? failed : error, failure);
    }
    // Whoever waits for a reading that this one took the place of, waits for this one.
    if (this.loading || !error) this.error = error;
    this.loading = false;
    this.changed();
    return !error;
  }
}
