import { Listeners } from '../../../im/Listeners';
import { StorageService } from '../../Utils/StorageService';

/**
 * The page's theme, kept apart from the application object so that the look depends on nothing else.
 */
export enum ThemeMode {
  light = 0,
  dark = 1,
}

const storageKey = 'theme-mode';
const attribute = 'theme-mode';
const listeners = new Listeners<[]>();
let current = ThemeMode.light;

export function getThemeMode(): ThemeMode {
  return current;
}

export function setThemeMode(mode: ThemeMode): void {
  current = mode;
  // Taken away first, so that whoever observes the attribute sees a change each time.
  document.body.removeAttribute(attribute);
  if (mode === ThemeMode.dark) document.body.setAttribute(attribute, 'dark');
  StorageService.shared.keep(storageKey, String(mode));
  listeners.tell();
}

/** Calls the listener after each time the theme is set; returns the function that ends this. */
export function subscribeThemeMode(listener: () => void): () => void {
  return listeners.add(listener);
}
