// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { focusAround } from './focusAround';

// Covers a holder that passes the focus back, and a user who has moved on in the meantime.
test('the focus comes back to what was disabled, but not to whoever has gone on elsewhere', async () => {
  document.body.innerHTML = '<div tabindex="-1"><button>写入</button></div><input />';
  const [frame, button, field] = ['div', 'button', 'input'].map(
    (name) => document.querySelector<HTMLButtonElement>(name)!,
  );
  const press = () => {
    // Must come before `focusAround`, which returns early for an element that isn't disabled and
    // would then watch nothing.
    button!.disabled = true;
    focusAround(button!, [frame!]);
    expect(document.activeElement).toBe(frame);
  };
  press();
  button!.disabled = false;
  await vi.waitFor(() => expect(document.activeElement).toBe(button));

  press();
  field!.focus();
  // After the blur the body is active, which alone would let the button take the focus; it stays
  // away because the field's `focusin` has ended the watch.
  field!.blur();
  button!.disabled = false;
  await new Promise((resolve) => setTimeout(resolve));
  expect(document.activeElement).toBe(document.body);
});
