/** Whether chats stand still while they open: how far their messages move before they have found their place. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from '@playwright/test';
import { build } from 'vite';
import { groups, type SeedGroup, type SeedName, uidOf } from '../service/seed/people.ts';
import { logIn } from '../service/testing/logIn.ts';
import { Peer } from '../service/testing/Peer.ts';
import { startTestService, type TestService } from '../service/testing/startTestService.ts';
import { wear } from '../service/testing/wear.ts';
import { startBrowser } from './browser.ts';
import type { Figure } from './figures.ts';
import { openChat } from './halls.ts';

const USER: SeedName = '知夏';
/** Beside those who wear one already. */
const bubbles: Partial<Record<SeedName, string>> = {
  顾北: 'celadon',
  阿鹿: 'mint',
  江晚: 'letter',
  沈星野: 'sunset',
  白榆: 'plane',
  临川: 'pine',
  糯米: 'bow',
};
const FRIENDS: SeedName[] = ['南栖', '小满', '顾北', '江晚'];
const texts = ['好，我看到了', '今晚八点准时开麦，先来的排前面', '一条长一点的消息，'.repeat(9), '在'];
const REST_MS = 2000;
/** Longer than the service's answers about bubbles hold. */
const PAUSE_MS = 70_000;
/** More than a window shows. */
const NEW_MESSAGES = 40;

export async function measureOpeningAgain(short: boolean, deviceScaleFactor = 1): Promise<Figure[]> {
  const outDir = mkdtempSync(join(tmpdir(), 'corvale-bench-'));
  await build({
    root: resolve(import.meta.dirname, '..'),
    logLevel: 'error',
    build: { outDir, emptyOutDir: true },
  });
  const service = await startTestService({ samples: 'all', page: { built: outDir } });
  const browser = await startBrowser();
  try {
    await fill(service);
    const login = await logIn(service.address, USER, service.password);
    const stored = {
      ...login,
      name: USER,
      remember_login: '1',
      [`zr-hall-chat-guide:${login.uid}`]: 'dismissed',
    };
    const localStorage = Object.entries(stored).map(([name, value]) => ({
      name,
      value: String(value ?? ''),
    }));
    const context = await browser.newContext({
      locale: 'zh-CN',
      viewport: { width: 1440, height: 900 },
      deviceScaleFactor,
      storageState: { cookies: [], origins: [{ origin: service.address, localStorage }] },
    });
    // The compiler of this file calls it in functions that are sent into a page.
    await context.addInitScript('globalThis.__name = (made) => made');
    const page = await context.newPage();
    await page.goto(service.address);
    const names = [...groups.map(({ name }) => name), ...FRIENDS];
    const rounds: Record<string, number>[] = [];
    for (let round = 0; round < 3; round += 1) {
      if (round === 2 && !short) await wait(PAUSE_MS);
      const moves: Record<string, number> = {};
      for (const name of names) {
        moves[name] = await movesWhileOpening(page, name);
        if (round === 0) await readToEnd(page);
      }
      rounds.push(moves);
    }
    // The first time it opens at what is new, the second time further down, where that hasn't been read yet.
    const hall = groups[1]!;
    const others = hall.members.filter((name) => name !== USER);
    talk(service.control, { ...hall, members: others }, NEW_MESSAGES);
    const atNew: Record<string, number> = {};
    for (const time of ['first', 'second']) {
      atNew[time] = await movesWhileOpening(page, hall.name);
      await openChat(page, FRIENDS[0]!);
    }
    const sum = (moves: Record<string, number>) => Object.values(moves).reduce((all, one) => all + one, 0);
    const figure = (name: string, value: number, note: string): Figure => ({
      name,
      value,
      limit: 0,
      unit: 'px',
      note,
    });
    const [first, ...again] = rounds;
    const figures = again.map((moves, index) => {
      const restless = Object.entries(moves).filter(([, moved]) => moved > 0);
      const note = restless.map(([name, moved]) => `${name} ${Math.round(moved)} px`).join(', ');
      return figure(`ten chats opened for the ${['second', 'third'][index]} time`, sum(moves), note);
    });
    figures[0]!.note ||= `${Math.round(sum(first!))} px the first time`;
    const before = `${Math.round(atNew.first!)} px the first time`;
    return [
      ...figures,
      figure('a hall opened at its new messages for the second time', atNew.second!, before),
    ];
  } finally {
    await browser.close();
    await service.stop();
    rmSync(outDir, { recursive: true });
  }
}

/** A window full of messages in each chat, by people who wear bubbles. */
async function fill({ address, password, control }: TestService): Promise<void> {
  for (const [name, item] of Object.entries(bubbles)) {
    const { uid, token } = await logIn(address, name as SeedName, password);
    const peer = new Peer(address, uid, token);
    const ask = async (method: string, path: string, body?: unknown) => {
      const reply = await peer.ask(method, path, body);
      if (reply.status !== 200) throw new Error(`${name}, ${path}: ${JSON.stringify(reply.body)}`);
      return reply.body;
    };
    await wear(ask, item);
  }
  for (const group of groups) talk(control, group, 24);
  for (const friend of FRIENDS) {
    for (let index = 0; index < 24; index += 1) {
      const [from, to] = index % 3 ? [friend, USER] : [USER, friend];
      control.sendMessage(uidOf(from), uidOf(to), 1, texts[index % texts.length]!);
    }
  }
}

function talk(
  control: TestService['control'],
  { no, owner, managers, members }: SeedGroup,
  count: number,
): void {
  const senders = [owner, ...managers, ...members];
  for (let index = 0; index < count; index += 1) {
    const from = senders[Math.floor(index / 2) % senders.length]!;
    control.sendMessage(uidOf(from), no, 2, texts[index % texts.length]!);
  }
}

/**
 * In px, of all edges of all messages in sight, from frame to frame. The browser's own layout shifts leave out what
 * scrolling makes up for, and so a list that keeps to its end.
 */
async function movesWhileOpening(page: Page, name: string): Promise<number> {
  await page.evaluate(() => {
    const watch = { moved: 0, on: true };
    const places = new Map<Element, DOMRectReadOnly>();
    // Asked anew in each frame, it tells where everything was painted.
    const painted = new IntersectionObserver((entries) => {
      for (const { target, isIntersecting, boundingClientRect: now } of entries) {
        const was = places.get(target);
        places.delete(target);
        if (!isIntersecting) continue;
        places.set(target, now);
        for (const edge of ['top', 'right', 'bottom', 'left'] as const) {
          if (was) watch.moved += Math.abs(now[edge] - was[edge]);
        }
      }
    });
    const step = () => {
      painted.disconnect();
      if (!watch.on) return;
      for (const one of document.querySelectorAll('.zr-message-item, .zr-message-base-bubble')) {
        painted.observe(one);
      }
      requestAnimationFrame(step);
    };
    requestAnimationFrame(step);
    Object.assign(window, { watch });
  });
  await openChat(page, name);
  await atRest(page);
  return page.evaluate(() => {
    const { watch } = window as unknown as { watch: { moved: number; on: boolean } };
    watch.on = false;
    return watch.moved;
  });
}

/** Or the chat would open at another place each time. */
async function readToEnd(page: Page): Promise<void> {
  const list = page.locator('.zr-conversation-messages');
  // Newer pages come while it is scrolled.
  for (let left = 1; left > 0; ) {
    left = await list.evaluate((element) => {
      const before = element.scrollTop;
      element.scrollTop = element.scrollHeight;
      return element.scrollTop - before;
    });
    await atRest(page);
  }
}

/** Once the page has asked for nothing for so long, all that an opened chat looks up has come. */
async function atRest(page: Page): Promise<void> {
  let last = performance.now();
  const heard = () => {
    last = performance.now();
  };
  page.on('request', heard);
  page.on('requestfinished', heard);
  while (performance.now() - last < REST_MS) await wait(100);
  page.off('request', heard);
  page.off('requestfinished', heard);
}
