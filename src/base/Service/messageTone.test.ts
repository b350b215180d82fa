/*
 * Calls the tone 101 times under fake timers, against a stubbed `Audio` whose `play` stays
 * pending, to hold that calls made meanwhile are dropped, not queued.
 */
import { expect, test, vi } from 'vitest';
import { playMessageTone } from './messageTone';

test('a tone that a slow line holds back sounds once, however many messages come meanwhile', async () => {
  vi.useFakeTimers();
  let loaded = () => {};
  const loading = new Promise<void>((resolve) => (loaded = resolve));
  const play = vi.fn(() => loading);
  // A plain function, since `new` can't construct an arrow function.
  vi.stubGlobal('Audio', function audio() {
    return { play };
  });
  for (let count = 0; count < 100; count += 1) playMessageTone();
  await vi.advanceTimersByTimeAsync(60_000);
  loaded();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(play).toHaveBeenCalledTimes(1);
  playMessageTone();
  expect(play).toHaveBeenCalledTimes(2);
});
