// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { useUntilReleased } from './useGrowingHeight';

/**
 * Turns the hook's result into the text "true" or "false", which the test can read from the frame.
 */
const View = ({ active }: { active: boolean }) => String(useUntilReleased(active));

it.each(['pointerup', 'pointercancel'])('stays open under a press until its %s', async (end) => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const frame = document.createElement('div');
  const root = createRoot(frame);
  const draw = (active: boolean) => act(() => root.render(<View active={active} />));
  draw(true);
  // The press begins before `active` falls, so the hook has to hold on.
  window.dispatchEvent(new Event('pointerdown'));
  draw(false);
  expect(frame.textContent).toBe('true');
  await act(async () => {
    window.dispatchEvent(new Event(end));
    // The release needn't take effect within the event itself; this short pause lets it come
    // through.
    await new Promise((done) => setTimeout(done, 1));
  });
  expect(frame.textContent).toBe('false');

  // With no press under way, the same change takes effect at once.
  draw(true);
  draw(false);
  expect(frame.textContent).toBe('false');
  act(() => root.unmount());
});
