import { warn } from './warn';

/** Listeners in the order in which they were added. A failing one never keeps the others from hearing. */
export class Listeners<Args extends unknown[]> {
  private list: ((...args: Args) => void)[] = [];

  /** `failed` begins the line that the log gets when a listener fails. */
  constructor(private readonly failed = 'A listener failed') {}

  /** Returns the way to stop, which ends this one listening and no other of the same function. */
  add(listener: (...args: Args) => void): () => void {
    this.list.push(listener);
    let listens = true;
    return () => {
      if (listens) this.remove(listener);
      listens = false;
    };
  }

  remove(listener: (...args: Args) => void): void {
    const index = this.list.indexOf(listener);
    if (index >= 0) this.list = this.list.toSpliced(index, 1);
  }

  get isEmpty(): boolean {
    return this.list.length === 0;
  }

  /** Reaches whoever was there at the start, except those that were removed on the way. */
  tell(...args: Args): void {
    for (const listener of [...this.list]) {
      if (!this.list.includes(listener)) continue;
      try {
        listener(...args);
      } catch (error) {
        warn(this.failed, error);
      }
    }
  }
}
