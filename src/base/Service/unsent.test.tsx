// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { dialog } from '../Components/Look/dialog';
import { hasUnsent, leavePage, useChanged, useLeave } from './unsent';
import { ZRApp } from './ZRApp';

/**
 * Each render puts its current way to leave here, so that the test can call it from outside React.
 */
const leaving = { now: () => {} };

function Form({ text, close }: { text: string; close: () => void }) {
  leaving.now = useLeave(useChanged({ text }), close);
  return null;
}

/** Whether the browser would ask before it leaves the page. */
const isHeld = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));

test('only what was changed is asked about, and holds the page', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const isLoggedIn = vi.spyOn(ZRApp.shared, 'isLogined').mockReturnValue(true);
  const ask = vi.spyOn(dialog, 'confirm');
  const close = vi.fn();
  const root = createRoot(document.createElement('div'));
  const draw = (text: string) => act(async () => root.render(<Form text={text} close={close} />));
  const leave = () => act(async () => leaving.now());

  // The first text drawn is what `useChanged` compares with from then on, so leaving now closes
  // without a question.
  await draw('原来');
  await leave();
  expect(ask).not.toHaveBeenCalled();
  expect(close).toHaveBeenCalledOnce();
  expect([hasUnsent(), isHeld()]).toEqual([false, false]);

  await draw('改过');
  expect([hasUnsent(), isHeld()]).toEqual([true, true]);
  // The text is still unsent, but a lost login lets the page go.
  isLoggedIn.mockReturnValue(false);
  expect(isHeld()).toBe(false);
  // Staying leaves `close` at its 1 call from before; only the next answer brings it to 2.
  ask.mockResolvedValueOnce(false);
  await leave();
  expect(close).toHaveBeenCalledOnce();
  ask.mockResolvedValueOnce(true);
  await leave();
  expect(close).toHaveBeenCalledTimes(2);

  // The desktop's menu is pressed twice: one question, for the first.
  ask.mockClear().mockResolvedValueOnce(true);
  const [first, second] = [vi.fn(), vi.fn()];
  // The first call marks the question as open before it waits, so the second gets false at once
  // and its function never runs.
  await act(async () => {
    leavePage(first);
    leavePage(second);
  });
  expect([ask, first, second].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0]);

  act(() => root.unmount());
  // Logged in again, so that only the removed listener can explain why the page isn't held.
  isLoggedIn.mockReturnValue(true);
  expect([hasUnsent(), isHeld()]).toEqual([false, false]);
});
