/*
 * Checks how the service delivers a built page from its own origin. A small imitation of a build
 * is written to a temporary folder before the service starts, with a start page, settings, a
 * download page and two files of 5000 characters. The tests then fetch addresses and look at
 * status, encoding and content.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService } from '../testing/startTestService.ts';

const built = mkdtempSync(join(tmpdir(), 'corvale-page-'));
let service: TestService;

beforeAll(async () => {
  writeFileSync(join(built, 'index.html'), '<!doctype html><head><title>Corvale</title></head>');
  writeFileSync(
    join(built, 'settings.js'),
    "window.corvaleSettings = { serviceURL: 'https://elsewhere/', mapURL: 'https://map/' };",
  );
  mkdirSync(join(built, 'download'));
  writeFileSync(join(built, 'download/index.html'), '<!doctype html><title>下载</title>');
  mkdirSync(join(built, 'assets'));
  // The script's name ends in a dash and eight characters, like a built file with a digest.
  for (const name of ['assets/a-12345678.js', 'a.png']) writeFileSync(join(built, name), 'x'.repeat(5000));
  service = await startTestService({ page: { built } });
});
afterAll(async () => {
  await service.stop();
  // Removed only after the service has stopped reading from it.
  rmSync(built, { recursive: true });
});

it('gives the page the settings beside it, but its own address', async () => {
  const script = await (await fetch(`${service.address}/settings.js`)).text();
  const window: { corvaleSettings?: object } = {};
  // Runs the script with a window of the test's own. The file sets both values first, and the
  // service's lines after it replace only serviceURL.
  new Function('window', script)(window);
  expect(window.corvaleSettings).toMatchObject({ mapURL: 'https://map/', serviceURL: '' });
});

it.each([
  ['the script of the page', '/assets/a-12345678.js', {}, 'gzip', 200],
  ['a part of it', '/assets/a-12345678.js', { range: 'bytes=0-9' }, null, 206],
  ['a picture', '/a.png', {}, null, 200],
])('sends %s as small as it gets', async (_, path, headers: Record<string, string>, encoding, status) => {
  const reply = await fetch(service.address + path, { headers });
  expect([reply.headers.get('content-encoding'), reply.status]).toEqual([encoding, status]);
  // fetch unpacks gzip itself, so the text is compared whole. The range 0-9 includes both ends and
  // gives ten characters.
  expect(await reply.text()).toBe('x'.repeat(headers.range ? 10 : 5000));
});

it('opens the download page at its folder', async () => {
  for (const path of ['/download', '/download/']) {
    expect(await (await fetch(service.address + path)).text()).toContain('下载');
  }
});

it.each([
  ['/', 200],
  ['/index.html', 200],
  ['/?sid=2', 200],
  ['/moments/u_1?sid=2', 200],
  ['/assets/gone.js', 404],
  ['/api/other', 404],
])('answers %s with %i', async (path, status) => {
  const reply = await fetch(service.address + path);
  // An unchanged address shows that the start page is sent in place, without a redirect. Paths
  // with a file ending or under /api/ get 404 instead.
  expect([reply.status, reply.url]).toEqual([status, service.address + path]);
  expect((await reply.text()).includes('<title>Corvale</title>')).toBe(status === 200);
});
