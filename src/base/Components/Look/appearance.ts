/*
 * Reads, applies and saves two choices of the user: light or dark, and the font size. Reading
 * turns a missing or unknown text into a default, applying puts a value on the page without
 * storing the choice, and saving does both. At the start the stored mode needs applying once,
 * since `followSystemAppearance` reacts only to later changes.
 */
import { StorageService } from '../../Utils/StorageService';
import { setThemeMode, ThemeMode } from './themeMode';

export type AppearanceMode = 'system' | 'light' | 'dark';

const modeKey = 'zr-web-appearance-mode';
const fontScaleKey = 'zr-web-font-scale-step';
export const standardFontScaleStep = 1;
const darkPreference = '(prefers-color-scheme: dark)';

export function readAppearanceMode(): AppearanceMode {
  const mode = StorageService.shared.getItem(modeKey);
  return mode === 'light' || mode === 'dark' ? mode : 'system';
}

export function applyAppearanceMode(mode: AppearanceMode): void {
  // An explicit mode wins over the system. Without `matchMedia` the expression is undefined, which
  // `!!` turns into false, so the page is light.
  const dark = mode === 'dark' || (mode === 'system' && !!window.matchMedia?.(darkPreference).matches);
  setThemeMode(dark ? ThemeMode.dark : ThemeMode.light);
}

export function saveAppearanceMode(mode: AppearanceMode): void {
  StorageService.shared.keep(modeKey, mode);
  applyAppearanceMode(mode);
}

/** Follows the system's colour scheme for as long as the stored mode leaves the choice to it. */
export function followSystemAppearance(): void {
  // The listener is never removed, so one call per page is enough.
  window.matchMedia?.(darkPreference).addEventListener('change', () => {
    if (readAppearanceMode() === 'system') applyAppearanceMode('system');
  });
}

/** The user's font size: a step from 0 to 8, where 1 is the standard size. */
export function readFontScaleStep(): number {
  const text = StorageService.shared.getItem(fontScaleKey)?.trim();
  // An empty text must not reach `Number`, which would make it 0, a valid step.
  const step = text ? Number(text) : Number.NaN;
  return Number.isInteger(step) && step >= 0 && step <= 8 ? step : standardFontScaleStep;
}

export function applyFontScale(step: number): void {
  // Each step adds 0.05: step 0 gives 0.95, step 8 gives 1 + 0.05 * 7 = 1.35. The range isn't
  // checked here.
  const scale = 1 + 0.05 * (step - standardFontScaleStep);
  document.documentElement.style.setProperty('--zr-font-scale', scale.toFixed(2));
}

export function saveFontScaleStep(step: number): void {
  StorageService.shared.keep(fontScaleKey, String(step));
  applyFontScale(step);
}
