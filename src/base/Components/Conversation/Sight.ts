import { RowClass } from '../../Messages/styleNames';
import type { ViewportListener } from '../../Service/MessageAppearanceViewport';
import type { ListScroll } from './ListScroll';

/** While the list moves, each look would cost something in each frame. */
const LOOK_EVERY_MS = 100;
/** Each change of how rows are laid out costs a layout, so those of this time are made together. */
const SKIP_EVERY_MS = 500;
/**
 * In heights of the list. A row that is nearer the browser would still draw, and only skip once it is further away: then
 * it lays out all others again.
 */
const SKIP_BEYOND = 2;
/** In px. Below, where people read on, it is as much as the list shows. */
const NEAR_ABOVE = 160;
/** WebKit, told by what only it lacks, ends the whole page when skipped rows with floated parts are taken out. */
const CAN_SKIP = CSS.supports('overflow-anchor', 'auto');

/**
 * Follows which rows are in sight, tells what stands in them when they come near, and lets the browser skip the others.
 * An observer of each row would take its time in every frame, the more the longer a chat is.
 */
export class Sight {
  private scroll?: ListScroll;
  private isListShown = true;
  private lookedAt = Number.NEGATIVE_INFINITY;
  private lookTimer?: ReturnType<typeof setTimeout>;
  /** The first row in sight and the last. */
  private edges: (Element | undefined)[] = [];
  private near = new Set<Element>();
  private readonly listeners = new Map<Element, ViewportListener>();
  /** Rows that have come since the last look. */
  private readonly fresh = new Set<HTMLElement>();
  /** Rows that were there at a look, and aren't skipped yet. */
  private readonly laidOut = new Set<HTMLElement>();
  private skipTimer?: ReturnType<typeof setTimeout>;
  private observer?: IntersectionObserver;

  /** `onChange` hears that other rows are in sight, or that some have come. */
  constructor(private readonly onChange: () => void) {}

  start(list: Element, scroll: ListScroll): void {
    this.scroll = scroll;
    // Another page may take the place of the chats.
    this.observer = new IntersectionObserver((entries) => {
      const { isIntersecting } = entries.at(-1)!;
      if (isIntersecting === this.isListShown) return;
      this.isListShown = isIntersecting;
      this.edges = [];
      this.look();
    });
    this.observer.observe(list);
  }

  dispose(): void {
    this.scroll = undefined;
    this.observer?.disconnect();
    clearTimeout(this.lookTimer);
    clearTimeout(this.skipTimer);
  }

  add(row: HTMLElement): void {
    this.fresh.add(row);
    this.edges = [];
  }

  remove(row: HTMLElement): void {
    this.fresh.delete(row);
    this.laidOut.delete(row);
    this.near.delete(row);
  }

  /** Tells whether the element's row is near, from now until the returned function is called. */
  readonly watch = (element: Element, listener: ViewportListener): (() => void) => {
    const row = element.closest(`.${RowClass.item}`)!;
    this.listeners.set(row, listener);
    if (this.near.has(row)) listener(true);
    return () => {
      if (this.listeners.get(row) === listener) this.listeners.delete(row);
    };
  };

  /** To be called in every frame in which the list was scrolled or laid out. */
  readonly look = (): void => {
    clearTimeout(this.lookTimer);
    const now = performance.now();
    const early = this.lookedAt + LOOK_EVERY_MS - now;
    if (early > 0) {
      this.lookTimer = setTimeout(this.lookLate, early);
      return;
    }
    this.lookedAt = now;
    const { near: before, isListShown, scroll } = this;
    const { near, inSight } = scroll && isListShown ? scroll.around(NEAR_ABOVE) : { near: [], inSight: [] };
    this.near = new Set(near);
    for (const row of before) if (!this.near.has(row)) this.listeners.get(row)?.(false);
    for (const row of near) if (!before.has(row)) this.listeners.get(row)?.(true);

    const [first, last] = [inSight[0], inSight.at(-1)];
    if (!isListShown || (first === this.edges[0] && last === this.edges[1])) return;
    this.edges = [first, last];
    for (const row of this.fresh) this.laidOut.add(row);
    this.fresh.clear();
    if (CAN_SKIP) this.skipTimer ??= setTimeout(this.skipRows, SKIP_EVERY_MS);
    this.onChange();
  };

  /**
   * Waits for a frame only if there are new rows: at its end the browser notes their height, which a row needs before it
   * can be skipped. A frame that shows nothing new would hold up a message that comes right after it.
   */
  private readonly lookLate = () => {
    if (this.fresh.size > 0) requestAnimationFrame(this.look);
    else this.look();
  };

  /** Once laid out, a row keeps its height, so it needn't be laid out and painted while it is out of sight. */
  private readonly skipRows = () => {
    this.skipTimer = undefined;
    if (!this.scroll) return;
    const far = this.scroll.outside(this.laidOut, SKIP_BEYOND);
    for (const row of far) {
      row.style.contentVisibility = 'auto';
      this.laidOut.delete(row);
    }
  };
}
