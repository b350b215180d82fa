// @vitest-environment happy-dom
import { act, memo, StrictMode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Provider, ProviderListener } from './Provider';
import { useModel } from './useModel';

class Counter extends ProviderListener {
  names = ['甲'];
  count = 0;

  set(changes: Partial<Pick<Counter, 'names' | 'count'>>): void {
    Object.assign(this, changes);
    this.notifyListener();
  }
}

let model: Counter;
/**
 * Runs of each view's function, not reset between tests: only the first test reads them.
 */
const drawn = { names: 0, count: 0 };
const pick = vi.fn(({ count }: Counter) => count);

/**
 * `memo` keeps the redraw of `Provider` from reaching the views, so the counts show what
 * `useModel` alone causes.
 */
const Names = memo(() => {
  // A new record each time, which `useModel` takes for the same as long as `names` is the same
  // list.
  const picked = useModel(model, ({ names }) => ({ names }));
  drawn.names += 1;
  return <i>{picked.names.join()}</i>;
});

const Count = memo(() => {
  drawn.count += 1;
  return <b>{useModel(model, pick)}</b>;
});

let root: Root;
let frame: HTMLElement;

beforeEach(() => {
  model = new Counter();
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  frame = document.body.appendChild(document.createElement('div'));
  root = createRoot(frame);
});

afterEach(() => {
  act(() => root.unmount());
  frame.remove();
});

test('every view hears of a change, and draws only what it picked', () => {
  act(() =>
    root.render(
      <Provider
        create={() => model}
        render={({ count }) => (
          <p title={`${count}`}>
            <Names />
            <Count />
          </p>
        )}
      />,
    ),
  );
  act(() => model.set({ count: 1 }));
  // Equal in content but another list, so `Names` is drawn again while `Count` isn't. That makes 2
  // draws each: the first one and one change.
  act(() => model.set({ names: ['甲'] }));
  expect(frame.innerHTML).toBe('<p title="1"><i>甲</i><b>1</b></p>');
  expect(drawn).toEqual({ names: 2, count: 2 });
  act(() => model.set({ names: ['甲', '乙'] }));
  expect(frame.innerHTML).toContain('<i>甲,乙</i>');
});

test('a view that has gone hears no more', () => {
  // In development `StrictMode` subscribes, unsubscribes and subscribes again, so a subscription
  // left behind would show as a call of `pick`.
  act(() =>
    root.render(
      <StrictMode>
        <Count />
      </StrictMode>,
    ),
  );
  act(() => root.render(null));
  pick.mockClear();
  model.set({ count: 2 });
  expect(pick).not.toHaveBeenCalled();
});
