/*
 * Tests `Answers` against a real `Store`, in a temporary folder made anew for each test. The test
 * that restarts assigns `store` and `answers` again, so that the clean-up closes the store opened
 * last before it removes the folder.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { FastifyRequest } from 'fastify';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { Clock } from '../Clock.ts';
import { Store } from '../store/Store.ts';
import { Answers } from './Answers.ts';

let folder: string;
let store: Store;
let clock: Clock;
let answers: Answers;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'corvale-test-'));
  store = new Store(folder);
  clock = new Clock();
  answers = new Answers(store, clock);
});
afterEach(() => {
  store.close();
  rmSync(folder, { recursive: true, force: true });
});

const request = (request_id: string, more = {}, uid = 'a') =>
  ({ uid, method: 'POST', url: '/x', body: { request_id, ...more } }) as FastifyRequest;

it('carries a repeated write out once, also after a restart', async () => {
  let count = 0;
  const write = () => ({ count: ++count });
  expect(await answers.once(request('1'), write)).toEqual({ count: 1 });
  expect(await answers.once(request('1'), write)).toEqual({ count: 1 });
  expect(await answers.once(request('1', {}, 'b'), write)).toEqual({ count: 2 });
  store.close();
  store = new Store(folder);
  answers = new Answers(store, clock);
  expect(await answers.once(request('1'), write)).toEqual({ count: 1 });
  await expect(answers.once(request('1', { other: 1 }), write)).rejects.toMatchObject({ status: 422 });
  // Answers are kept for three days, and old rows go only when another answer is kept. Request '2'
  // therefore runs as 3 and removes the rows of '1', whose repeat then runs as 4.
  clock.advance(4 * 86_400_000);
  await answers.once(request('2'), write);
  expect(await answers.once(request('1'), write)).toEqual({ count: 4 });
});

it('lets repeats wait for the first, and judges them anew after a refusal', async () => {
  let tries = 0;
  const prepare = async () => {
    tries += 1;
    await new Promise((resolve) => setTimeout(resolve, 5));
    if (tries === 1) throw new Error('busy');
    return tries;
  };
  const write = (tries: number) => ({ tries });
  // The first call registers its run before the others start, so both wait for it. When it fails,
  // the second prepares again, and the third waits for that run and gets its kept answer.
  const asked = await Promise.allSettled([1, 2, 3].map(() => answers.once(request('1'), write, prepare)));
  expect(asked.map((one) => (one.status === 'fulfilled' ? one.value : 'refused'))).toEqual([
    'refused',
    { tries: 2 },
    { tries: 2 },
  ]);
});
