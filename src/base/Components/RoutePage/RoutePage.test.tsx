// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RouteContext } from '../../Service/Route';
import { hasUnsent, useUnsent } from '../../Service/unsent';
import { dialog } from '../Look/dialog';
import { KitProvider } from '../Look/KitProvider';
import { RoutePage } from './RoutePage';

let root: Root;
let frame: HTMLElement;
/**
 * RoutePage passes itself to its render function, so this is the component instance, and the tests
 * push and pop on it as a section would.
 */
let page: RouteContext;
const onClose = vi.fn();

beforeEach(() => {
  // The slide of a leaving page runs on timers, which slides() below moves forward by hand.
  vi.useFakeTimers();
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  frame = document.body.appendChild(document.createElement('div'));
  root = createRoot(frame);
  const render = (context: RouteContext) => {
    page = context;
    return 'root';
  };
  act(() =>
    root.render(
      <KitProvider>
        <RoutePage title="设置" onClose={onClose} render={render} />
      </KitProvider>,
    ),
  );
});

afterEach(() => {
  act(() => root.unmount());
  frame.remove();
  vi.useRealTimers();
  onClose.mockClear();
});

const titles = () => [...frame.querySelectorAll('.zr-route-header-title')].map((title) => title.textContent);
const finishButton = () => frame.querySelector<HTMLButtonElement>('.ant-btn');
/**
 * One button serves for both back and close: it leaves the top sub-page, or calls onClose when
 * there is none.
 */
const back = () => act(() => frame.querySelector<HTMLElement>('.zr-route-header-close')!.click());
/**
 * A second is enough for a page that was popped to finish sliding out. Until then it is still in
 * the document, so checks that it is gone come after this.
 */
const slides = () => act(() => vi.advanceTimersByTime(1000));

test('the finish button belongs to the top page, its state to the whole page', () => {
  const onFinish = vi.fn();
  act(() =>
    page.push(<i />, {
      title: '备注',
      showFinishButton: true,
      finishButtonTitle: '保存',
      onFinish,
      // Called by push() before the sub-page is added, so the button is already disabled when it
      // first appears.
      onFinishContext: (context) => context.disable(true),
    }),
  );
  expect(titles()).toEqual(['设置', '备注']);
  expect(finishButton()?.textContent).toBe('保存');
  expect(finishButton()?.disabled).toBe(true);

  act(() => page.disable(false));
  act(() => finishButton()!.click());
  expect(onFinish).toHaveBeenCalledOnce();

  // Leaving a sub-page resets the loading state but not the disabled one, so the button of the
  // next page comes up disabled. Without a finishButtonTitle it falls back to "完成".
  act(() => page.disable(true));
  back();
  slides();
  expect(finishButton()).toBeNull();
  act(() => page.push(<i />, { showFinishButton: true }));
  expect(finishButton()?.textContent).toBe('完成');
  expect(finishButton()?.disabled).toBe(true);
});

test('back leaves a page unless it refuses, then closes', () => {
  let canPop = false;
  // The closure reads the variable at every press, so changing it below changes the answer without
  // another push.
  act(() => page.push(<i>sub</i>, { canPop: () => canPop }));
  back();
  slides();
  expect(frame.querySelector('i')).not.toBeNull();
  canPop = true;
  back();
  slides();
  expect(frame.querySelector('i')).toBeNull();
  expect(onClose).not.toHaveBeenCalled();
  // No sub-page is left, so this press reaches onClose.
  back();
  expect(onClose).toHaveBeenCalledOnce();
});

test('a double press on back leaves one page, and the header still names the one below', () => {
  act(() => page.push(<i />, { title: '一' }));
  act(() => page.push(<b />, { title: '二' }));
  slides();
  back();
  // The first press cut the list from two pages to one. The queue refuses a second pop during the
  // slide, so the list stays at one and still matches what is drawn.
  back();
  slides();
  expect(titles()).toEqual(['设置', '一']);
  expect(frame.querySelector('i')).not.toBeNull();
  expect(frame.querySelector('b')).toBeNull();
});

function Unsent() {
  useUnsent(true);
  return <i />;
}

test('back asks only about what would be lost with the page, and once', async () => {
  const ask = vi.spyOn(dialog, 'confirm').mockResolvedValue(true);
  // Being async, it can be given to act(), which then also waits for the updates that follow the
  // answer to the dialog.
  const press = async () => back();
  // Unsent text in a separate root, there before the page is pushed. The sub-page asks only about
  // what was added after its own opening, so back does not ask.
  const beside = createRoot(document.createElement('div'));
  act(() => beside.render(<Unsent />));
  act(() => page.push(<b />));
  await press();
  slides();
  expect([ask.mock.calls.length, frame.querySelector('b')]).toEqual([0, null]);
  act(() => beside.unmount());

  const canPop = vi.fn(() => false);
  // With asksToLeave, back goes straight to pop(): canPop is consulted once and the general
  // question is not put.
  act(() => page.push(<Unsent />, { canPop, asksToLeave: true }));
  await press();
  expect([ask.mock.calls.length, canPop.mock.calls.length]).toEqual([0, 1]);
  canPop.mockReturnValue(true);
  // Called directly, pop() consults canPop but never asks about unsent text; only the back button
  // does.
  act(() => page.pop());
  // It has been sent, and only slides out.
  expect([frame.querySelector('i') !== null, hasUnsent()]).toEqual([true, false]);
  slides();

  // It is being sent, unlike what is written on the page after it.
  act(() => page.push(<Unsent />));
  // Loading marks the pages in the queue as being stored, so their unsent text no longer counts
  // and back leaves without asking.
  act(() => page.loading(true));
  expect(hasUnsent()).toBe(false);
  await press();
  slides();
  // A push sets loading back to false, so what is written on this new page counts again. The
  // dialog is answered with no, and the page stays.
  act(() => page.push(<Unsent />));
  ask.mockResolvedValueOnce(false);
  await act(press);
  expect([ask.mock.calls.length, frame.querySelector('i') !== null]).toEqual([1, true]);
  // Drops all sub-pages without consulting canPop or the dialog.
  act(() => page.popToRoot());
  ask.mockClear();

  act(() => page.push(<Unsent />, { canPop: () => false }));
  // Has to come after the push, which would reset it. Nothing is asked about text that is being
  // stored, but canPop can still hold the page.
  act(() => page.loading(true));
  await press();
  expect([ask.mock.calls.length, frame.querySelector('i') !== null]).toEqual([0, true]);
  act(() => page.loading(false));
  act(() => page.popToRoot());

  act(() => page.push(<Unsent />));
  // mockClear() has removed only the recorded calls, so the dialog still answers yes, and the page
  // goes after one question.
  await act(press);
  expect(ask).toHaveBeenCalledOnce();
  slides();
  expect(frame.querySelector('i')).toBeNull();
});
