// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { Provider, ProviderListener } from './Provider';

class Counter extends ProviderListener {
  count = 0;
  override didMount = vi.fn();
  override didUnMount = vi.fn();
}

test('draws its view model anew on notice and runs the done function after that', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const box = document.createElement('div');
  const root = createRoot(box);
  const created: Counter[] = [];
  const create = () => {
    created.push(new Counter());
    return created[0];
  };
  // Drawn a second time in the same root, the component is updated, not mounted anew, so create
  // must not run again.
  const draw = () => act(() => root.render(<Provider create={create} render={(vm) => <p>{vm.count}</p>} />));
  await draw();
  const [vm] = created;
  expect(vm.didMount).toHaveBeenCalledTimes(1);

  let drawn = '';
  await act(() => {
    vm.count = 1;
    // The function goes to setState as its callback, so the box already holds the new markup when
    // it runs.
    vm.notifyListener(() => {
      drawn = box.innerHTML;
    });
  });
  expect(drawn).toBe('<p>1</p>');

  await draw();
  expect(created).toHaveLength(1);
  await act(() => root.unmount());
  expect(vm.didUnMount).toHaveBeenCalledTimes(1);
  const done = vi.fn();
  // Unmounting took the callback away with listen(), and the function travels only through that
  // callback.
  vm.notifyListener(done);
  expect(done).not.toHaveBeenCalled();
});
