// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ZRViewQueue } from './ZRViewQueue';

let root: Root;
let frame: HTMLElement;
let queue: ZRViewQueue;

beforeEach(() => {
  // The queue also removes views by time, so the tests move the clock by hand.
  vi.useFakeTimers();
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  frame = document.body.appendChild(document.createElement('div'));
  root = createRoot(frame);
  act(() =>
    root.render(
      <ZRViewQueue
        onContext={(handle) => {
          // The queue hands itself out here, and the tests drive it through this handle.
          queue = handle;
        }}
      >
        <p>base</p>
      </ZRViewQueue>,
    ),
  );
});

afterEach(() => {
  act(() => root.unmount());
  frame.remove();
  vi.useRealTimers();
});

const shown = () => [...frame.querySelectorAll('p')].map((view) => view.textContent);
const push = (name: string) => act(() => queue.push(<p>{name}</p>));
const pop = () => act(() => queue.pop());
/**
 * Finds a layer by its whole text, so the names within a test must differ.
 */
const layer = (name: string) =>
  [...frame.querySelectorAll('.zr-viewqueue-view')].find((view) => view.textContent === name)!;
/**
 * The event bubbles like a real one, so one sent from inside a view reaches its layer too.
 */
const slideEnds = (target: Element) =>
  act(() => target.dispatchEvent(new Event('transitionend', { bubbles: true })));

test('a popped view leaves after its own slide, whatever moves inside it', () => {
  push('a');
  pop();
  // The count drops at once, while the view is still drawn until its slide has ended.
  expect(queue.viewCount()).toBe(0);
  slideEnds(layer('a').querySelector('p')!);
  expect(shown()).toEqual(['base', 'a']);
  slideEnds(layer('a'));
  expect(shown()).toEqual(['base']);
});

test('a popped view leaves when no slide is reported at all', () => {
  push('a');
  pop();
  // Without any event only a timer can remove the view.
  act(() => vi.advanceTimersByTime(1000));
  expect(shown()).toEqual(['base']);
});

test('the end of the slide in does not cut the slide out short', () => {
  push('a');
  // Here 600 ms pass after the push but only 300 after the pop. A removal timed from the push
  // would already have taken the view away.
  act(() => vi.advanceTimersByTime(300));
  pop();
  act(() => vi.advanceTimersByTime(300));
  expect(shown()).toEqual(['base', 'a']);
});

test('two quick pops remove one view', () => {
  push('a');
  push('b');
  pop();
  pop();
  // The second pop comes while b is still leaving and must not take a along.
  expect(queue.viewCount()).toBe(1);
  slideEnds(layer('b'));
  expect(shown()).toEqual(['base', 'a']);
});

test('a view pushed over one that is leaving does not bring it back', () => {
  push('a');
  pop();
  push('b');
  // The leaving view is still drawn below the new one, but no longer counts.
  expect(shown()).toEqual(['base', 'a', 'b']);
  slideEnds(layer('a'));
  expect(shown()).toEqual(['base', 'b']);
  expect(queue.viewCount()).toBe(1);
});

test('listeners hear of every change, and of nothing when nothing changed', () => {
  const listener = vi.fn();
  queue.addRouteListener(listener);
  const expectCalls = (calls: number) => {
    expect(listener).toHaveBeenCalledTimes(calls);
    // Clearing makes each check count only the calls since the one before.
    listener.mockClear();
  };
  pop();
  expectCalls(0);
  push('a');
  expectCalls(1);
  // The end of a slide in changes nothing, whereas a pop is heard twice: when it starts and when
  // the view is gone.
  slideEnds(layer('a'));
  expectCalls(0);
  pop();
  expectCalls(1);
  slideEnds(layer('a'));
  expectCalls(1);
  push('a');
  push('b');
  expectCalls(2);
  // Two views go at once, yet listeners are called a single time.
  act(() => queue.popToRoot());
  expectCalls(1);
  act(() => queue.replaceToRoot(<p>c</p>));
  expectCalls(1);
  expect(shown()).toEqual(['base', 'c']);
});

test('replacing the root by a view with its key keeps that view, another key starts afresh', () => {
  const page = (key: string) => <textarea key={key} />;
  act(() => queue.replaceToRoot(page('a')));
  const first = frame.querySelector('textarea');
  push('over it');
  act(() => queue.replaceToRoot(page('a')));
  // The same DOM element means that React kept the view, and with it whatever was typed there.
  expect(frame.querySelector('textarea')).toBe(first);
  act(() => queue.replaceToRoot(page('b')));
  expect(frame.querySelector('textarea')).not.toBe(first);
});
