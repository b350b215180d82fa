// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { RouteContext } from '../../Service/Route';
import { KitProvider } from '../Look/KitProvider';
import { toast } from '../Look/toast';
import { RoutePage } from '../RoutePage/RoutePage';
import { inputEditPush } from './inputEditPush';

// React expects this flag wherever `act` is used; without it, updates log a warning about the
// environment.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

test('the page keeps the text until it is saved, and closes only itself', async () => {
  const frame = document.body.appendChild(document.createElement('div'));
  // Assigned when RoutePage first calls `render` inside the `act` below, so it must not be read
  // before that.
  let page!: RouteContext;
  const render = (context: RouteContext) => {
    page = context;
    return null;
  };
  const root = createRoot(frame);
  act(() =>
    root.render(
      <KitProvider>
        <RoutePage render={render} />
      </KitProvider>,
    ),
  );
  const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
  const save = vi.fn();
  act(() => inputEditPush(page, '运营群', save, { maxCount: 5 }));

  // Looked up anew at each call, because the button comes and goes with the pushed page; `isOpen`
  // takes its presence as the page being open.
  const button = () => frame.querySelector<HTMLButtonElement>('.zr-route-header .ant-btn')!;
  const isOpen = () => !!button();
  // The async `act` also waits for the promise callbacks that the click sets off.
  const press = () => act(async () => button().click());
  const type = (text: string) => {
    const field = frame.querySelector('textarea')!;
    // React tracks the value set on the element itself, so the prototype's setter is called to
    // make the input event count as a change.
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!.set!.call(field, text);
    act(() => void field.dispatchEvent(new Event('input', { bubbles: true })));
  };

  expect(button().disabled).toBe(true);
  // With a limit of 5, the six characters of the second text are too many and the three of the
  // last one fit.
  for (const [text, disabled] of [
    ['', true],
    ['六个字太长了', true],
    ['新名字', false],
  ] as const) {
    type(text);
    expect(button().disabled).toBe(disabled);
  }

  save.mockRejectedValueOnce({ msg: '群名称含有违禁词' });
  await press();
  expect(error).toHaveBeenCalledWith('群名称含有违禁词');
  expect([isOpen(), button().className.includes('loading')]).toEqual([true, false]);

  let saved!: () => void;
  save.mockReturnValueOnce(new Promise<void>((resolve) => (saved = resolve)));
  await press();
  expect(save).toHaveBeenLastCalledWith('新名字');
  // Spied on before the page is popped by hand, so the one expected call is that one; a save that
  // ends later must not pop again.
  const pop = vi.spyOn(page, 'pop');
  act(() => page.pop());
  await act(async () => saved());
  expect(pop).toHaveBeenCalledOnce();

  // Whoever has gone on hears what was refused.
  act(() => page.popToRoot());
  act(() => inputEditPush(page, '运营群', save));
  type('新名字');
  let refuse!: (failure: object) => void;
  save.mockReturnValueOnce(new Promise<void>((_, reject) => (refuse = reject)));
  await press();
  // The page is gone before the refusal arrives, and the toast then carries the page's title,
  // built from the default subject.
  act(() => root.unmount());
  await act(async () => refuse({ msg: '备注含有违禁词' }));
  expect(error).toHaveBeenLastCalledWith('设置备注：备注含有违禁词');
});
