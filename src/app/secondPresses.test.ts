// @vitest-environment happy-dom
import { beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { holdSecondPresses } from './secondPresses';

const pressed = vi.fn<(name: string) => void>();

// The listeners sit on the window and outlive each test, so they are added once, while the buttons
// are made anew.
beforeAll(() => holdSecondPresses());
beforeEach(() => {
  pressed.mockClear();
  document.body.innerHTML = '<button id="entry"><i></i></button><button id="sure"></button>';
  for (const button of document.querySelectorAll('button')) button.onclick = () => pressed(button.id);
});

/**
 * The mousedown records the control and the pause, the click is then let through or held. The time
 * is set by hand, so the pause doesn't depend on the machine.
 */
function press(selector: string, detail: number, at: number) {
  for (const type of ['mousedown', 'click']) {
    const event = new MouseEvent(type, { detail, bubbles: true, cancelable: true });
    Object.defineProperty(event, 'timeStamp', { value: at });
    document.querySelector(selector)!.dispatchEvent(event);
  }
}

// With a detail of 2, `#sure` is held after 120 ms but pressed after 400, as the limit is 300;
// with a detail of 1 the pause doesn't matter.
it.each([
  ['a button that a double click has brought under the pointer is not pressed', '#sure', 2, 120, ['entry']],
  ['the same one is, wherever it was hit', '#entry i', 2, 120, ['entry', 'entry']],
  ['another one is after a pause', '#sure', 2, 400, ['entry', 'sure']],
  ['another one is at another place', '#sure', 1, 120, ['entry', 'sure']],
])('%s', (_, second, detail, after, expected) => {
  press('#entry', 1, 1000);
  press(second, detail, 1000 + after);
  expect(pressed.mock.calls.flat()).toEqual(expected);
});
