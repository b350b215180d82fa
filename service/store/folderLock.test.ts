/*
 * Tries lockFolder on real lock files in temporary folders, which are removed when their test
 * finishes. The first test races three calls within this process over a stale lock; the second
 * starts from a lock that names a living process with a wrong start time.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { lockFolder } from './folderLock.ts';

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'corvale-test-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

it('gives a folder to one of several that start at once, and to the next after it', async () => {
  const folder = newFolder();
  writeFileSync(join(folder, 'lock'), '999999999');
  const all = await Promise.allSettled([1, 2, 3].map(() => lockFolder(folder)));
  const got = all.flatMap((one) => (one.status === 'fulfilled' ? [one.value] : []));
  expect(got).toHaveLength(1);
  expect(all.find(({ status }) => status === 'rejected')).toMatchObject({
    reason: { message: expect.stringContaining(`in use by another service (process ${process.pid})`) },
  });
  got[0]!();
  (await lockFolder(folder))();
  expect(readdirSync(folder)).toEqual([]);
});

it.runIf(process.platform === 'linux')(
  'knows the lock of a process whose number another one has now',
  async () => {
    const folder = newFolder();
    // The parent process lives, but its start time doesn't match 1, so the lock counts as dead and
    // is replaced.
    writeFileSync(join(folder, 'lock'), `${process.ppid} 1`);
    (await lockFolder(folder))();
  },
);
