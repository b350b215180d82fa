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

/** One reload to come: each new wish takes the place of the one before. */
export class ReloadTimer {
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly reload: () => void) {}

  start(delay: number): void {
    this.cancel();
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.reload();
    }, delay);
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
