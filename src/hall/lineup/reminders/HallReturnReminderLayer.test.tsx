// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, it, vi } from 'vitest';
import { HallReturnReminderOverlay } from './HallReturnReminderLayer';

// The act flag and the faked clock are global, so a later test would run with them if they weren't
// put back here.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('the next key of whoever is writing doesn’t close it', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.useFakeTimers({ toFake: ['Date'] });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  act(() => root.render(<HallReturnReminderOverlay onConfirm={() => {}} />));
  // `dispatchEvent` returns false once a handler has prevented a cancelable event, so the result
  // tells whether the key press gets through.
  const isHeard = () =>
    document
      .querySelector('.zr-hall-return button')!
      .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  expect(isHeard()).toBe(false);
  // Keys are held back while less than 1000 ms have passed, so exactly 1000 is the first moment
  // that counts.
  vi.setSystemTime(Date.now() + 1000);
  expect(isHeard()).toBe(true);
  act(() => root.unmount());
});
