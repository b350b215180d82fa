// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { type RunBusy, useBusy } from './useBusy';

/**
 * Holds what the latest drawing returned, so that the test can begin work from outside the view.
 */
let run: RunBusy;

function View() {
  const [busy, begin] = useBusy();
  run = begin;
  return `${busy}`;
}

test('one piece of work at a time, and silence once the view has gone', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const frame = document.createElement('div');
  const root = createRoot(frame);
  act(() => root.render(<View />));

  // Set anew each time the work runs, so it settles the latest piece.
  let end!: (text: string) => void;
  const work = vi.fn(() => new Promise<string>((resolve) => (end = resolve)));
  const [done, failed] = [vi.fn(), vi.fn()];
  await act(async () => {
    run(work, done, failed);
    // Comes before the busy state is drawn, so only the ref inside the hook can turn it away.
    run(work, done, failed);
  });
  expect(work).toHaveBeenCalledOnce();
  expect(frame.textContent).toBe('true');
  await act(async () => end('好'));
  expect(done).toHaveBeenCalledExactlyOnceWith('好');
  expect(frame.textContent).toBe('false');

  await act(async () => void run(() => Promise.reject('坏'), done, failed));
  expect(failed).toHaveBeenCalledExactlyOnceWith('坏');

  act(() => void run(work, done, failed));
  act(() => root.unmount());
  end('晚');
  // One microtask is enough: `end` has already queued the rest of `run`, which therefore checks
  // whether the view is still there before this line goes on.
  await Promise.resolve();
  expect(done).toHaveBeenCalledOnce();
});
