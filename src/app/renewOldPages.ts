import { ZRApp } from '../base/Service/ZRApp';

/**
 * The Back button brings a page back as it was left: a login page with what was typed, or the chats of somebody who
 * has logged out since.
 */
export function renewOldPages(): void {
  const wasLoggedIn = ZRApp.shared.isLogined() && window.location.pathname !== '/login';
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted && !(wasLoggedIn && ZRApp.loginInfo.isStored())) window.location.reload();
  });
}
