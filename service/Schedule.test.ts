/*
 * Plans work in one store, closes it and opens another on the same folder, as a restart does. The
 * second schedule must then catch up in order of time, including work that its own handlers plan
 * meanwhile.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { Clock } from './Clock.ts';
import { Schedule } from './Schedule.ts';
import { Store } from './store/Store.ts';

it('does in order what became due while the service was off, and what that plans', () => {
  const folder = mkdtempSync(join(tmpdir(), 'corvale-test-'));
  const before = new Store(folder);
  const early = new Schedule(before, new Clock(0));
  early.plan(3_000, 'ring', 'c');
  early.plan(1_000, 'hour', 'a');
  early.plan(9_000, 'hour', 'later');
  early.plan(1_500, 'unknown', 'x');
  early.plan(2_000, 'ring', 'b');
  // Moves "b" from 2,000 to 2,500, so it runs once, after a2000.
  early.plan(2_500, 'ring', 'b');
  before.close();

  const store = new Store(folder);
  const clock = new Clock(5_000);
  const schedule = new Schedule(store, clock);
  const done: string[] = [];
  schedule.handle('ring', (key) => done.push(key));
  schedule.handle('hour', (key, at) => {
    done.push(`${key}${at}`);
    // Planned during the run, 2,000 and 3,000 are already past at 5,000, so the same run does them
    // too.
    if (at < 3_000) schedule.plan(at + 1_000, 'hour', key);
  });
  // Handlers must be set before this: it runs what is due at once and passes over kinds without
  // one.
  schedule.start();
  expect(done).toEqual(['a1000', 'a2000', 'b', 'c', 'a3000']);
  clock.advance(5_000);
  schedule.run();
  expect(done.at(-1)).toBe('later9000');
  schedule.stop();
  store.close();
  rmSync(folder, { recursive: true });
});
