import { rowsInSight } from './visibleRows';

const ANIMATION_MS = 200;
/** The first step is taken at once, as if this much time had passed, so that the next frame shows the new row. */
const HEAD_START_MS = 40;
const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');
/** Of the user, to scroll. */
const intents = ['wheel', 'touchstart', 'mousedown', 'keydown'] as const;

/** Where the rows in sight stand, from the top of the window. */
export type Places = { row: Element; top: number }[];

/** What lies above and below the part of the list that shows, in px. */
export interface Beyond {
  above: number;
  below: number;
  lastRowHeight: number;
  /** With which the last row ends: nobody misses it. */
  blank: number;
}

/** Moves the message list, and holds it where the reader is while its rows change. */
export class ListScroll {
  isAtEnd = true;
  /** At the last scroll event, or when the list was last put at its end. */
  private seen = { rows: 0, top: 0, height: 0 };
  /** Of the running animation: its next frame, where and when it began, and where it is. */
  private frame = 0;
  private from = 0;
  private start = 0;
  private position = 0;
  private readonly sizes = new ResizeObserver(() => {
    if (this.frame) return;
    this.fillPixel();
    this.keepEnd();
    this.onLaidOut();
  });

  /** `rows` is the element in the list that holds the rows and nothing else. */
  constructor(
    private readonly list: HTMLElement,
    private readonly rows: HTMLElement,
    private readonly onLaidOut: () => void,
  ) {
    this.watchSizes();
    for (const intent of intents) list.addEventListener(intent, this.onIntent, { passive: true });
  }

  dispose(): void {
    this.stop();
    this.sizes.disconnect();
    for (const intent of intents) this.list.removeEventListener(intent, this.onIntent);
  }

  /** Lists end at whole pixels of the screen, so rows that come above would shift the others by a part of one. */
  private fillPixel(): void {
    if (!this.isAtEnd) return;
    const scale = Number.isInteger(devicePixelRatio) ? 1 : devicePixelRatio;
    const pixels = this.rows.getBoundingClientRect().height * scale;
    this.rows.style.marginTop = `${(Math.ceil(pixels) - pixels) / scale}px`;
  }

  private note(): void {
    const { scrollTop: top, scrollHeight: height } = this.list;
    this.seen = { rows: this.rows.childElementCount, top, height };
  }

  /** How far the list goes on. To be called on each scroll event. */
  scrolled(): Beyond {
    // The browser moves the list, too, when a row has grown: nobody has left the end by that.
    const { rows, top, height } = this.seen;
    const hasGrown = this.rows.childElementCount === rows && this.list.scrollHeight > height;
    if (hasGrown && this.list.scrollTop >= top) this.keepEnd();
    const { scrollTop, scrollHeight, clientHeight } = this.list;
    this.note();
    // On its way to the end it counts as there, or a quick run of messages would leave it behind.
    const below = this.frame ? 0 : scrollHeight - clientHeight - scrollTop;
    this.isAtEnd = below < 2;
    // Of the row that is last now: it may have come a moment ago.
    const last = this.rows.lastElementChild;
    const lastRowHeight = last?.getBoundingClientRect().height ?? 0;
    // Styles cost time, and each message of a rush comes this way.
    const blank = this.isAtEnd || !last ? 0 : Number.parseFloat(getComputedStyle(last).paddingBottom) || 0;
    return { above: scrollTop, below, lastRowHeight, blank };
  }

  /** Indexes of the rows in sight. */
  inSight(): { first: number; end: number } {
    return this.rowsBetween(this.rows.children, this.list.getBoundingClientRect());
  }

  /** Those and the ones around them: so many px above, and below as much as the list shows. */
  around(above: number): { near: Element[]; inSight: Element[] } {
    const { top, bottom, height } = this.list.getBoundingClientRect();
    const { children } = this.rows;
    const { first, end } = this.rowsBetween(children, { top: top - above, bottom: bottom + height });
    const near = Array.from({ length: end - first }, (_, index) => children[first + index]!);
    const seen = this.rowsBetween(near, { top, bottom });
    return { near, inSight: near.slice(seen.first, seen.end) };
  }

  /** Those of the rows that are further away than so many heights of the list. */
  outside<Row extends Element>(rows: Iterable<Row>, heights: number): Row[] {
    const { top, bottom, height } = this.list.getBoundingClientRect();
    const reach = height * heights;
    return [...rows].filter((row) => {
      const edges = row.getBoundingClientRect();
      return edges.bottom < top - reach || edges.top > bottom + reach;
    });
  }

  private rowsBetween(rows: ArrayLike<Element>, view: { top: number; bottom: number }) {
    return rowsInSight(rows.length, (index) => rows[index]!.getBoundingClientRect(), view);
  }

  /** Begun anew, it tells of the next layout even if no size changes: other rows may have come that are as high. */
  watchSizes(): void {
    this.sizes.disconnect();
    this.sizes.observe(this.list);
    this.sizes.observe(this.rows);
  }

  toEnd(animated: boolean): void {
    this.isAtEnd = true;
    if (!animated || document.hidden || reducedMotion.matches) {
      this.stop();
      this.list.scrollTop = this.list.scrollHeight;
      this.note();
      return;
    }
    this.start = performance.now() - HEAD_START_MS;
    this.from = this.position;
    // The first step belongs to the frame that shows the new row. Here it would lay out the page once more, and the key
    // that sent the message would wait for that.
    this.frame ||= requestAnimationFrame((now) => {
      this.from = this.list.scrollTop;
      this.step(now);
    });
  }

  /**
   * To be called when rows have come above the others: the browser doesn't always hold the place, least of all in a
   * list that couldn't be scrolled before.
   */
  keepEnd(): void {
    if (this.isAtEnd && !this.frame) this.toEnd(false);
  }

  private readonly step = (now: number) => {
    const part = Math.min(Math.max(now - this.start, 0) / ANIMATION_MS, 1);
    // Rows may still come or grow, so the end is read anew.
    const end = this.list.scrollHeight - this.list.clientHeight;
    this.position = this.from + (end - this.from) * (1 - (1 - part) ** 3);
    this.list.scrollTop = this.position;
    this.frame = part < 1 ? requestAnimationFrame(this.step) : 0;
    // What would cost a layout of all rows waits until the list has arrived.
    if (!this.frame) this.watchSizes();
  };

  /** Puts the row's upper edge at that of the list. */
  toRow(row: Element): void {
    this.stop();
    this.isAtEnd = false;
    this.list.scrollTop += row.getBoundingClientRect().top - this.list.getBoundingClientRect().top;
    this.scrolled();
  }

  /** To be taken right before rows come or go. None at the end, which the list keeps to by itself. */
  places(): Places {
    if (this.isAtEnd) return [];
    const { first, end } = this.inSight();
    const places = Array.from({ length: end - first }, (_, index) => {
      const row = this.rows.children[first + index]!;
      return { row, top: row.getBoundingClientRect().top };
    });
    // The topmost message and its date look different once something stands above them, so they count last.
    const changing = places.splice(0, Math.max(0, 2 - first));
    return [...places, ...changing];
  }

  /** Puts the first of these rows that is still there back where it stood. */
  hold(places: Places): void {
    const place = places.find(({ row }) => row.isConnected);
    if (!place) return;
    const moved = () => place.row.getBoundingClientRect().top - place.top;
    if (Math.abs(moved()) >= 0.5) this.list.scrollTop += moved();
    // Lists scroll by whole pixels. What is left of one goes into the room above the rows.
    const rest = moved();
    if (Math.abs(rest) < 0.02 || Math.abs(rest) >= 1) return;
    const room = (Number.parseFloat(this.rows.style.marginTop) || 0) - rest;
    this.rows.style.marginTop = `${room < 0 ? room + 1 : room}px`;
    if (room < 0) this.list.scrollTop += 1;
  }

  private readonly onIntent = ({ type, target }: Event) => {
    // The list itself is pressed at its scroll bar.
    if (type !== 'mousedown' || target === this.list) this.stop();
  };

  private stop(): void {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
  }
}
