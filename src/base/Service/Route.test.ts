// @vitest-environment happy-dom
import { createElement } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RouteManager } from './Route';

const route = RouteManager.shared;
const view = (path: string) => createElement('p', null, path);
const shown = vi.fn();
let stop: () => void;

beforeEach(() => {
  // Replacing the entry resets the address between tests without making the history longer.
  window.history.replaceState({}, '', '/index.html?sid=2');
  for (const path of ['/', '/contacts']) route.register(path, () => view(path));
  // One mock takes both the view and the path, so its calls also show which came first.
  route.onView = shown;
  stop = route.subscribe(shown);
  shown.mockClear();
});
afterEach(() => {
  stop();
  vi.restoreAllMocks();
});

test('a pushed path shows its page and keeps the query, which tells whose window this is', () => {
  const entries = window.history.length;
  route.push('/contacts');
  expect(window.location.pathname + window.location.search).toBe('/contacts?sid=2');
  expect(window.history.length).toBe(entries + 1);
  // The view is handed over before the subscribers hear the path.
  expect(shown.mock.calls).toEqual([[view('/contacts')], ['/contacts']]);
});

test('a path without a page only becomes the current one', () => {
  const push = vi.spyOn(window.history, 'pushState');
  // show sets the current path first and returns when it finds no view, before it touches the
  // history or calls anybody.
  route.push('/nowhere');
  expect(route.currentPath).toBe('/nowhere');
  expect(push).not.toHaveBeenCalled();
  expect(shown).not.toHaveBeenCalled();
});

test('in the desktop shell the page keeps the address that a reload needs', () => {
  const push = vi.spyOn(window.history, 'pushState');
  window.poweredByShell = true;
  route.push('/contacts');
  // Taken back at once, or later tests would get no history entries.
  window.poweredByShell = undefined;
  expect(shown).toHaveBeenCalledWith('/contacts');
  expect(push).not.toHaveBeenCalled();
});

test('going back shows the page of the address and adds no entry', () => {
  const push = vi.spyOn(window.history, 'pushState');
  window.history.replaceState({}, '', '/contacts');
  // replaceState fires no popstate, so the test sends the event itself, as going back would.
  window.dispatchEvent(new PopStateEvent('popstate'));
  expect(shown).toHaveBeenLastCalledWith('/contacts');
  // The page's own file name stands for its start.
  window.history.replaceState({}, '', '/index.html');
  window.dispatchEvent(new PopStateEvent('popstate'));
  expect(shown).toHaveBeenLastCalledWith('/');
  expect(push).not.toHaveBeenCalled();
});

// A restored page makes two calls, the view and then the path; an ordinary load makes none.
test.each([
  [true, 2],
  [false, 0],
])('the page-shown event counts when the browser restored the page: %s', (persisted, calls) => {
  window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted }));
  expect(shown).toHaveBeenCalledTimes(calls);
});
