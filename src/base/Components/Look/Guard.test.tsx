// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { RoutePage } from '../RoutePage/RoutePage';

import { ZRViewQueue } from '../ViewQueue/ZRViewQueue';

/**
 * Read at each render of `Page`, so a test sets it before it draws or retries.
 */
let broken = true;

function Page({ name }: { name: string }) {
  if (broken) throw new Error('no such field');
  return <p>{name}</p>;
}

function draw(view: React.ReactNode) {
  // Without this flag React warns that the environment doesn't support `act`.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const frame = document.createElement('div');
  // The empty handler keeps the errors that these tests provoke out of the console.
  act(() => createRoot(frame, { onCaughtError: () => {} }).render(view));
  return {
    frame,
    shown: () => [...frame.querySelectorAll('p')].map(({ textContent }) => textContent),
    retry: () => act(() => frame.querySelector<HTMLElement>('.zr-state button')!.click()),
  };
}

test('a pushed page that fails leaves the base alone, and can be tried again or replaced', () => {
  broken = true;
  let queue!: ZRViewQueue;
  const { shown, retry } = draw(
    <ZRViewQueue
      onContext={(handle) => {
        queue = handle;
      }}
    >
      <p>base</p>
    </ZRViewQueue>,
  );
  act(() => queue.replaceToRoot(<Page key="a" name="a" />));
  expect(shown()).toEqual(['base', '页面显示出错']);
  // The page is still broken, so drawing it again throws again and the message comes back.
  retry();
  expect(shown()).toEqual(['base', '页面显示出错']);
  broken = false;
  retry();
  expect(shown()).toEqual(['base', 'a']);

  broken = true;
  act(() => queue.replaceToRoot(<Page key="b" name="b" />));
  broken = false;
  // Nobody presses retry here: a new page has to draw although the one before it failed.
  act(() => queue.replaceToRoot(<Page key="c" name="c" />));
  expect(shown()).toEqual(['base', 'c']);
});

test('a settings page that fails can still be closed', () => {
  broken = true;
  const onClose = vi.fn();
  // `Page` is called as a plain function, so the error arises inside `render` itself and not in a
  // component below it. The close button has to survive that too.
  const { frame } = draw(<RoutePage title="聊天信息" onClose={onClose} render={() => Page({ name: 'a' })} />);
  expect(frame.textContent).toContain('页面显示出错');
  frame.querySelector<HTMLElement>('[aria-label="关闭"]')!.click();
  expect(onClose).toHaveBeenCalledOnce();
});
