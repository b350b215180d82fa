type Stop = () => void;

/**
 * What keeps a store fresh runs once a store, however many screens watch it: it begins with the first and
 * ends with the last.
 */
export class SharedLive<Store extends object> {
  private readonly running = new WeakMap<Store, { watchers: number; stop: Stop }>();

  constructor(private readonly start: (store: Store) => Stop) {}

  /** Returns the way to stop watching. */
  watch(store: Store): Stop {
    const live = this.running.get(store) ?? { watchers: 0, stop: this.start(store) };
    this.running.set(store, live);
    live.watchers += 1;
    return () => {
      live.watchers -= 1;
      if (live.watchers > 0) return;
      this.running.delete(store);
      live.stop();
    };
  }
}

export function stopAll(stops: Stop[]): void {
  for (const stop of stops) stop();
}

/** Calls again and again while the page is visible, and at once when it comes back or the network does. */
export function whileVisible(everyMs: number, listener: () => void): Stop {
  const heard = () => {
    if (document.visibilityState === 'visible') listener();
  };
  const timer = setInterval(heard, everyMs);
  document.addEventListener('visibilitychange', heard);
  window.addEventListener('online', heard);
  return () => {
    clearInterval(timer);
    document.removeEventListener('visibilitychange', heard);
    window.removeEventListener('online', heard);
  };
}
