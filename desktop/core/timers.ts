/*
 * Backs the timer port with Node's own timers; `every` hands back a function that stops the
 * repetition.
 */
import type { Ports } from './ports.ts';

export const timers: Ports['timers'] = {
  soon: (run) => void setImmediate(run),
  after: (milliseconds, run) => void setTimeout(run, milliseconds),
  every: (milliseconds, run) => {
    const timer = setInterval(run, milliseconds);
    return () => clearInterval(timer);
  },
};
