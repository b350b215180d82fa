// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { ZRApp } from '../base/Service/ZRApp';
import { renewOldPages } from './renewOldPages';

const reload = vi.spyOn(window.location, 'reload').mockImplementation(() => {});
beforeEach(() => reload.mockClear());

// The columns are the token when the page starts, the stored one on return, whether the page was
// kept by the browser, and the expected reloads.
test.each([
  ['a main page whose login is the stored one', 'mine', 'mine', true, 0],
  ['one whose login was replaced', 'mine', 'newer', true, 1],
  ['one whose login has ended', 'mine', null, true, 1],
  ['a login page, after its login too', '', 'mine', true, 1],
  ['a page that was loaded anew', '', null, false, 0],
])('%s', (_, token, stored, persisted, reloads) => {
  // The listener is caught instead of added, so those of earlier cases can't reload as well.
  const added = vi.spyOn(window, 'addEventListener').mockImplementation(() => {});
  Object.assign(ZRApp.loginInfo, { token });
  renewOldPages();
  const show = added.mock.lastCall![1] as unknown as (event: { persisted: boolean }) => void;
  added.mockRestore();
  // The login page's empty token becomes `mine`, as after a login; it then equals the stored one,
  // and only the state at the start can cause the reload.
  Object.assign(ZRApp.loginInfo, { token: token || 'mine' });
  if (stored) localStorage.setItem('token', stored);
  else localStorage.removeItem('token');
  show({ persisted });
  expect(reload).toHaveBeenCalledTimes(reloads);
});
