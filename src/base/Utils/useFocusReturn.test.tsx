// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { useFocusReturn } from './useFocusReturn';

function Dialog({ name }: { name: string }) {
  useFocusReturn();
  return <button type="button">{name}</button>;
}

test('the focus goes back to what opened a dialog, also through one whose place another took, or once it can', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  // Names are the keys: a dialog named again keeps its state, and one left out is unmounted, which
  // sends the focus back.
  const draw = (...dialogs: string[]) =>
    act(() =>
      root.render(
        <>
          <button type="button">开</button>
          {dialogs.map((name) => (
            <Dialog key={name} name={name} />
          ))}
        </>,
      ),
    );
  const focus = (name: string) =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!.focus();
  const focused = () => document.activeElement?.textContent;
  draw();
  focus('开');
  draw('选人');
  focus('选人');
  // Takes the place of the first dialog in a single drawing. It notes its opener while the first
  // is still open, so its way back leads through that one to the button.
  draw('选值');
  focus('选值');
  draw('选值', '问题');
  focus('问题');
  draw('选值');
  expect(focused()).toBe('选值');
  draw();
  expect(focused()).toBe('开');

  const opener = document.querySelector('button')!;
  // Makes the parent able to take the focus, as a disabled button can't.
  opener.parentElement!.tabIndex = -1;
  draw('写入');
  focus('写入');
  opener.disabled = true;
  draw();
  expect(document.activeElement).toBe(opener.parentElement);
  opener.disabled = false;
  // The focus moves on by itself some time after the button is enabled, hence the waiting.
  await vi.waitFor(() => expect(document.activeElement).toBe(opener));
  act(() => root.unmount());
});
