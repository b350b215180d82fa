/** What the halls cost: the large account runs ten of them, with a year of hours and payments behind them. */
import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Page } from '@playwright/test';
import { build, type Rolldown } from 'vite';
import type { TestService } from '../service/testing/startTestService.ts';
import { ElementID } from '../src/base/Messages/styleNames.ts';
import { chat } from '../tests/chat.ts';
import { type Figure, median, short } from './figures.ts';
import { loadOf, tasksIn } from './load.ts';

/**
 * The names as the list shows them, 1 to 10; the ordinary groups below are 21 to 30. The number in
 * the name is also the end of the group's number, which is how messages and requests find the same
 * group.
 */
export const HALLS = Array.from({ length: 10 }, (_, index) => `小群 ${index + 1}`);
const GROUPS = HALLS.map((_, index) => `小群 ${index + 21}`);

/**
 * Needs a page that is logged in and shows the list of chats, and leaves it on the finance page.
 * The page must not be reloaded in between, or the timing script and the object it works with
 * would be gone.
 */
export async function measureHalls(
  page: Page,
  { address, control }: TestService,
  seconds: number,
): Promise<[title: string, Figure[]][]> {
  const cdp = await page.context().newCDPSession(page);
  await cdp.send('Performance.enable');
  await page.addScriptTag({ content: await paintTimer() });
  await page.evaluate((id) => {
    // What the list of chats says of the last message is no message.
    const nothing = document.createElement('div');
    // The client is already running, so nothing has to be opened or appended by this object. The
    // list is looked up at each call because another chat may bring another element; with no chat
    // open, an empty element stands in.
    window.bench = { open() {}, append() {}, scroller: () => document.getElementById(id) ?? nothing };
  }, ElementID.messages);
  const idle = await measureIdle(page, cdp, seconds);
  // Sends every chat a last message with its own name in it, before the switching waits for just
  // that text. For "小群 21" the part after the third character is "21", which gives g_900021 and
  // the sender u_c0021.
  for (const name of [...HALLS, ...GROUPS]) {
    const number = name.slice(3).padStart(5, '0');
    control.sendMessage(`u_c${number.slice(1)}`, `g_9${number}`, 2, newest(name));
  }
  const switching = await measureSwitching(page, cdp);
  // The same token that the page uses; the requests made outside the browser send it as a header.
  const token = await page.evaluate(() => localStorage.getItem('token')!);
  const answers = await measureAnswers(address, token);
  // Comes last, as it leaves the list of chats that the parts before it click in.
  const pages = await measurePages(page);
  return [
    [`A hall with a full round, ${seconds} seconds at rest`, idle],
    ['Ten halls opened one after the other, twice', switching],
    ['A year of facts and settlements', [...answers, ...pages]],
  ];
}

const newest = (name: string) => `${name} 到此为止`;

/** What times the chat lists, for a page that is already running. */
async function paintTimer(): Promise<string> {
  // Nothing is written to disk: the code is taken from the result, which is an array because
  // formats are given. As one self-running function it can be put into a page as a plain script.
  const [bundle] = (await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      lib: { entry: new URL('pages/measure.ts', import.meta.url).pathname, formats: ['iife'], name: 'timer' },
    },
  })) as Rolldown.RolldownOutput[];
  return bundle!.output[0].code;
}

export async function openChat(page: Page, name: string): Promise<void> {
  await chat(page, name).click();
  // Has to come before the wait for messages, which those of the previous chat would fulfil. A
  // chat without any text message would let that wait run out.
  await page.locator('.zr-chat-conversation-header-name').getByText(name, { exact: true }).waitFor();
  await page.locator('.zr-message-text-content').last().waitFor();
}

async function measureIdle(page: Page, cdp: CDPSession, seconds: number): Promise<Figure[]> {
  // What comes with the first visit to a hall, as its scripts do, stays for the next one.
  await openChat(page, HALLS[0]!);
  await wait(2000);
  await openChat(page, GROUPS[0]!);
  // Read with an ordinary group open, and again later with the same group open, so the difference
  // is what the hall in between has left behind.
  const before = await loadOf(page, cdp);
  await openChat(page, HALLS[0]!);
  await page.locator('.zr-hall-lineup-entry').last().waitFor();
  await page.waitForLoadState('networkidle');
  // The drawing and loading on arrival should be over before the seconds at rest begin.
  await wait(3000);
  // The browser gives running totals in seconds; this adds up three of them in ms. Only the
  // difference of two calls is used, and painting is not part of it.
  const work = async () => {
    const { metrics } = await cdp.send('Performance.getMetrics');
    const parts = ['ScriptDuration', 'RecalcStyleDuration', 'LayoutDuration'];
    return metrics
      .filter(({ name }) => parts.includes(name))
      .reduce((sum, { value }) => sum + value * 1000, 0);
  };
  const start = await work();
  const tasks = await tasksIn(page, () => wait(seconds * 1000));
  // Read before the hall is left, so the work of switching chats isn't taken for work at rest. 240
  // ms in 60 seconds make 4 ms a second, under the limit of 5.
  const spent = (await work()) - start;
  await openChat(page, GROUPS[0]!);
  const after = await loadOf(page, cdp);
  return [
    { name: 'script, style and layout in a second', value: spent / seconds, limit: 5, unit: 'ms' },
    tasks,
    left('listeners', before.listeners, after.listeners),
    left('timers', before.timers, after.timers),
  ];
}

/**
 * Fewer than before counts as 0, and the note keeps both numbers.
 */
const left = (what: string, before: number, after: number): Figure => ({
  name: `${what} left after leaving it`,
  value: Math.max(0, after - before),
  limit: 0,
  note: `${before}, then ${after}`,
});

/** Halls and ordinary groups by turns, so that both meet the same machine. */
async function measureSwitching(page: Page, cdp: CDPSession): Promise<Figure[]> {
  const opened = async (name: string) => {
    // Brings the row into sight beforehand, so the scrolling isn't part of the time.
    await chat(page, name).scrollIntoViewIfNeeded();
    const handle = await chat(page, name).elementHandle();
    // The click is handed over as a function and made inside the page, so the way from this
    // process to the browser isn't timed. The text occurs in one chat only and can't be found in
    // the one being left.
    const time = await handle!.evaluate(
      (element, text) => window.measures.shown(text, () => (element as HTMLElement).click()),
      newest(name),
    );
    // Whatever follows the messages belongs to this chat.
    await wait(500);
    return time;
  };
  const times = { halls: [] as number[], groups: [] as number[] };
  const heaps: number[] = [];
  for (let round = 0; round < 2; round += 1) {
    for (const [index, hall] of HALLS.entries()) {
      times.halls.push(await opened(hall));
      times.groups.push(await opened(GROUPS[index]!));
    }
    // Both rounds end in the same ordinary group, so the two heaps are read with the same chat
    // open.
    heaps.push((await loadOf(page, cdp)).heap);
  }
  // Each median is over 20 openings, ten chats in two rounds. 110 ms against 100 ms gives 1.1,
  // which is within the limit of 1.15.
  const [hall, group] = [median(times.halls), median(times.groups)];
  return [
    {
      name: 'heap after the second round, to that after the first',
      value: heaps[1]! / heaps[0]!,
      limit: 1.1,
      note: heaps.map((heap) => `${heap.toFixed(1)} MiB`).join(', then '),
    },
    {
      name: 'until the newest message is painted, to that of an ordinary group',
      value: hall / group,
      limit: 1.15,
      note: `${short(hall)} ms to ${short(group)} ms`,
    },
  ];
}

const DAY = 86_400_000;

/** Of each page of the data centre and of finance, asked for all that there is. */
async function measureAnswers(address: string, token: string): Promise<Figure[]> {
  // A date in UTC, as many days back as asked for; a negative number lies ahead. So the end at
  // day(-1) is the start of tomorrow and today is included.
  const day = (ago: number) => new Date(Date.now() - ago * DAY).toISOString().slice(0, 10);
  const times = new URLSearchParams({ start_at: `${day(365)}T00:00Z`, end_at: `${day(-1)}T00:00Z` });
  // Gives g_900001 to g_900010, the same halls that are opened in the page.
  const halls = HALLS.map((_, index) => `g_9${String(index + 1).padStart(5, '0')}`);
  const facts = `data-center/groups/${halls[0]}`;
  const year = `start_date=${day(360)}&end_date=${day(0)}&granularity=day&scope=all&page=1&limit=20`;
  const paths = {
    summaries: `${facts}/summaries?scope=all&${times}&page=1&limit=10`,
    'daily details': `${facts}/daily-details?scope=all&${times}&page=1&limit=10`,
    records: `${facts}/records?scope=all&${times}&limit=50`,
    'report of a hall': `finance/report?group_nos=${halls[0]}&${year}`,
    'report of all halls': `finance/report?group_nos=${halls.join(',')}&${year}`,
    'settlement overview': `finance/settlements/overview?group_nos=${halls.join(',')}&cycle=daily&at=${day(1)}T04:00Z&scope=all&periods=6`,
  };
  const figures: Figure[] = [];
  for (const [name, path] of Object.entries(paths)) {
    const found: number[] = [];
    // One request after the other, so they don't slow each other down. The median of five leaves a
    // single slow answer, such as the first, without effect.
    for (let time = 0; time < 5; time += 1) {
      const start = performance.now();
      const answer = await fetch(`${address}/api/v1/hall/${path}`, { headers: { token } });
      // The body is read before the status is checked, so that its text can go into the error;
      // reading it is also part of the measured time.
      const body = await answer.text();
      if (!answer.ok) throw new Error(`${path}: ${body}`);
      found.push(performance.now() - start);
    }
    figures.push({ name: `answer: ${name}`, value: median(found), limit: 100, unit: 'ms' });
  }
  return figures;
}

async function measurePages(page: Page): Promise<Figure[]> {
  const pickYear = async () => {
    await page.getByRole('button', { name: '选择时间' }).last().click();
    const dialog = page.getByRole('dialog', { name: '选择时间' });
    const back = dialog.getByRole('button', { name: /^开始.*查看上个月$/ });
    // Goes eleven months back from the month at which the dialog opens, and then takes the 15th as
    // the start. The end stays as the dialog offers it.
    for (let month = 0; month < 11; month += 1) await back.click();
    await dialog.getByRole('button', { name: /^开始日期 .*-15$/ }).click();
    await dialog.getByRole('button', { name: /^确/ }).click();
  };
  // Covers the whole visit, from the click on the menu through the choice of the year to the last
  // tab. The wait at its end lets tasks that follow the first rows still be counted.
  const dataCentre = await tasksIn(page, async () => {
    await page.getByRole('button', { name: '数据汇总' }).click();
    await page.getByText('所有数据').click();
    const rows = page.locator('.zr-hall-data-center-content tbody > tr');
    await rows.first().waitFor();
    await pickYear();
    await rows.first().waitFor();
    await page.getByRole('tab', { name: '汇总' }).click();
    await rows.first().waitFor();
    await wait(500);
  });
  const finance = await tasksIn(page, async () => {
    await page.getByRole('button', { name: '财务中心' }).click();
    await page.getByText('所有数据').last().click();
    const members = page.locator('.zr-finance-members tbody > tr');
    await members.first().waitFor();
    await pickYear();
    await members.first().waitFor();
    await wait(500);
  });
  // Keeps value, limit and note and replaces only the name, which would be the same for both
  // pages.
  return [
    { ...dataCentre, name: 'data centre: tasks over 50 ms' },
    { ...finance, name: 'finance: tasks over 50 ms' },
  ];
}
