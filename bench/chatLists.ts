/** How fast a conversation is drawn, beside the same rows from plain DOM calls measured in the same run. */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import react from '@vitejs/plugin-react';
import { build, preview } from 'vite';
import { decorationShop } from '../service/decorations/catalog.ts';
import { startBrowser } from './browser.ts';
import { type Figure, median, short } from './figures.ts';
import { quiet } from './quiet.ts';

/**
 * The names are keys as well as headings: results are collected under them, and 'floor', 'Corvale'
 * and 'everybody decorated' are looked up again by these words. 'floor, skipping' has no limit and
 * appears in the printed table only.
 */
const pages = [
  { name: 'floor', path: 'floor.html' },
  { name: 'floor, skipping', path: 'floor.html?skip' },
  { name: 'Corvale', path: 'corvale.html' },
  { name: 'everybody decorated', path: 'corvale.html?worn' },
];
/** How much longer it may take when everybody has a role and wears a bubble. */
const DECORATED = 1.25;

/**
 * The texts head the rows of the printed table. Only the measures with an entry in limits, and
 * burstLong, also become figures that can be over a limit.
 */
const measures = {
  first: 'first conversation in a new page, ms',
  open30: 'open a conversation of 30, ms',
  open300: '300 rows loaded, ms',
  open1000: '1,000 rows loaded, ms',
  append: 'one more message under 300, ms',
  burstBusy: '50 messages, one each 10 ms: busy time, ms',
  burstLong: '50 messages: long tasks, ms',
  burstUntil: '50 messages: until the last is seen, ms',
  scrollLate: '1,000 rows scrolled: frames over 20 ms, of 60',
  scrollBusy: '1,000 rows scrolled: busy time, ms',
  heap: 'heap with 1,000 rows, MiB',
  nodes: 'elements with 1,000 rows',
};
type Measure = keyof typeof measures;

/** As multiples of the floor. */
const limits: Partial<Record<Measure, number>> = {
  open30: 1.6,
  open300: 1.4,
  open1000: 1.2,
  append: 1.6,
  burstBusy: 2.5,
};

/**
 * Partial, as one measurement opens one number of rows and fills only the measures that belong to
 * it.
 */
type Found = Partial<Record<Measure, number>>;

/**
 * Builds the pages once, then measures each page with 30, 300 and 1,000 rows in every run, and
 * makes figures from the medians of all runs.
 */
export async function measureChatLists(runs: number, waitForRest: boolean): Promise<Figure[]> {
  const outDir = mkdtempSync(join(tmpdir(), 'corvale-bench-'));
  const root = join(import.meta.dirname, 'pages');
  await build({
    configFile: false,
    root,
    publicDir: join(root, '../../public'),
    logLevel: 'error',
    plugins: [react()],
    build: {
      outDir,
      target: 'chrome120',
      rollupOptions: { input: ['floor.html', 'corvale.html'].map((page) => join(root, page)) },
    },
  });
  // The sample bubble goes into the folder that the preview serves, so it has to lie there before
  // the first page is opened.
  wearBubbles(outDir);
  const server = await preview({
    configFile: false,
    root,
    logLevel: 'error',
    build: { outDir },
    preview: {
      port: 0,
      // Both together give the page clocks that aren't rounded.
      headers: {
        'Cross-Origin-Opener-Policy': 'same-origin',
        'Cross-Origin-Embedder-Policy': 'require-corp',
      },
    },
  });
  // With port 0 the address is known only once the server listens. It ends in a slash, so the
  // paths of the pages are simply put behind it.
  const base = server.resolvedUrls!.local[0]!;

  const all = new Map<string, Found[]>(pages.map(({ name }) => [name, []]));
  let unquiet = 0;
  for (let run = 0; run < runs; run += 1) {
    for (const count of [30, 300, 1000]) {
      // A different one first each time.
      for (const index of pages.keys()) {
        // Run 0 takes the pages in the order 0, 1, 2, 3, run 1 in the order 1, 2, 3, 0. After four
        // runs each page has stood once at each place.
        const { name, path } = pages[(index + run) % pages.length]!;
        // A measurement on a busy machine is taken and kept all the same; the count only leads to
        // the message at the end.
        if (waitForRest && !(await quiet())) unquiet += 1;
        all.get(name)!.push(await measurePage(base + path, count));
      }
    }
    console.log(`Chat lists: run ${run + 1} of ${runs}`);
  }
  await server.close();
  rmSync(outDir, { recursive: true });
  if (unquiet) console.log(`The machine didn't come to rest before ${unquiet} measurements: repeat them.`);

  // A result without this measure adds nothing, while a measured 0 stays in, since ?? replaces
  // only what is missing. So the median is taken over one value from each run.
  const value = (name: string, measure: Measure) =>
    median(all.get(name)!.flatMap((found) => found[measure] ?? []));
  printAll(value);
  // The factor raises the limits that are multiples of the floor: with 1.25, the 1.2 for 1,000
  // rows becomes 1.5.
  const figuresOf = (page: string, factor: number): Figure[] => {
    const nameOf = (measure: Measure) =>
      measures[measure].replace(/, ms$/, '') + (factor > 1 ? `, ${page}` : '');
    const figures = Object.entries(limits).map(([key, limit]) => {
      const measure = key as Measure;
      // The quotient of two medians, not the median of quotients: 30 ms against a floor of 20 ms
      // gives 1.5.
      const [ours, floor] = [value(page, measure), value('floor', measure)];
      return { name: nameOf(measure), value: ours / floor, limit: limit * factor };
    });
    // Stays in ms and is held to 0 whatever the factor, as a floor without long tasks would make
    // the quotient divide by zero.
    const long = { name: nameOf('burstLong'), value: value(page, 'burstLong'), limit: 0, unit: 'ms' };
    return [...figures, long];
  };
  return [...figuresOf('Corvale', 1), ...figuresOf('everybody decorated', DECORATED)];
}

/** One of the sample bubbles, where the page looks for it. */
function wearBubbles(outDir: string): void {
  const { releases, files } = decorationShop();
  const release = releases.get('lamp-1')!;
  writeFileSync(join(outDir, 'bubble.json'), JSON.stringify(release));
  for (const { asset_id, url } of release.assets) {
    // Without its query the address is the path of the file below the served folder.
    const path = join(outDir, url.split('?')[0]!);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, files.get(asset_id)!.bytes);
  }
}

/**
 * Each measurement gets a browser of its own, so nothing that an earlier page loaded or compiled
 * makes this one faster.
 */
async function measurePage(address: string, count: number): Promise<Found> {
  const browser = await startBrowser();
  try {
    const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
    // Never resolves. The first error in the page rejects it, and the race below then ends the
    // measurement instead of waiting for a page that is broken.
    const broken = new Promise<never>((_, reject) => {
      page.on('pageerror', reject);
    });
    // An error may come while the page still loads, before the race listens; unhandled, it would
    // end the process. The race sees the rejection nevertheless.
    broken.catch(() => {});
    await page.goto(address);
    await page.waitForFunction(() => !!window.bench);
    const cdp = await page.context().newCDPSession(page);
    await cdp.send('Performance.enable');
    // The browser adds this up in seconds since the metrics were enabled, so only the difference
    // of two readings, in ms here, says anything.
    const busy = async () => {
      const { metrics } = await cdp.send('Performance.getMetrics');
      return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
    };
    const measure = async (): Promise<Found> => {
      const { first, open } = await page.evaluate((rows) => window.measures.opening(rows), count);
      // The opening tells its first time for the other counts too, but only the one with 30 rows
      // is kept, so that one median doesn't mix three sizes.
      if (count === 30) return { first, open30: open };
      if (count === 300) {
        // The 305 handed to the burst is the 300 rows and these 5 together: they change together.
        const append = await page.evaluate(() => window.measures.append(300, 5));
        const before = await busy();
        const { long, until } = await page.evaluate(() => window.measures.burst(305, 50, 10));
        const burstBusy = (await busy()) - before;
        return { open300: open, append, burstBusy, burstLong: long, burstUntil: until };
      }
      // Read before the scrolling, whose own traces would otherwise be counted with the rows.
      const { heap, nodes } = await page.evaluate(() => window.measures.heap());
      const before = await busy();
      const { late } = await page.evaluate(() => window.measures.scroll(60));
      return { open1000: open, heap, nodes, scrollLate: late, scrollBusy: (await busy()) - before };
    };
    // The await matters: without it the finally block would close the browser while the
    // measurement is still running.
    return await Promise.race([broken, measure()]);
  } finally {
    await browser.close();
  }
}

function printAll(value: (name: string, measure: Measure) => number): void {
  console.log('\nChat lists, the middle of all runs');
  // The widths are fixed, so a measure's name longer than 48 characters or a page's name longer
  // than 20 would push its row out of line.
  const row = (name: string, cells: string[]) =>
    console.log(`  ${name.padEnd(48)}${cells.map((cell) => cell.padStart(20)).join('')}`);
  row(
    '',
    pages.map(({ name }) => name),
  );
  for (const [measure, name] of Object.entries(measures)) {
    row(
      name,
      pages.map((page) => short(value(page.name, measure as Measure))),
    );
  }
}
