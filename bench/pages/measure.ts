/** Measures whatever page it is loaded into. Knows nothing of its rows: it finds a message by its text. */
import { type Line, line, lines } from './lines';

/** What a page offers to be measured. */
export interface Bench {
  /** Shows the first lines of a conversation, scrolled to the newest; none closes it. */
  open(count: number, seed: number): void;
  /** Adds a line to the open conversation and stays at its end. */
  append(line: Line): void;
  scroller(): HTMLElement;
  /** Not timed: brings the data to where a running client would have them. */
  prepare?(count: number, seed: number): Promise<void>;
}

const measures = { shown, opening, append, burst, scroll, heap };

declare global {
  interface Window {
    bench: Bench;
    measures: typeof measures;
  }
}

window.measures = measures;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const settle = () => wait(250);
const frame = () => new Promise<number>(requestAnimationFrame);

/** The element that holds this text, sought from the end of the list backwards: the newest message is last. */
function find(text: string, within = 200): HTMLElement | null {
  const root = window.bench.scroller() ?? document.body;
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  let last: Node = root;
  while (last.lastChild) last = last.lastChild;
  walker.currentNode = last;
  let node = last.nodeType === Node.TEXT_NODE ? last : walker.previousNode();
  for (let left = within; node && left > 0; left -= 1) {
    if (node.nodeValue?.includes(text)) return node.parentElement;
    node = walker.previousNode();
  }
  return null;
}

/**
 * Milliseconds from the call until the frame in which the text is first painted in the window is presented.
 * Its element is marked for Element Timing right after it enters the document, so before any paint.
 */
function shown(text: string, call: () => void): Promise<number> {
  return new Promise((resolve, reject) => {
    let marked: HTMLElement | null = null;
    const mark = () => {
      // Rows may be drawn anew before they are painted.
      if (marked?.isConnected) return;
      marked = find(text);
      let element = marked;
      for (let level = 0; level < 3 && element; level += 1) {
        element.setAttribute('elementtiming', 'newest');
        element = element.parentElement;
      }
    };
    const finder = new MutationObserver(mark);
    const observer = new PerformanceObserver((list) => {
      const entries = list.getEntries() as (PerformanceEntry & {
        identifier: string;
        renderTime: number;
        presentationTime?: number;
      })[];
      const entry = entries.find(
        ({ identifier, renderTime }) => identifier === 'newest' && renderTime >= start,
      );
      if (!entry) return;
      end();
      resolve((entry.presentationTime || entry.renderTime) - start);
    });
    const late = setTimeout(() => {
      end();
      reject(new Error(`Not painted: ${text}`));
    }, 20_000);
    const end = () => {
      clearTimeout(late);
      finder.disconnect();
      observer.disconnect();
      for (const one of document.querySelectorAll('[elementtiming]')) one.removeAttribute('elementtiming');
    };
    finder.observe(document.body, { childList: true, subtree: true, characterData: true });
    observer.observe({ type: 'element' });
    const start = performance.now();
    call();
  });
}

async function open(count: number, seed: number): Promise<number> {
  const last = lines(count, seed).at(-1)!;
  await window.bench.prepare?.(count, seed);
  await settle();
  return shown(last.text, () => window.bench.open(count, seed));
}

/** The first opening in a new page, whose code isn't compiled and whose fonts aren't found yet, then one more. */
async function opening(count: number): Promise<{ first: number; open: number }> {
  await settle();
  const first = await open(30, 1);
  await settle();
  window.bench.open(0, 1);
  await settle();
  return { first, open: await open(count, 2) };
}

/** The middle one of several messages, each added to a conversation at rest. */
async function append(count: number, times: number): Promise<number> {
  const all: number[] = [];
  for (let index = count; index < count + times; index += 1) {
    await settle();
    const added = line(index, 2);
    all.push(await shown(added.text, () => window.bench.append(added)));
  }
  return all.sort((a, b) => a - b)[times >> 1]!;
}

/** One message every `gap` ms, whether or not the last one has been drawn. */
async function burst(from: number, count: number, gap: number): Promise<{ long: number; until: number }> {
  await settle();
  const list = Array.from({ length: count }, (_, index) => line(from + index, 2));
  let long = 0;
  const observer = new PerformanceObserver((tasks) => {
    for (const { duration } of tasks.getEntries()) long += duration;
  });
  observer.observe({ type: 'longtask' });
  const until = await shown(list.at(-1)!.text, () => {
    const start = performance.now();
    let sent = 0;
    const tick = () => {
      while (sent < count && performance.now() - start >= sent * gap) {
        window.bench.append(list[sent]!);
        sent += 1;
      }
      if (sent < count) setTimeout(tick, 1);
    };
    tick();
  });
  await settle();
  observer.disconnect();
  return { long, until };
}

/** From the newest message to the oldest in `steps` jumps, one a frame. */
async function scroll(steps: number): Promise<{ late: number; total: number }> {
  await settle();
  const list = window.bench.scroller();
  const gaps: number[] = [];
  await frame();
  const start = await frame();
  let last = start;
  for (let step = 1; step <= steps; step += 1) {
    list.scrollTop = (list.scrollHeight - list.clientHeight) * (1 - step / steps);
    const now = await frame();
    gaps.push(now - last);
    last = now;
  }
  await settle();
  const oldest = find(lines(1000, 2)[0]!.text, Number.POSITIVE_INFINITY)?.getBoundingClientRect();
  if (!oldest || oldest.bottom < 0 || oldest.top > innerHeight) {
    throw new Error('The oldest message is not in sight after scrolling');
  }
  return { late: gaps.filter((gap) => gap > 20).length, total: last - start };
}

/** In MiB, and without most of what the elements of the document take. */
async function heap(): Promise<{ heap: number; nodes: number }> {
  await settle();
  for (let times = 0; times < 3; times += 1) {
    gc!();
    await wait(50);
  }
  const { memory } = performance as Performance & { memory: { usedJSHeapSize: number } };
  return { heap: memory.usedJSHeapSize / 2 ** 20, nodes: document.querySelectorAll('*').length };
}
