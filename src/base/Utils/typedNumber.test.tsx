// @vitest-environment happy-dom
import { act, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { wholeNumber, wholeNumberField } from './typedNumber';

/**
 * Feeds the cleaned text back as the value, as a controlled field does, so the tests see the
 * handlers and React's redraw together.
 */
function Field() {
  const [text, setText] = useState('3');
  return <input {...wholeNumberField(1, 100, setText)} value={text} />;
}

let root: ReturnType<typeof createRoot>;
function draw() {
  root = createRoot(document.body.appendChild(document.createElement('div')));
  act(() => root.render(<Field />));
  const field = document.querySelector('input')!;
  // Setting `value` on the element itself would update React's record of it, and the event would
  // then count as no change.
  const type = (value: string, isComposing = false) =>
    act(() => {
      // Past React, as a browser does it.
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, value);
      // It has to bubble, as React listens at the root and not on the field.
      field.dispatchEvent(new InputEvent('input', { bubbles: true, isComposing }));
    });
  return { field, type };
}
beforeEach(() => void vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true));
// The old container stays in the body but is emptied, so `querySelector` in `draw` finds the new
// field.
afterEach(() => act(() => root.unmount()));

it.each([
  ['5名', '5'],
  ['10-', '10'],
  ['１２', '12'],
  ['1,000', '1000'],
  ['本周麦序前二十名共计人数：20', '20'],
  ['', ''],
])('"%s" is the whole number "%s"', (typed, digits) => {
  const { field, type } = draw();
  type(typed);
  expect(field.value).toBe(digits);
});

it('takes what is typed after a point for no more digits', () => {
  const { field, type } = draw();
  type('');
  // Each key is added to what the field kept: '5', '5.', '5.0'. Were the point dropped, the last
  // step would make 50.
  for (const key of '5.0') type(field.value + key);
  expect(wholeNumber(field.value)).toBe(5);
});

it('leaves what an input method is composing alone until it has ended', () => {
  const { field, type } = draw();
  type('3１', true);
  expect(field.value).toBe('3１');
  // The end of the composition sends a fresh input event without the composing flag, and only that
  // one reaches the cleaning.
  act(() => field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true })));
  expect(field.value).toBe('31');
});
