// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MessageText } from '../../../im/contents/MessageText';
import { Message } from '../../../im/Message';
import { ContentType } from '../../../im/wire';
import type { ConversationContext } from '../../Service/ConversationContext';
import type { MessageCellProps } from '../../Service/MessageManager';
import { MessageWrap } from '../../Service/Model';
import { ZRApp } from '../../Service/ZRApp';
import { DisplayRows } from './DisplayRows';
import { MessageList } from './MessageList';

const display = new DisplayRows();
const context = {} as ConversationContext;
let root: Root;
let list: MessageList;
/** Sequences of the rows drawn since the last look. */
let drawn: number[];

/**
 * It logs before it can throw, so `drawn` also holds rows that fail, and a row drawn twice appears
 * twice.
 */
function Cell({ message }: MessageCellProps) {
  drawn.push(message.messageSeq);
  if ((message.content as MessageText).text === 'broken') throw new Error('broken');
  return <p>{message.messageSeq}</p>;
}

/**
 * Rows with the same `seq` share their client number. Every row has timestamp 1, so all fall into
 * the same second, which the test of the date needs.
 */
function row(seq: number, text = ''): MessageWrap {
  const message = Object.assign(new Message(), { messageSeq: seq, clientMsgNo: `${seq}`, timestamp: 1 });
  message.content = new MessageText(text);
  return new MessageWrap(message);
}

/**
 * Waits in `act` until React has committed the rows and run their effects, then returns only what
 * this call drew. Each call starts a new array, so a result returned earlier doesn't change.
 */
async function draw(rows: MessageWrap[], selecting = false): Promise<number[]> {
  drawn = [];
  const nothing = () => {};
  const messages = display.build(rows, 0);
  await act(() =>
    root.render(
      <MessageList
        ref={(instance) => {
          // The callback is new with each draw, so React calls it with null before it passes the
          // instance again.
          if (instance) list = instance;
        }}
        context={context}
        messages={messages}
        selecting={selecting}
        announces={false}
        onScroll={nothing}
        onSight={nothing}
      />,
    ),
  );
  return drawn;
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  ZRApp.messageManager.registerCell(ContentType.text, () => Cell);
  document.body.innerHTML = '<div></div>';
  root = createRoot(document.body.firstElementChild!);
});
afterEach(async () => {
  // Unmounting comes first, since `act` still needs the global that the next line takes away.
  await act(() => root.unmount());
  vi.unstubAllGlobals();
});

it('draws a new row and the one before it, or only what it is told to', async () => {
  const rows = [1, 2, 3, 4, 5].map((seq) => row(seq));
  expect(await draw(rows)).toEqual([1, 2, 3, 4, 5]);
  const next = [...rows, row(6)];
  // Row 5 is drawn again because its `next` has changed from nothing to row 6; rows 1 to 4 keep
  // their props.
  expect(await draw(next)).toEqual([5, 6]);
  expect(await draw([row(0), ...next])).toEqual([0, 1]);
  // `redraw` doesn't pass through `draw`, so the log is emptied by hand.
  drawn = [];
  await act(() => list.redraw(rows[2]!));
  expect(drawn).toEqual([3]);
  // `selecting` is a prop of each row, so all six are drawn.
  expect(await draw(next, true)).toHaveLength(6);
});

it('goes on without a message that can not be drawn', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await draw([row(1), row(2, 'broken'), row(3)]);
  expect([...document.querySelectorAll('.zr-message-item p')].map((one) => one.textContent)).toEqual([
    '1',
    '3',
  ]);
  // The failed row keeps its empty element: `MessageList` uses the indexes of elements as indexes
  // into `messages`.
  expect(document.getElementById('message-2')?.innerHTML).toBe('');
});

it('never takes the date above an older message of the same second for the one that stood there', async () => {
  const newer = row(2);
  await draw([newer]);
  const date = document.getElementById('time-1');
  await draw([row(1), newer]);
  // Both dates have the same id, so only the old node itself can show that it was replaced. Had
  // none been found, `undefined` would fail here.
  expect(date?.isConnected).toBe(false);
  expect(document.getElementById('time-1')).not.toBeNull();
});

it('moves by arrows alone, and leaves keys that extend a selection or break a line to others', async () => {
  await draw([row(1), row(2)]);
  const [first, second] = [1, 2].map((seq) => document.getElementById(`message-${seq}`)!);
  // `dispatchEvent` returns false once a handler has called `preventDefault`, so true means that
  // the list left the key alone. That takes a cancelable event, and one that bubbles up to React's
  // listener at the root.
  const press = (key: string, held = {}) =>
    document.activeElement!.dispatchEvent(
      new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...held }),
    );
  second!.focus();
  expect([press('ArrowUp', { shiftKey: true }), press('Enter', { ctrlKey: true })]).toEqual([true, true]);
  expect(document.activeElement).toBe(second);
  expect(press('ArrowUp')).toBe(false);
  expect(document.activeElement).toBe(first);
});
