import { Listeners } from '../../im/Listeners';

const listeners = new Listeners<[]>();
let timer: ReturnType<typeof setInterval> | undefined;

/** Calls the listener once a minute, for texts that tell how long ago something was; returns the way to stop. */
export function everyMinute(listener: () => void): () => void {
  const stop = listeners.add(listener);
  timer ??= setInterval(() => listeners.tell(), 60_000);
  return () => {
    stop();
    if (!listeners.isEmpty) return;
    clearInterval(timer);
    timer = undefined;
  };
}
