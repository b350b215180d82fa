// @vitest-environment happy-dom
import { act, type KeyboardEvent, type ReactNode, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { clockListKeyHandler } from './CalendarClockPanel';
import { HallDialog } from './HallDialog';
import { HallTextArea, HallTextInput } from './HallTextFields';
import { placeMenu } from './menuPlacement';
import { moveInEntries } from './moveInEntries';

let root: Root;
beforeEach(() => {
  // React expects this flag where `act` is used, and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => {
  // Unmount first, while the container is still in the page, so that the effects clean up after
  // themselves before the body is emptied for the next test.
  act(() => root.unmount());
  document.body.replaceChildren();
  vi.unstubAllGlobals();
});

/**
 * `act` lets rendering and effects finish, so the lines after it see the final page.
 */
const draw = (view: ReactNode) => act(() => root.render(view));
/**
 * The event has to bubble, because React listens at its root and not at the element itself. It is
 * cancelable so that `preventDefault` has an effect.
 */
const press = (key: string, target: EventTarget, init: KeyboardEventInit = {}) =>
  act(() =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...init })),
  );

it('Escape closes the upper dialog only, and none while a word is being composed or a write runs', () => {
  const closed: string[] = [];
  const dialogs = (busy: boolean) => (
    <>
      <HallDialog title="下" onCancel={() => closed.push('下')} />
      <HallDialog title="上" closeDisabled={busy} onCancel={() => closed.push('上')} />
    </>
  );
  // While the upper dialog is busy, Escape must not fall through to the lower one either.
  draw(dialogs(true));
  press('Escape', document.body);
  draw(dialogs(false));
  press('Escape', document.body, { isComposing: true });
  // A call, say, has come above them.
  document.body.insertAdjacentHTML('beforeend', '<div aria-modal="true"><button>接听</button></div>');
  const answer = document.body.lastElementChild!.querySelector('button')!;
  answer.focus();
  // The focus lies in a foreign modal element, so this Escape belongs to that one. Up to here
  // three presses have closed nothing.
  press('Escape', answer);
  expect(closed).toEqual([]);
  // With the focus back on the body the upper dialog hears Escape again, although the foreign
  // element is still in the page.
  answer.blur();
  press('Escape', document.body);
  expect(closed).toEqual(['上']);
});

it('the Tab key stays in a dialog whose focused button has gone', () => {
  draw(
    <>
      <button type="button">below</button>
      <HallDialog title="上" onCancel={() => {}} />
    </>,
  );
  // Blurring leaves the focus on the body, as happens when a focused button is removed. Tab must
  // then land in the dialog and not on the button below it.
  act(() => (document.activeElement as HTMLElement).blur());
  press('Tab', document.body);
  expect(document.activeElement?.getAttribute('aria-label')).toBe('关闭上');
});

it('arrow keys lead through a list of members, and the Tab key goes on from its end', () => {
  draw(
    // biome-ignore lint/a11y/noStaticElementInteractions: as the pickers use it
    <div onKeyDown={moveInEntries}>
      <input type="search" />
      {['阿鹿', '白榆', '小满', '糯米'].map((name) => (
        <button key={name} type="button" disabled={name === '白榆'}>
          {name}
        </button>
      ))}
    </div>,
  );
  // The first two matches in document order: the search field and the button of 阿鹿.
  const [search, first] = document.querySelectorAll<HTMLElement>('input, button');
  const after = (...keys: string[]) => {
    // Each key goes to whatever has the focus by then, so the keys build on one another.
    for (const key of keys) press(key, document.activeElement!);
    return document.activeElement!.textContent;
  };
  search.focus();
  // The search field is no entry, so the handler leaves its Tab alone. A dispatched event does not
  // move the focus by itself, hence it stays.
  press('Tab', search);
  expect(document.activeElement).toBe(search);
  first.focus();
  // ArrowUp on the first entry stays there, and ArrowDown skips the disabled 白榆 and gets to 小满.
  // Home leads back to 阿鹿, from where Tab jumps to the last entry, 糯米.
  expect([after('ArrowUp', 'ArrowDown'), after('Home', 'Tab')]).toEqual(['小满', '糯米']);
});

it.each([
  ['a line is stored by Enter, once', HallTextInput, 'Enter', ['commit 新']],
  ['a text takes Enter as a new line, and is stored when left', HallTextArea, 'Enter', ['commit 新']],
  ['Escape brings the old text back', HallTextArea, 'Escape', ['reset']],
])('%s', (_, Field, key, expected) => {
  const done: string[] = [];
  const Form = () => {
    const [value, setValue] = useState('新');
    return (
      <Field
        value={value}
        onChange={setValue}
        onCommit={(text: string) => done.push(`commit ${text}`)}
        onReset={() => done.push('reset')}
      />
    );
  };
  draw(<Form />);
  const field = document.querySelector<HTMLInputElement>('input, textarea')!;
  act(() => field.focus());
  press('Enter', field, { isComposing: true });
  press(key, field);
  act(() => field.blur());
  // The list covers all three steps: the composing Enter adds nothing, a line is not stored a
  // second time on leaving, and after Escape leaving stores nothing.
  expect(done).toEqual(expected);
});

it.each([
  ['ArrowDown', '23', '00'],
  ['ArrowUp', '00', '23'],
  ['End', '05', '23'],
  ['Home', '05', '00'],
  ['a', '05', undefined],
])('in a list of hours %s on %s gives %s', (key, value, next) => {
  const onChange = vi.fn();
  const event = { key, preventDefault: vi.fn(), currentTarget: document.createElement('button') };
  clockListKeyHandler(event as unknown as KeyboardEvent<HTMLElement>, value, 24, onChange);
  // Without a call `lastCall` is undefined, which is what the row for an unknown key expects. The
  // ends wrap: one after 23 is 00.
  expect(onChange.mock.lastCall?.[0]).toBe(next);
  // A key that the list does not use keeps its default action.
  expect(event.preventDefault).toHaveBeenCalledTimes(next ? 1 : 0);
});

it.each([
  ['below, where there is room', 100, {}, { top: 126, left: 50, width: 80, side: 'bottom' }],
  ['above, near the lower edge', 550, {}, { top: 344, side: 'top' }],
  ['right edges in line', 100, { align: 'end', width: 100 }, { left: 30, width: 100 }],
  ['as wide as the anchor and more', 100, { matchAnchorWidth: true, widthOffset: 20 }, { width: 100 }],
  ['never beyond the window', 100, { crossOffset: 900 }, { left: 712 }],
] as const)('a menu stands %s', (_, top, options, place) => {
  // The anchor is 80 wide and 20 high. At 550 the menu would need 570 + 6 + 200 = 776 of 600, so
  // it goes above: 550 - 6 - 200 = 344. With the right edges in line, 130 - 100 gives 30.
  const anchor = { top, bottom: top + 20, left: 50, right: 130 };
  const menu = { width: 80, height: 200 };
  // Only the fields named in a row are compared. The shift of 900 ends at 712, which leaves 8 to
  // the right edge: 800 - 80 - 8.
  expect(placeMenu(anchor, menu, { width: 800, height: 600 }, options)).toMatchObject(place);
});
