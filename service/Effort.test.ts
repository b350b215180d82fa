/*
 * Checks that long texts use up a daily allowance of reading time for each person, while short
 * ones and other people's still get through.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { Clock } from './Clock.ts';
import { Effort } from './Effort.ts';

it('reads no more long texts of whoever has taken too much of its time today', () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const effort = new Effort(new Clock());
  const read = (uid: string, length: number) =>
    effort.read(uid, 'x'.repeat(length), (text) => {
      // The second read starts at 6,000 of 10,000 ms and is allowed; it ends at 12,000, so the
      // third is refused.
      vi.advanceTimersByTime(6_000);
      return text.length;
    });
  expect([read('a', 5_000), read('a', 5_000)]).toEqual([5_000, 5_000]);
  expect(() => read('a', 5_000)).toThrow();
  expect([read('a', 500), read('b', 5_000)]).toEqual([500, 5_000]);
});
