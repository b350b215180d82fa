// @vitest-environment happy-dom
import { act, createRef, type ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { beside } from './beside';
import { Layer } from './Layer';

let root: Root;
let frame: HTMLElement;
const anchor = createRef<HTMLButtonElement>();
const place = beside({ side: 'bottom' });

// The anchor has to be in the document and focused before a layer opens, because a layer remembers
// the focused element as the one to return to.
beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  frame = document.body.appendChild(document.createElement('div'));
  root = createRoot(frame);
  draw(null);
  anchor.current!.focus();
});

afterEach(() => {
  // Unmounting comes first: it lets the layers take down their listeners and their places among
  // the open ones, and React remove its portals while they are still in the body.
  act(() => root.unmount());
  document.body.replaceChildren();
});

/**
 * The button and the paragraph keep their places between drawings, so the anchor stays the same
 * element; draw(null) unmounts just the layers.
 */
const draw = (layers: ReactNode) =>
  act(() =>
    root.render(
      <>
        <button ref={anchor} type="button">
          开
        </button>
        <p>旁边</p>
        {layers}
      </>,
    ),
  );
const press = (target: Element) =>
  act(() => void target.dispatchEvent(new MouseEvent('mousedown', { bubbles: true })));
const typeEscape = (target: Element = document.activeElement!, init: KeyboardEventInit = {}) =>
  act(() => {
    const event = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true, ...init });
    target.dispatchEvent(event);
  });
const $ = (selector: string) => document.querySelector<HTMLElement>(selector)!;

test('a press outside closes it, one inside, on its anchor or on what it opened elsewhere does not', () => {
  const dismiss = vi.fn();
  // The list lies outside the layer in the document but inside it in React's tree, so the layer's
  // capture handler hears the press and marks it as one inside.
  draw(
    <Layer anchor={anchor} place={place} onDismiss={dismiss}>
      <i>里面</i>
      {createPortal(<u>它的列表</u>, document.body)}
    </Layer>,
  );
  // React knows nothing of this dialog. It is spared by its class, and because it doesn't contain
  // the anchor.
  const dialog = document.body.appendChild(document.createElement('div'));
  dialog.className = 'ant-modal-root';
  for (const target of [$('i'), $('u'), anchor.current!, dialog]) press(target);
  expect(dismiss).not.toHaveBeenCalled();
  press($('p'));
  expect(dismiss).toHaveBeenCalledOnce();
});

test('Escape closes the top layer only, and neither what stands beneath nor a word that is being composed', () => {
  const [lower, upper, page] = [vi.fn(), vi.fn(), vi.fn()];
  document.body.addEventListener('keydown', page, { once: true });
  draw(
    <>
      <Layer anchor={anchor} place={place} onDismiss={lower}>
        <b />
      </Layer>
      <Layer anchor={anchor} place={place} onDismiss={upper} focus="first">
        <input role="combobox" aria-controls="list" aria-expanded="true" />
      </Layer>
    </>,
  );
  // This Escape belongs to the input method, so neither layer may take it.
  typeEscape(anchor.current!, { isComposing: true });
  page.mockClear();
  // The field says that its list is expanded, so the key is left to that list and the upper layer
  // stays.
  typeEscape($('input'));
  expect(upper).not.toHaveBeenCalled();
  // Pressed outside both layers, the key goes to the one opened last. The mocks close nothing, so
  // both layers are still there when the calls are counted.
  typeEscape(anchor.current!);
  expect([lower, upper].map((one) => one.mock.calls.length)).toEqual([0, 1]);
  expect(page).not.toHaveBeenCalled();
});

test('the focus goes into the layer, round inside it, and back', () => {
  // This document lays nothing out, so everything counts as visible.
  HTMLElement.prototype.checkVisibility ??= () => true;
  draw(
    <Layer anchor={anchor} place={place} focus="first" holdTab>
      <input />
      <button type="button">好</button>
    </Layer>,
  );
  expect(document.activeElement).toBe($('input'));
  // Shift+Tab on the first control has to wrap round to the last one, the button.
  const tab = new KeyboardEvent('keydown', { key: 'Tab', shiftKey: true, bubbles: true });
  act(() => void $('input').dispatchEvent(tab));
  expect(document.activeElement?.textContent).toBe('好');
  // Unmounting the layer gives the focus back to the anchor, which had it when the layer opened.
  draw(null);
  expect(document.activeElement).toBe(anchor.current);
});

// With a mask the layer's listener on the document stands back and the sheet's own handler
// dismisses; if both acted, the count would be two.
test('a press on the sheet below closes it and takes no focus away', () => {
  const dismiss = vi.fn();
  draw(
    <Layer place={place} onDismiss={dismiss} mask="sheet" focus="none">
      <i />
    </Layer>,
  );
  // Has to be cancelable, or defaultPrevented would stay false whatever the handler does.
  const event = new MouseEvent('mousedown', { bubbles: true, cancelable: true });
  act(() => void $('.sheet').dispatchEvent(event));
  expect(event.defaultPrevented).toBe(true);
  expect(dismiss).toHaveBeenCalledOnce();
});

test('it stands as high as the dialog that it opens from', () => {
  const dialog = document.body.insertBefore(document.createElement('div'), frame);
  dialog.style.zIndex = '1200';
  // The order is set on the parent of the aria-modal element, which is where the layer reads it.
  dialog.innerHTML = '<div aria-modal="true"><button>开</button></div>';
  const inDialog = { current: dialog.querySelector('button') };
  draw(<Layer anchor={inDialog} place={place} className="upper" />);
  expect($('.upper').style.zIndex).toBe('1200');
  // The layer stays mounted and merely gets another anchor, so its effect has to run again and
  // clear the 1200 it took from the dialog.
  draw(<Layer anchor={anchor} place={place} className="lower" />);
  expect($('.lower').style.zIndex).toBe('');
});
