import { ZRApp } from '../../../base/Service/ZRApp';
import { Listeners } from '../../../im/Listeners';

/** A record that is replaced at every change, and those who want to hear of it. */
export class HallStore<State extends object> {
  private readonly listeners = new Listeners<[State]>();

  constructor(private state: State) {}

  readonly getState = (): State => this.state;

  readonly subscribe = (listener: (state: State) => void): (() => void) => this.listeners.add(listener);

  protected publish(change: Partial<State>): void {
    this.state = { ...this.state, ...change };
    this.listeners.tell(this.state);
  }
}

/** In a hall of hundreds each sign-up makes all pages read at once: the next ones wait a little. */
export const RUNTIME_PAUSE_MS = 1_000;
/** While many sign up, commands come without an end. */
const LONGEST_WAIT_MS = 2_000;

/** One reload to come: each new wish takes the place of the one before, but doesn't put it off for ever. */
export class ReloadTimer {
  private timer?: ReturnType<typeof setTimeout>;
  private last = Number.NEGATIVE_INFINITY;
  private latest = 0;

  /** What may wait at all also waits for this pause after the reload before. */
  constructor(
    private readonly reload: () => void,
    private readonly pause = 0,
  ) {}

  start(delay: number): void {
    const now = performance.now();
    if (!this.timer) this.latest = now + Math.max(delay, LONGEST_WAIT_MS);
    this.cancel();
    const due = delay && Math.max(now + delay, this.last + this.pause);
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.last = performance.now();
      this.reload();
    }, Math.min(due, this.latest) - now);
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}

/** One store for each account and group, kept as long as the page lives. */
export function storeCache<Store, Args extends unknown[]>(make: (groupNo: string, ...args: Args) => Store) {
  const stores = new Map<string, Store>();
  return (groupNo: string, account: string, ...args: Args): Store => {
    const key = JSON.stringify([account, groupNo]);
    let store = stores.get(key);
    if (!store) {
      store = make(groupNo, ...args);
      stores.set(key, store);
    }
    return store;
  };
}

export function hallAccountKey(): string {
  const { appID, uid } = ZRApp.loginInfo;
  return `${appID || ''}\0${uid || ''}`;
}
