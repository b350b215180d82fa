/*
 * Runs untilAnswered on a faked clock against a script with one answer for each attempt. Each case
 * checks the outcome, that exactly the scripted attempts were made, and that all of them carried
 * the same id.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HallApiError } from './api/HallApiError';
import { untilAnswered } from './untilAnswered';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Status 0 without a text means no answer and is sent again; with a text it is a refusal and ends
 * the matter.
 */
const failure = (status: number, msg = '') => Promise.reject(new HallApiError(status, 'CODE', msg));
const silence = () => new Promise<never>(() => {});
const done = () => Promise.resolve('done');

test.each([
  ['no line, then an answer', [() => failure(0), done], 'done'],
  ['a line that swallows everything', [silence, done], 'done'],
  ['a line that swallows everything for long', [silence, silence, silence], 0],
  ['a service in trouble', [() => failure(502), () => failure(503), done], 'done'],
  ['no line for long', [() => failure(0), () => failure(0), () => failure(0)], 0],
  ['a refusal', [() => failure(409, '已更新')], 409],
  ['a refusal before anything was sent', [() => failure(0, '尚未加载')], 0],
])('%s', async (_what, answers, outcome) => {
  const ids: string[] = [];
  // push returns the new length, so the first attempt takes answer 0.
  const send = (id: string) => answers[ids.push(id) - 1]!();
  const asked = untilAnswered<string>(send).catch((error: HallApiError) => error.status);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await asked).toBe(outcome);
  expect([ids.length, new Set(ids).size]).toEqual([answers.length, 1]);
});
