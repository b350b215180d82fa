import { StorageService } from '../base/Utils/StorageService';

const key = 'zr-ask-notification';

/**
 * Desktop notifications are asked for after a login. The page is then being left, where the question would
 * vanish unanswered, so the window remembers it for the page that comes next.
 */
export function askForNotificationsLater(): void {
  try {
    StorageService.shared.setItem(key, '1', true);
  } catch {
    // Without the window's storage nobody is asked; the browser's own settings remain.
  }
}

/** Asks once, at the first click: browsers refuse the question before one. */
export function askForNotifications(): void {
  if (StorageService.shared.getItem(key, true) !== '1' || !('Notification' in window)) return;
  const ask = () => {
    StorageService.shared.removeItem(key, true);
    if (Notification.permission === 'default') Notification.requestPermission();
  };
  window.addEventListener('click', ask, { once: true, capture: true });
}
