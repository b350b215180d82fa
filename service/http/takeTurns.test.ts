import { expect, it } from 'vitest';
import { takeTurns } from './takeTurns.ts';

it('long work lets others in, however much of it there is at once', async () => {
  let turns = 0;
  const others = setInterval(() => {
    turns += 1;
  }, 1);
  const work = async () => {
    for (const end = performance.now() + 300; performance.now() < end; ) await takeTurns();
  };
  await Promise.all([work(), work(), work()]);
  clearInterval(others);
  expect(turns).toBeGreaterThan(2);
});
