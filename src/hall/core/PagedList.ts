import { LatestRead } from '../../base/Service/LatestRead';
import { hallRequestErrorText } from './api/HallApiError';
import type { CursorPage } from './records/common';

type Ask<Item> = (cursor: string | undefined) => Promise<CursorPage<Item>>;

/** A list that the service gives page by page. What has been shown stays when the next page fails. */
export class PagedList<Item> {
  /** Nothing before the first answer. */
  items?: Item[];
  /** Of the next page; empty after the last. */
  cursor = '';
  readonly read: LatestRead;
  private ask?: Ask<Item>;

  constructor(
    private readonly keyOf: (item: Item) => string,
    changed: () => void,
    /** Also hears of failures, before they are shown. */
    private readonly failed: (failure: unknown) => string = hallRequestErrorText,
  ) {
    this.read = new LatestRead(changed);
  }

  /** Asks from the start. What was shown stays until the answer is there, unless it is cleared first. */
  open(ask: Ask<Item>): Promise<boolean> {
    this.ask = ask;
    return this.load('');
  }

  /** The next page of what is shown, whatever has been asked for since. */
  more(): Promise<boolean> {
    return this.load(this.cursor);
  }

  clear(): void {
    this.read.drop();
    this.items = undefined;
    this.cursor = '';
  }

  private load(cursor: string): Promise<boolean> {
    const { ask } = this;
    if (!ask) return Promise.resolve(false);
    const take = ({ items, next_cursor: next = '' }: CursorPage<Item>) => {
      const shown = cursor ? (this.items ?? []) : [];
      const known = new Set(shown.map(this.keyOf));
      this.items = [...shown, ...items.filter((item) => !known.has(this.keyOf(item)))];
      // A service that gives the same page again would never come to an end.
      this.cursor = next === cursor ? '' : next;
    };
    return this.read.run(() => ask(cursor || undefined), take, this.failed);
  }
}
