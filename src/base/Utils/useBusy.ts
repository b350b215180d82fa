import { useCallback, useEffect, useRef, useState } from 'react';

/** One piece of work, then what comes of it, which a view that has gone is spared. */
export type RunBusy = <Result>(
  work: () => Promise<Result>,
  done: (result: Result) => void,
  failed: (failure: unknown) => void,
) => Promise<void>;

/**
 * Whether the view is at work, and the way to begin: one piece at a time, so that a second press does nothing,
 * even before the next drawing.
 */
export function useBusy(): [busy: boolean, run: RunBusy] {
  const [busy, setBusy] = useState(false);
  const state = useRef({ running: false, here: false });
  useEffect(() => {
    const { current } = state;
    current.here = true;
    return () => {
      current.here = false;
    };
  }, []);

  const run = useCallback<RunBusy>(async (work, done, failed) => {
    const { current } = state;
    if (current.running) return;
    current.running = true;
    setBusy(true);
    let tell: () => void;
    try {
      const result = await work();
      tell = () => done(result);
    } catch (failure) {
      tell = () => failed(failure);
    }
    current.running = false;
    setBusy(false);
    if (current.here) tell();
  }, []);
  return [busy, run];
}
