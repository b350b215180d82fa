import { warn } from './warn';

/** Listeners in the order in which they were added. A failing one never keeps the others from hearing. */
export class Listeners<Args extends unknown[]> {
  private list: ((...args: Args) => void)[] = [];

  add(listener: (...args: Args) => void): void {
    this.list.push(listener);
  }

  remove(listener: (...args: Args) => void): void {
    const index = this.list.indexOf(listener);
    if (index >= 0) this.list = this.list.toSpliced(index, 1);
  }

  /** Reaches whoever was there at the start, except those that were removed on the way. */
  tell(...args: Args): void {
    for (const listener of [...this.list]) {
      if (!this.list.includes(listener)) continue;
      try {
        listener(...args);
      } catch (error) {
        warn('A listener of the connection client failed', error);
      }
    }
  }
}
