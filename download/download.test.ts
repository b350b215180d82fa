// @vitest-environment happy-dom
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';

/**
 * Paths start from the folder of this test, so it can be run from any working directory.
 */
const read = (file: string) => readFileSync(join(import.meta.dirname, file), 'utf8');
/**
 * The match is greedy and stays within one line: from the opening of a script or link tag it takes
 * everything up to the last ">" of that line. Markup that must stay in the page can't share a line
 * with such a tag.
 */
const html = read('index.html').replace(/<(script|link).*>/g, '');
const script = read('download.js');

interface Visit {
  device?: {
    userAgent?: string;
    platform?: string;
    userAgentData?: { platform: string };
    maxTouchPoints?: number;
  };
  settings?: { downloadHost?: string; officialWebHost?: string };
  fetch?: (address: string, request: RequestInit) => Promise<unknown>;
}

/** Loads the page as a visitor's browser would. */
function visit({ device = {}, settings, fetch }: Visit = {}) {
  // Replaces the whole document, so elements found on an earlier visit are no longer in it, and
  // queries on the document see the latest visit alone.
  document.documentElement.innerHTML = html;
  // Without a `fetch` the key is left out altogether instead of being set to undefined, so that a
  // check with `in` also finds none.
  const window = { downloadSettings: settings, ...(fetch && { fetch }) };
  const navigator = { userAgent: '', ...device };
  const location = { host: 'im.example.com' };
  // The parameters hide the globals of the same names. `document` isn't among them, so the script
  // works on the page that was just filled in.
  new Function('window', 'navigator', 'location', 'fetch', script)(window, navigator, location, fetch);
  const button = document.querySelector<HTMLAnchorElement>('#recommended-download')!;
  return {
    button,
    recommended: [...document.querySelectorAll<HTMLElement>('.is-recommended')].map(
      (card) => card.dataset.platformCard,
    ),
    line: document.querySelector('#system-recommendation')!.textContent,
    // A function, because sizes arrive after `visit` has returned; the values above are read once,
    // straight after the script has run.
    sizes: () => [...document.querySelectorAll('[data-file-size]')].map((slot) => slot.textContent),
  };
}

/**
 * The touch points alone tell this from a Mac: the Mac row of the table spreads the same object
 * and sets them to 0.
 */
const iPad = { platform: 'MacIntel', userAgent: 'Macintosh; Intel Mac OS X', maxTouchPoints: 5 };

test.each([
  ['a Windows PC', { userAgentData: { platform: 'Windows' } }, 'windows', 'Windows', '.exe'],
  ['a Mac', { ...iPad, maxTouchPoints: 0 }, 'macos', 'macOS', '.dmg'],
  [
    'an Android phone',
    { platform: 'Linux armv8l', userAgent: 'Linux; Android 14' },
    'android',
    'Android',
    '.apk',
  ],
  ['an iPhone', { userAgent: 'iPhone; CPU iPhone OS 18' }, 'ios', 'iPhone / iPad', '/'],
  ['an iPad that calls itself a Mac', iPad, 'ios', 'iPhone / iPad', '/'],
  ['a Linux desktop', { platform: 'Linux x86_64', userAgent: 'X11; Linux' }, 'windows', 'Windows', '.exe'],
])('%s gets its own version', (_name, device, key, label, end) => {
  const page = visit({ device });
  // Comparing the whole list also proves that no second card is marked.
  expect(page.recommended).toEqual([key]);
  expect(page.line).toBe(`已识别为 ${label} 设备，为你推荐对应版本`);
  expect(page.button.dataset.target).toBe(key);
  expect(page.button.getAttribute('href')?.endsWith(end)).toBe(true);
  expect(page.button.textContent?.trim()).toBe(key === 'ios' ? '使用Corvale网页版' : `下载 ${label} 版`);
});

test('the settings name the download storage and the official host', () => {
  const links = () =>
    [...document.querySelectorAll<HTMLAnchorElement>('[data-download]')].map((link) =>
      link.getAttribute('href'),
    );
  const official = () => document.querySelector('.notes dd')!.textContent;
  visit();
  // The links in page order: the first is the one that the button is expected to lead to, the
  // second the DMG.
  const own = links();
  expect(own[1]).toBe('/downloads/CangyuIM.dmg');
  expect(official()).toBe('请仅从 im.example.com 下载Corvale客户端');

  const page = visit({
    settings: { downloadHost: 'https://files.example.com/', officialWebHost: 'corvale.example.com' },
  });
  expect(links()).toEqual(own.map((link) => `https://files.example.com${link}`));
  expect(page.button.href).toBe(`https://files.example.com${own[0]}`);
  expect(official()).toBe('请仅从 corvale.example.com 下载Corvale客户端');
});

test('cards show the size of their installer, as far as the storage tells it', async () => {
  const reply = (length: string | null, ok = true) => ({ ok, headers: { get: () => length } });
  const kinds = ['安装版', 'DMG', '测试版 APK'];
  // Replies go out in the order of the calls: a size of 94,633,984 bytes, a reply without a
  // length, and a failed one whose 5000 mustn't be shown.
  const fetch = vi
    .fn()
    .mockResolvedValueOnce(reply(String(90.25 * 1024 * 1024)))
    .mockResolvedValueOnce(reply(null))
    .mockResolvedValueOnce(reply('5000', false));
  const page = visit({ fetch });
  // No reply can have been handled yet, so the words from the page still stand there.
  expect(page.sizes()).toEqual(kinds);
  await vi.waitFor(() => expect(page.sizes()).toEqual(['90.3 MB', 'DMG', '测试版 APK']));
  expect(fetch.mock.calls[0]?.[1]).toEqual({ method: 'HEAD', cache: 'no-store' });

  const refused = visit({ fetch: () => Promise.reject(new TypeError('refused')) });
  // A timer fires after the promise callbacks that are already waiting, so the refusal has been
  // dealt with by then.
  await new Promise((resolve) => setTimeout(resolve));
  expect(refused.sizes()).toEqual(kinds);
});
