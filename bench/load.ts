/** What a page holds on to, and how long its tasks take. */
import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Page } from '@playwright/test';
import { type Figure, short } from './figures.ts';

/**
 * The heap is in MiB, the others are plain counts.
 */
export interface Load {
  heap: number;
  listeners: number;
  timers: number;
}

/**
 * Needs a session on which the Performance domain is enabled and a page in which countTimers ran
 * before its scripts; without that there is no runningTimers to read. Takes at least three
 * seconds.
 */
export async function loadOf(page: Page, cdp: CDPSession): Promise<Load> {
  // Whatever ends by itself soon has ended.
  await wait(3000);
  // What one collection leaves behind may be freed by the next. The metrics are read afterwards,
  // so garbage isn't taken for something the page holds on to.
  for (let times = 0; times < 3; times += 1) await cdp.send('HeapProfiler.collectGarbage');
  const { metrics } = await cdp.send('Performance.getMetrics');
  const metric = (name: string) => metrics.find((one) => one.name === name)!.value;
  return {
    heap: metric('JSHeapUsedSize') / 2 ** 20,
    listeners: metric('JSEventListeners'),
    timers: await page.evaluate(
      () => (window as unknown as { runningTimers: Set<number> }).runningTimers.size,
    ),
  };
}

/** Runs in the page: keeps the timers that are set and haven't run out. */
export function countTimers(): void {
  const running = new Set<number>();
  // The browser's own functions are kept before they are replaced below; the replacements call
  // these and would otherwise call themselves.
  const { setTimeout, setInterval, clearTimeout, clearInterval } = window;
  const start = (handler: TimerHandler, ms?: number, ...values: unknown[]) => {
    const timer = setTimeout(() => {
      // Taken out before the handler runs, so a handler that throws doesn't leave its timer in the
      // set.
      running.delete(timer);
      if (typeof handler === 'function') handler(...values);
    }, ms);
    running.add(timer);
    return timer;
  };
  const repeat = (handler: TimerHandler, ms?: number, ...values: unknown[]) => {
    const timer = setInterval(handler, ms, ...values);
    // An interval doesn't run out, so it stays in the set until it is cleared.
    running.add(timer);
    return timer;
  };
  // One set serves both kinds, since timeouts and intervals share their ids in a browser.
  const end = (clear: (timer?: number) => void) => (timer?: number) => {
    if (timer !== undefined) running.delete(timer);
    clear(timer);
  };
  Object.assign(window, {
    runningTimers: running,
    setTimeout: start,
    setInterval: repeat,
    clearTimeout: end(clearTimeout),
    clearInterval: end(clearInterval),
  });
}

/** Counts what would make the page stutter while something is done. */
export async function tasksIn(page: Page, work: () => Promise<unknown>): Promise<Figure> {
  // Each call starts a fresh list and an observer that fills it, so tasks from an earlier call
  // aren't counted again. The browser itself reports only tasks of 50 ms or more.
  await page.evaluate(() => {
    const tasks: number[] = [];
    Object.assign(window, { longTasks: tasks });
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) tasks.push(duration);
    }).observe({ type: 'longtask' });
  });
  await work();
  const tasks = await page.evaluate(() => (window as unknown as { longTasks: number[] }).longTasks);
  const note = tasks.length ? `the longest ${short(Math.max(...tasks))} ms` : '';
  return { name: 'tasks over 50 ms', value: tasks.length, limit: 0, note };
}
