import { acquirePlaybackSlot } from './slots';

const MOST_DRAWINGS = 8;
const TIME_BUDGET = 4;

interface Entry {
  period: number;
  nextAt: number;
  draw: (time: number) => void;
  release: () => void;
}

/**
 * Moves the bubbles of the whole page, a few in each frame, so that the chat keeps its pace. Times are those
 * of `performance.now`.
 */
class BubbleFrameScheduler {
  /** Whoever was drawn goes to the end, so those who had no turn come first. */
  private readonly entries = new Set<Entry>();
  private frame = 0;
  private timer?: ReturnType<typeof setTimeout>;

  /** Calls `draw` so many times a second until the returned function is called. Nothing when too many move. */
  add(fps: number, draw: Entry['draw']): (() => void) | undefined {
    const release = acquirePlaybackSlot('bubble');
    if (!release) return undefined;
    const entry: Entry = { period: 1000 / fps, nextAt: performance.now(), draw, release };
    this.entries.add(entry);
    this.schedule();
    return () => this.remove(entry);
  }

  private remove(entry: Entry): void {
    if (!this.entries.delete(entry)) return;
    entry.release();
    this.schedule();
  }

  private schedule(): void {
    clearTimeout(this.timer);
    if (this.entries.size === 0) {
      cancelAnimationFrame(this.frame);
      this.frame = 0;
    }
    if (this.entries.size === 0 || this.frame) return;
    const wait = Math.min(...Array.from(this.entries, ({ nextAt }) => nextAt)) - performance.now();
    if (wait > 0) this.timer = setTimeout(this.request, wait);
    else this.request();
  }

  private readonly request = () => {
    this.frame = requestAnimationFrame(this.run);
  };

  private readonly run = (time: number) => {
    // A busy page comes here late, and would else draw next to nothing.
    const begunAt = performance.now();
    let drawn = 0;
    for (const entry of [...this.entries]) {
      // An earlier drawing may have removed it.
      if (entry.nextAt > time || !this.entries.delete(entry)) continue;
      this.entries.add(entry);
      entry.nextAt += (Math.floor((time - entry.nextAt) / entry.period) + 1) * entry.period;
      try {
        entry.draw(time);
      } catch {
        this.remove(entry);
      }
      drawn += 1;
      if (drawn === MOST_DRAWINGS || performance.now() - begunAt >= TIME_BUDGET) break;
    }
    this.frame = 0;
    this.schedule();
  };
}

export const bubbleFrameScheduler = new BubbleFrameScheduler();
