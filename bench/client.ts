/** What the running client does for the account that has more of everything than anybody. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import type { BrowserContext, Page } from '@playwright/test';
import { build, type Rolldown } from 'vite';
import { LARGE_ACCOUNT } from '../service/seed/large.ts';
import { startTestService, type TestService } from '../service/testing/startTestService.ts';
import { drawnRows, watchRowDraws } from '../tests/pages/rowDraws.ts';
import { startBrowser } from './browser.ts';
import type { Figure } from './figures.ts';
import { HALLS, measureHalls, openChat } from './halls.ts';
import { countTimers, type Load, loadOf, tasksIn } from './load.ts';

/** By a file that only this part of the page needs. */
const parts = {
  'voice codec': 'benz-amr-recorder',
  'animation player': 'lottie-web',
  'animation decoder': 'src/cydecoration/playback/softwareDecoder',
  'image viewer': 'src/base/Messages/ImageViewer',
  'crop editor': 'react-avatar-editor',
  'lineup panel': 'src/hall/lineup/panel/HallMicLineupPanel',
  calls: 'src/rtc/p2p/session',
};
/** Comes as its package has it, beside the build. */
const ANIMATION_RUNTIME = 'vendor/libpag.min.js';

/**
 * The parts run in a fixed order on one service and mostly one page, and later ones use what
 * earlier ones leave: the login, an open chat, the scripts loaded so far. The short form lowers
 * only the repetitions and seconds, not the limits.
 */
export async function measureClient(short: boolean): Promise<[title: string, Figure[]][]> {
  const outDir = mkdtempSync(join(tmpdir(), 'corvale-bench-'));
  const { output } = (await build({
    root: resolve(import.meta.dirname, '..'),
    logLevel: 'error',
    build: { outDir, emptyOutDir: true },
  })) as Rolldown.RolldownOutput;
  // Serves the files of the build above, so what is measured is what the bundler put out, and the
  // chunk names in its output match the requested paths.
  const service = await startTestService({ large: true, page: { built: outDir } });
  const browser = await startBrowser();
  try {
    const context = await browser.newContext({ locale: 'zh-CN', viewport: { width: 1440, height: 900 } });
    // The compiler of this file calls it in functions that are sent into a page.
    await context.addInitScript('globalThis.__name = (made) => made');
    // Has to be added before a page is made: it must replace the timer functions before the
    // client's own scripts call them, and loadOf reads the set that it leaves on the window.
    await context.addInitScript(countTimers);
    // It would lie over the first group.
    await context.addInitScript(
      (uid) => localStorage.setItem(`zr-hall-chat-guide:${uid}`, 'dismissed'),
      LARGE_ACCOUNT.uid,
    );
    const page = await context.newPage();
    // Listening starts before the first visit, or the scripts of the login page would be missing
    // from the set.
    const scripts = watchScripts(page);
    // Also logs the context in. The pages that are opened in it later share its storage and start
    // at the list of chats.
    const login = await measureLogin(page, service, scripts);
    await openFirst(page);
    const late = Object.entries(parts).map(([name, file]) => [name, chunkOf(output, file)] as const);
    // The set keeps growing with the page, so it is read here, after one chat has been opened and
    // before the halls are visited, where some of these parts have their rightful first use.
    const early = [...late, ['animation runtime', ANIMATION_RUNTIME] as const].filter(([, file]) =>
      scripts.has(file),
    );
    const lazy = {
      name: 'parts loaded before their first use',
      value: early.length,
      limit: 0,
      note: early.map(([name]) => name).join(', '),
    };
    // A new page with its own set of scripts, so what the login page loaded isn't mixed in.
    const main = await measureMain(context, service);
    console.log('Client: logged in');
    const draws = await measureDraws(context, service);
    console.log('Client: rows counted');
    const rounds = await measureRounds(page, short ? 20 : 100);
    console.log('Client: conversations opened');
    // Before the many messages, which would keep the ends of these chats out of sight.
    const halls = await measureHalls(page, service, short ? 5 : 60);
    console.log('Client: halls visited');
    // The visit to the halls ends on the finance page, and the next part looks for its chat in the
    // list.
    await page.getByRole('button', { name: '消息' }).click();
    const messages = await measureMessages(page, service, short ? 10 : 60);
    return [
      ['Start', [login, main, largestPage(output), lazy]],
      ['Rows of the list that are drawn, with 1,000 conversations', draws],
      [`${short ? 20 : 100} conversations opened one after the other, twice`, rounds],
      [`20 messages a second over 20 groups for ${short ? 10 : 60} seconds, while the user writes`, messages],
      ...halls,
    ];
  } finally {
    await browser.close();
    await service.stop();
    rmSync(outDir, { recursive: true });
  }
}

/** Names of the script files that the page loads from now on. */
function watchScripts(page: Page): Set<string> {
  const scripts = new Set<string>();
  page.on('request', (request) => {
    // Without the leading slash a path has the form of the file names in the build's output:
    // "/assets/a.js" becomes "assets/a.js". A script that is asked for twice counts once.
    if (request.resourceType() === 'script') scripts.add(new URL(request.url()).pathname.slice(1));
  });
  return scripts;
}

async function measureLogin(
  page: Page,
  { address, password }: TestService,
  scripts: Set<string>,
): Promise<Figure> {
  await page.goto(address);
  await page.getByRole('tab', { name: '密码登录' }).click();
  await page.waitForLoadState('networkidle');
  // Taken once the network is idle and before the form is sent, so that nothing the logged-in
  // client loads is counted.
  const value = await sizeOf(address, scripts);
  await page.getByLabel('账号', { exact: true }).fill(LARGE_ACCOUNT.phone);
  await page.getByLabel('密码', { exact: true }).fill(password);
  await page.getByLabel('我已阅读并同意').check();
  await page.getByRole('button', { name: '登录', exact: true }).click();
  return { name: 'script loaded by the login page, compressed', value, limit: 260, unit: 'kB' };
}

/** Of somebody who is logged in already, as long as no chat is open. */
async function measureMain(context: BrowserContext, { address }: TestService): Promise<Figure> {
  const page = await context.newPage();
  const scripts = watchScripts(page);
  await page.goto(address);
  // A row in the list shows that the login was taken over and the main page is drawn. None is
  // clicked, as a chat would bring scripts of its own.
  await rows(page).first().waitFor();
  await page.waitForLoadState('networkidle');
  const value = await sizeOf(address, scripts);
  await page.close();
  return { name: 'script loaded by the main page, compressed', value, limit: 500, unit: 'kB' };
}

/** In kB. */
async function sizeOf(address: string, scripts: Set<string>): Promise<number> {
  // Each file is fetched again and compressed here, so the size doesn't depend on whether or how
  // the service compresses its answers. Files are compressed one by one, as they would travel.
  const sizes = [...scripts].map(async (name) => {
    const file = await (await fetch(`${address}/${name}`)).arrayBuffer();
    return gzipSync(file).length;
  });
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0) / 1000;
}

/** What a page that comes late brings with it, as far as the main page hasn't loaded it. */
function largestPage(output: Rolldown.RolldownOutput['output']): Figure {
  // Assets such as styles and images have no code or imports and are left out.
  const chunks = new Map(
    output.flatMap((one) => (one.type === 'chunk' ? [[one.fileName, one] as const] : [])),
  );
  // Collects a chunk and everything it imports statically, directly or through others. The one set
  // is handed down through the calls; it is the result and also ends the recursion where chunks
  // import each other. Chunks that are only imported dynamically are not followed, as they aren't
  // loaded along with it.
  const needed = (name: string, known = new Set<string>()): Set<string> => {
    if (known.has(name)) return known;
    known.add(name);
    for (const other of chunks.get(name)?.imports ?? []) needed(other, known);
    return known;
  };
  // What somebody who is logged in has loaded already: the chunk with this module and its static
  // imports.
  const main = needed(chunkOf(output, 'src/app/loggedIn'));
  const pages = [...chunks.values()].filter(({ isDynamicEntry }) => isDynamicEntry);
  const sizes = pages.map(({ fileName, name }) => {
    // A page of 40 kB that imports a shared chunk of 30 kB and one of 200 kB from the main page
    // counts as 70 kB. If another late page imports the same 30 kB, they count there too, since
    // either may be opened first.
    const own = [...needed(fileName)].filter((other) => !main.has(other));
    return {
      name,
      size: own.reduce((sum, other) => sum + gzipSync(chunks.get(other)!.code).length, 0) / 1000,
    };
  });
  // Without a starting value this throws when the build has no dynamic entries, so an empty list
  // can't pass as a small one.
  const { name, size } = sizes.reduce((most, one) => (one.size > most.size ? one : most));
  return {
    name: 'script of the largest page that comes late',
    value: size,
    limit: 150,
    unit: 'kB',
    note: name,
  };
}

function chunkOf(output: Rolldown.RolldownOutput['output'], file: string): string {
  const chunk = output.find((one) => one.type === 'chunk' && one.moduleIds.some((id) => id.includes(file)));
  // A module that was moved or renamed stops the run here. Otherwise its old name would match no
  // loaded script and the check for early parts would pass without checking anything.
  if (!chunk) throw new Error(`The build holds no ${file}`);
  return chunk.fileName;
}

/**
 * A locator is looked up anew at each use, so an index means the place in the list at that moment.
 */
const rows = (page: Page) => page.locator('.zr-conversationlist-item');

/**
 * Waits for the network as well, so scripts that the first chat loads are in the set before it is
 * examined.
 */
async function openFirst(page: Page): Promise<void> {
  await openRow(page, 0);
  await page.waitForLoadState('networkidle');
}

async function openRow(page: Page, index: number): Promise<void> {
  const row = rows(page).nth(index);
  // Far rows get their contents when they come near.
  await row.scrollIntoViewIfNeeded();
  const name = await row.locator('.zr-conversationlist-title').textContent();
  await row.click();
  // The header is awaited first. The messages of the chat that was open before would satisfy the
  // next line at once.
  await page.locator('.zr-chat-conversation-header-name').getByText(name!, { exact: true }).waitFor();
  await page.locator('.zr-message-text-content').last().waitFor();
}

/**
 * Uses a page of its own, loaded with the row watch in place. The limits need each reading to hold
 * just the rows drawn since the reading before.
 */
async function measureDraws(context: BrowserContext, { address, control }: TestService): Promise<Figure[]> {
  const page = await context.newPage();
  await watchRowDraws(page);
  await page.goto(address);
  await openFirst(page);
  // All that are in sight, so the count does count.
  if ((await drawnRows(page)).length < 10) throw new Error('The drawn rows are not counted');

  // Two rows have a reason to be drawn again: that of the chat being left and that of the one
  // being opened.
  await openRow(page, 3);
  // What a hall tells of itself comes a little later.
  await wait(2000);
  const opened = await drawnRows(page);

  control.sendMessage('u_c0010', 'g_900009', 2, '在吗');
  // Once the text stands in the list, the row has been drawn and the next reading includes it.
  await rows(page).filter({ hasText: '在吗' }).waitFor();
  const received = await drawnRows(page);
  await page.close();
  return [
    { name: 'a conversation is opened', value: opened.length, limit: 2, note: opened.join(', ') },
    { name: 'a message comes to another one', value: received.length, limit: 1, note: received.join(', ') },
  ];
}

/** What the page holds on to after the same conversations have been opened once more. */
async function measureRounds(page: Page, count: number): Promise<Figure[]> {
  const cdp = await page.context().newCDPSession(page);
  await cdp.send('Performance.enable');
  const round = async () => {
    // Groups and people, where the two meet in the list: it lets go of far rows only when it has drawn many.
    for (let index = 0; index < count; index += 1) await openRow(page, 200 - count + index * 2);
    // Each round ends in the same chat, so the two readings differ by what was kept and not by
    // what is open.
    await openFirst(page);
    return loadOf(page, cdp);
  };
  // The elements are awaited in turn, so the second round starts when the first has been read. The
  // first fills caches that may rightly stay; only growth after it counts.
  const [first, second] = [await round(), await round()];
  // Fewer than before counts as none: 120 and then 118 gives 0, while the note still shows both
  // numbers.
  const more = (name: keyof Load) => Math.max(0, second[name] - first[name]);
  const note = (name: keyof Load) => `${first[name]}, then ${second[name]}`;
  return [
    {
      name: 'heap after the second round, to that after the first',
      value: second.heap / first.heap,
      limit: 1.1,
      note: `${first.heap.toFixed(1)} MiB, then ${second.heap.toFixed(1)} MiB`,
    },
    { name: 'more listeners', value: more('listeners'), limit: 0, note: note('listeners') },
    { name: 'more timers', value: more('timers'), limit: 0, note: note('timers') },
  ];
}

async function measureMessages(page: Page, { control }: TestService, seconds: number): Promise<Figure[]> {
  // One of the groups is open, the others are in the list.
  await openChat(page, HALLS[0]!);
  const box = page.getByPlaceholder('请输入消息');
  await box.click();
  await page.locator('.zr-hall-lineup-entry').last().waitFor();
  await page.waitForLoadState('networkidle');
  // Entries of this type last until the next paint after the key. Keys quicker than 16 ms aren't
  // reported, so an empty list means that all were quick.
  await page.evaluate(() => {
    const keys: number[] = [];
    Object.assign(window, { slowKeys: keys });
    new PerformanceObserver((list) => {
      for (const { duration, name } of list.getEntries()) if (name === 'keydown') keys.push(duration);
    }).observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
  });

  const start = Date.now();
  let sent = 0;
  const sending = setInterval(() => {
    // Sends whatever is due by the clock, one for every 50 ms, and not one for each tick. If the
    // timer comes 200 ms late, four messages go out at once and the rate stays at 20 a second.
    for (; sent < (Date.now() - start) / 50; sent += 1) {
      // Goes round the groups 1 to 20. Message 0 is for group 1: "00001" gives the group g_900001
      // and, without its first digit, the sender u_c0001.
      const group = (sent % 20) + 1;
      const number = String(group).padStart(5, '0');
      control.sendMessage(
        `u_c${number.slice(1)}`,
        `g_9${number}`,
        2,
        `第 ${sent} 条，写得长一点，像平常一样。`,
      );
    }
  }, 10);
  const tasks = await tasksIn(page, async () => {
    while (Date.now() - start < seconds * 1000) {
      // The 16 characters with their delays take about 1.3 seconds, and the time is only checked
      // between sentences, so the typing may run a little past the end. The messages go on until
      // it has stopped.
      await box.pressSequentially('zhe yang xie zhe', { delay: 80 });
      await box.press('Enter');
    }
  });
  clearInterval(sending);

  const keys = await page.evaluate(() => (window as unknown as { slowKeys: number[] }).slowKeys);
  // The 0 keeps the maximum of an empty list from being minus infinity.
  return [tasks, { name: 'slowest key, until it shows', value: Math.max(0, ...keys), limit: 50, unit: 'ms' }];
}
