// @vitest-environment happy-dom
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { dialog } from '../../../base/Components/Look/dialog';
import { toast } from '../../../base/Components/Look/toast';
import { hasUnsent } from '../../../base/Service/unsent';
import { HallApiError } from '../../core/api/HallApiError';
import { HallInlineTextField } from './HallInlineTextField';
import { HallNumberField } from './HallNumberField';

let root: Root;
// Fake timers let the tests step through the delay before a write; the flag tells React that `act`
// is in use here.
beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.useFakeTimers();
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
// Unmounting comes first, so that the fields clean up while the fake clock and the globals they
// ran with are still in place.
afterEach(() => {
  act(() => root.unmount());
  document.body.replaceChildren();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const draw = (view: ReactNode) => act(() => root.render(view));
const field = () => document.querySelector<HTMLInputElement>('input, textarea')!;
const focus = () => act(() => field().focus());
/**
 * The asynchronous `act` also waits for the promises that a save on blur sets going.
 */
const leave = () => act(async () => field().blur());
/**
 * The asynchronous variant lets promises settle between timers, which a write started by a timer
 * needs.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

/** As a browser does it, which React notices only through the element's own setter. */
function type(text: string): void {
  // React remembers an input's last value through a property of its own on the element. The
  // prototype's setter goes past it, so the event counts as a change. Asking the field for its
  // prototype makes this work for inputs and text areas alike.
  const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field()), 'value')!;
  act(() => {
    set!.call(field(), text);
    field().dispatchEvent(new Event('input', { bubbles: true }));
  });
}

describe('a number', () => {
  const onCommit = vi.fn(async (_value: string, _token: string) => {});
  const number = (value: number | string, token: string, precision?: number) => (
    <HallNumberField
      title="任务值"
      min={1}
      max={60}
      {...{ value, precision, onCommit }}
      concurrencyToken={token}
    />
  );
  beforeEach(() => onCommit.mockClear());

  // From 5 the key leads to 6. "六" is no number to count from, so the next press starts at the
  // minimum, 1.
  it('is turned by the arrow keys, whatever stands there', () => {
    draw(number(5, 'v1'));
    const press = (key: string) =>
      act(() => void field().dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })));
    press('ArrowUp');
    expect(field().value).toBe('6');
    type('六');
    press('ArrowUp');
    expect(field().value).toBe('1');
  });

  // Focus alone doesn't hold the field: it still follows its owner to 7 and "v2". The first key is
  // typed on that version, so "v2" is what gets written, although "v3" arrives before the second
  // key.
  it('is written once, a moment after the last key, with the version that was there at the first', async () => {
    draw(number(5, 'v1'));
    focus();
    draw(number(7, 'v2'));
    expect(field().value).toBe('7');
    type('1');
    draw(number(9, 'v3'));
    type('12');
    // After 399 ms nothing is written yet. Another 10 ms and leaving the field must make one write
    // between them, not two.
    await wait(399);
    expect(onCommit).not.toHaveBeenCalled();
    await wait(10);
    await leave();
    expect(onCommit.mock.calls).toEqual([['12', 'v2']]);
  });

  it('typed on while it is written is written once more, and never taken away', async () => {
    let end = () => {};
    // Keeps the first write open until the test calls `end`, so that typing falls into the middle
    // of it.
    onCommit.mockImplementationOnce(() => new Promise((resolve) => (end = resolve)));
    draw(number(5, 'v1'));
    focus();
    type('4');
    await wait(500);
    type('48');
    // The owner already shows the stored 4 while "48" stands in the field; neither this nor the
    // end of the write may replace the newer text.
    draw(number(4, 'v2'));
    await act(async () => end());
    expect(field().value).toBe('48');
    await wait(500);
    expect(onCommit.mock.calls.map(([value]) => value)).toEqual(['4', '48']);
    expect(document.activeElement).toBe(field());
  });

  it('typed again while it is written follows its owner afterwards', async () => {
    let end = () => {};
    onCommit.mockImplementationOnce(() => new Promise((resolve) => (end = resolve)));
    draw(number(5, 'v1'));
    focus();
    type('4');
    await wait(500);
    // Going to "48" and back to "4" ends at the text that is already being written, so leaving
    // adds no second write. With nothing left to store, the field then follows its owner to 9.
    type('48');
    type('4');
    await leave();
    draw(number(4, 'v2'));
    await act(async () => end());
    draw(number(9, 'v3'));
    expect(field().value).toBe('9');
    expect(onCommit).toHaveBeenCalledOnce();
  });

  // Leaving without typing writes nothing, even though the value changed from 5 to 7 meanwhile. An
  // emptied field isn't written either and goes back to the owner's current 7.
  it('that was only looked at, or emptied, stays as it is', async () => {
    draw(number(5, 'v1'));
    focus();
    draw(number(7, 'v2'));
    await leave();
    focus();
    type('');
    await leave();
    expect(onCommit).not.toHaveBeenCalled();
    expect(field().value).toBe('7');
  });

  // 99 is above the maximum of 60. A whole second passes without a write or a refusal being
  // checked for; leaving then brings back 5 and shows the allowed range.
  it('out of range waits for more digits, and is refused when it is left', async () => {
    draw(number(5, 'v1'));
    focus();
    type('99');
    await wait(1000);
    expect(onCommit).not.toHaveBeenCalled();
    await leave();
    expect(onCommit).not.toHaveBeenCalled();
    expect(field().value).toBe('5');
    expect(document.querySelector('[role="alert"]')?.textContent).toBe('请输入 1 到 60 之间的整数');
  });

  // With two decimals: ".5" lies below the minimum of 1, "007.25" loses its leading zeros, "1.234"
  // is refused rather than cut, "5.0" equals the stored "5.00" and so needs no write, and "61" is
  // above the maximum.
  it.each([
    ['.5', undefined, true],
    ['007.25', '7.25', false],
    ['1.234', undefined, true],
    ['5.0', undefined, false],
    ['61', undefined, true],
  ])('with decimals typed as %s is written as %s', async (text, written, refused) => {
    draw(number('5.00', 'v1', 2));
    focus();
    type(text);
    await leave();
    // `lastCall` is undefined when nothing was written, which covers both the refused and the
    // unchanged texts.
    expect(onCommit.mock.lastCall?.[0]).toBe(written);
    expect(document.querySelector('[role="alert"]') !== null).toBe(refused);
    // The next typing takes the message away at once, without waiting for the field to be left.
    type('6');
    expect(document.querySelector('[role="alert"]')).toBeNull();
  });
});

describe('a text that could not be stored', () => {
  const onSave = vi.fn(async (_text: string, _token: string) => {});
  const text = (value: string, token: string) => (
    <HallInlineTextField
      title="欢迎词"
      minLength={1}
      maxLength={20}
      {...{ value, onSave }}
      concurrencyToken={token}
    />
  );
  const mark = () => document.querySelector('[role="status"]')?.textContent;
  // Each test starts with "新" typed over the stored "旧", in a field that still has the focus.
  beforeEach(() => {
    onSave.mockClear();
    draw(text('旧', 'v1'));
    focus();
    type('新');
  });

  it('since somebody else has changed it says so, and is stored when it is left once more', async () => {
    // Draws the other person's text and version before the save fails, so the field has them at
    // hand when it hears of the conflict.
    onSave.mockImplementationOnce(async () => {
      root.render(text('别人写的', 'v2'));
      throw new HallApiError(409, 'X', '冲突');
    });
    await leave();
    expect(field().value).toBe('新');
    expect(mark()).toBe('“欢迎词”已被其他设备更新，再次确认将覆盖，按 Esc 可改用新内容');
    focus();
    await leave();
    // The second attempt carries "v2": after the conflict the kept text counts as typed on the
    // newer version, which is what lets it overwrite.
    expect(onSave.mock.calls).toEqual([
      ['新', 'v1'],
      ['新', 'v2'],
    ]);
    expect(mark()).toBeUndefined();
  });

  it('stays, and says that it is not stored', async () => {
    onSave.mockRejectedValueOnce(new HallApiError(400, 'X', '不行'));
    await leave();
    expect([field().value, mark()]).toEqual(['新', '欢迎词尚未保存']);
    focus();
    // An empty text breaks the minimum length of 1, and the mark gives that reason instead of the
    // general one.
    type('');
    await leave();
    expect(mark()).toBe('欢迎词不能为空，尚未保存');
  });

  it('holds the page but while it is being stored, and a failure is told to whoever has gone on', async () => {
    const told = vi.spyOn(toast, 'error').mockImplementation(() => {});
    onSave.mockRejectedValueOnce(new HallApiError(400, 'X', '不行'));
    await leave();
    draw(
      <HallInlineTextField
        {...{ title: '欢迎词', minLength: 1, maxLength: 20, value: '旧', onSave }}
        concurrencyToken="v1"
        shown={false}
      />,
    );
    // A field that isn't shown is still in the document, keeps its text and goes on counting as
    // unsent.
    expect([hasUnsent(), field().value]).toEqual([true, '新']);
    let refuse = (_failure: Error) => {};
    // A save without an answer yet: while it is under way the text no longer counts as unsent.
    onSave.mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)));
    focus();
    await leave();
    expect(hasUnsent()).toBe(false);
    // The field is gone before the refusal comes, so no mark can show it and a toast has to, with
    // the field's title in front.
    draw(null);
    await act(async () => refuse(new HallApiError(400, 'X', '不行')));
    expect(told).toHaveBeenLastCalledWith('欢迎词：不行');
  });

  it('is thrown away by Escape only when somebody says so', async () => {
    // The first answer keeps the text, the second throws it away. Neither Escape may lead to a
    // save.
    const confirm = vi.spyOn(dialog, 'confirm').mockResolvedValueOnce(false).mockResolvedValueOnce(true);
    const pressEscape = () =>
      act(async () => {
        field().dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
      });
    await pressEscape();
    expect(field().value).toBe('新');
    focus();
    await pressEscape();
    expect(field().value).toBe('旧');
    expect(onSave).not.toHaveBeenCalled();
    confirm.mockRestore();
  });
});
