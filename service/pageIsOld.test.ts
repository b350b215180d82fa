/*
 * Runs pageIsOld on a temporary project whose file times are set by hand.
 */
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { pageIsOld } from './pageIsOld.ts';

it('knows a newer version that was unpacked over an older one, whatever the times in its archive', () => {
  const project = mkdtempSync(join(tmpdir(), 'corvale-unpacked-'));
  const at = (name: string) => join(project, name);
  const hours = (count: number) => new Date(Date.now() + count * 3_600_000);
  try {
    for (const folder of ['src', 'public', 'download', 'dist']) mkdirSync(at(folder));
    for (const name of ['index.html', 'vite.config.ts', 'package-lock.json', 'src/page.ts']) {
      writeFileSync(at(name), 'old');
    }
    // Nothing is built yet, which counts as old.
    expect(pageIsOld(project)).toBe(true);
    writeFileSync(at('dist/index.html'), 'built');
    // An hour ahead, so the sources just written are older than the build by both of their times.
    utimesSync(at('dist/index.html'), hours(1), hours(1));
    expect(pageIsOld(project)).toBe(false);

    utimesSync(at('dist/index.html'), hours(-1), hours(-1));
    for (const name of ['index.html', 'vite.config.ts', 'package-lock.json', 'src/page.ts']) {
      utimesSync(at(name), hours(-24), hours(-24));
    }
    // The sources claim to be 23 hours older than the build, but utimes can't set back ctime,
    // which is still now and gives them away.
    expect(pageIsOld(project)).toBe(true);
  } finally {
    // Runs after a failed expectation too, so no folder is left behind.
    rmSync(project, { recursive: true });
  }
});
