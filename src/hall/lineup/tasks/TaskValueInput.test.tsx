// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, it, vi } from 'vitest';
import { TaskValueInput } from './TaskValueInput';

// Removes the global flag set in each case, so that it doesn't leak into the next.
afterEach(() => vi.unstubAllGlobals());

it.each([
  ['0.', ['0.']],
  ['0。', ['0.']],
  ['１．５', ['1.5']],
  ['0a', []],
  ['0.125', []],
])('"%s" becomes %j', (typed, expected) => {
  // React expects this flag wherever act() is used, and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const onChange = vi.fn<(text: string) => void>();
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  act(() =>
    root.render(
      <TaskValueInput label="任务值" value="0" disabled={false} {...{ onChange }} onEnter={() => {}} />,
    ),
  );
  const field = document.querySelector('input')!;
  // React tracks the value set on the element itself. Going through the prototype's setter gets
  // past that, so the input event counts as a change and reaches the handler.
  const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!;
  act(() => {
    set!.call(field, typed);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
  // An empty list means the text was refused without any call; full-width digits and stops arrive
  // already converted.
  expect(onChange.mock.calls.flat()).toEqual(expected);
  act(() => root.unmount());
  document.body.replaceChildren();
});
