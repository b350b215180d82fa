/*
 * Checks on the real event loop that long work lets timers run in between, and that turns go round
 * by person, not by waiting call.
 */
import { expect, it } from 'vitest';
import { nextTurn, takeTurns } from './takeTurns.ts';

it('long work lets others in, however much of it there is at once', async () => {
  let turns = 0;
  const others = setInterval(() => {
    turns += 1;
  }, 1);
  // Counted by what it does: on a busy machine 300 ms may pass without a single turn.
  const begun = process.cpuUsage();
  const work = async () => {
    // Microseconds of the whole process, so the three workers share one budget.
    while (process.cpuUsage(begun).user < 300_000) await takeTurns('a');
  };
  await Promise.all([work(), work(), work()]);
  clearInterval(others);
  expect(turns).toBeGreaterThan(2);
});

it('whoever has much to do has one turn, then others have theirs', async () => {
  const order: string[] = [];
  const work = async (uid: string, pieces: number) => {
    for (let done = 0; done < pieces; done += 1) {
      await nextTurn(uid);
      order.push(uid);
    }
  };
  // Three calls of "a" still hold one place: a, b, c, a, b, then the seven left of "a".
  await Promise.all([work('a', 3), work('a', 3), work('a', 3), work('b', 2), work('c', 1)]);
  expect(order.join('')).toBe('abcabaaaaaaa');
});
