// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { followLostFocus } from './lostFocus';

test('Escape reaches what stood around a field that gave the focus up, and the page itself only once', () => {
  followLostFocus();
  const pressEscape = () =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  // The blur moves the focus to nothing, which makes followLostFocus remember the parent of the
  // field.
  const leave = (parent: Element) => {
    const field = parent.appendChild(document.createElement('input'));
    field.focus();
    field.blur();
  };
  const panel = document.body.appendChild(document.createElement('section'));
  const closed = vi.fn();
  panel.addEventListener('keydown', closed);
  leave(panel);
  // The key goes to the body, so the panel hears it only if it is passed on.
  pressEscape();
  expect(closed).toHaveBeenCalledOnce();

  const heard = vi.fn();
  // The body hears the key directly; passing it on again would count twice.
  document.body.addEventListener('keydown', heard);
  leave(document.body);
  pressEscape();
  expect(heard).toHaveBeenCalledOnce();
});
