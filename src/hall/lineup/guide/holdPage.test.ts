// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { holdPage } from './holdPage';

it('keeps keys from the page, but not from a call that comes above', () => {
  document.body.innerHTML = '<div><button>下一步</button></div>';
  const next = document.querySelector('button')!;
  const onEscape = vi.fn();
  // Stands for the page's own listener; a key that is held back doesn't get as far as the
  // document.
  const heard = vi.fn();
  document.addEventListener('keydown', heard);
  const press = () =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  const letGo = holdPage(next.parentElement!, onEscape);

  // Added after the page was taken, so it counts as lying above and its keys pass through.
  const answer = document.body.appendChild(document.createElement('button'));
  answer.focus();
  press();
  expect([heard.mock.calls.length, onEscape.mock.calls.length]).toEqual([1, 0]);

  // The page still counts one key, while Escape now reaches the callback.
  next.focus();
  press();
  expect([heard.mock.calls.length, onEscape.mock.calls.length]).toEqual([1, 1]);
  letGo();
});
