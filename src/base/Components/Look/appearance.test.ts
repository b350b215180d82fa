// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest';
import {
  applyAppearanceMode,
  applyFontScale,
  followSystemAppearance,
  readAppearanceMode,
  readFontScaleStep,
} from './appearance';
import { getThemeMode, ThemeMode } from './themeMode';

/** A system whose colour scheme the test can switch. */
function systemScheme(dark: boolean) {
  // Plays the media query list. Each call of `matchMedia` gets this same object, so a later query
  // sees the switched value.
  const query = Object.assign(new EventTarget(), { matches: dark });
  vi.stubGlobal('matchMedia', () => query);
  return (nowDark: boolean) => {
    // The value has to change before the event, because the listener ignores the event's content
    // and asks `matchMedia` again.
    query.matches = nowDark;
    query.dispatchEvent(new Event('change'));
  };
}

/**
 * A page without the attribute counts as light.
 */
const shown = () => document.body.getAttribute('theme-mode') ?? 'light';

// Stored choices and a stubbed `matchMedia` would otherwise leak into the next test.
beforeEach(() => {
  localStorage.clear();
  vi.unstubAllGlobals();
});

describe('font scale', () => {
  // Blank texts are the tricky ones: `Number('')` is 0, which would pass for the smallest step.
  // Out of range, fractional and non-numeric texts also give the standard step 1.
  it.each([
    [null, 1],
    ['', 1],
    ['  ', 1],
    [' 3 ', 3],
    ['0', 0],
    ['8', 8],
    ['9', 1],
    ['-1', 1],
    ['3.5', 1],
    ['big', 1],
  ])('reads the stored %j as step %i', (stored, step) => {
    if (stored !== null) localStorage.setItem('zr-web-font-scale-step', stored);
    expect(readFontScaleStep()).toBe(step);
  });

  // The scale keeps two decimals, so the standard size is written as '1.00' and not '1'.
  it.each([
    [0, '0.95'],
    [1, '1.00'],
    [3, '1.10'],
    [8, '1.35'],
  ])('writes step %i as %s', (step, scale) => {
    applyFontScale(step);
    expect(document.documentElement.style.getPropertyValue('--zr-font-scale')).toBe(scale);
  });
});

describe('appearance', () => {
  // The comparison is exact: 'Dark' with a capital is unknown and leaves the choice to the system.
  it.each([
    [null, 'system'],
    ['dark', 'dark'],
    ['light', 'light'],
    ['Dark', 'system'],
  ])('reads the stored %j as %s', (stored, mode) => {
    if (stored !== null) localStorage.setItem('zr-web-appearance-mode', stored);
    expect(readAppearanceMode()).toBe(mode);
  });

  it('marks the page and remembers the theme', () => {
    applyAppearanceMode('dark');
    // One call has to show in three places: the page's attribute, the theme store and the stored
    // `theme-mode`.
    expect([shown(), getThemeMode(), localStorage.getItem('theme-mode')]).toEqual([
      'dark',
      ThemeMode.dark,
      '1',
    ]);
    applyAppearanceMode('light');
    expect([shown(), getThemeMode(), localStorage.getItem('theme-mode')]).toEqual([
      'light',
      ThemeMode.light,
      '0',
    ]);
  });

  it('follows the system only while the choice is left to it', () => {
    const change = systemScheme(true);
    applyAppearanceMode(readAppearanceMode());
    // The listener answers only later changes, so the line above has to set the first theme.
    followSystemAppearance();
    expect(shown()).toBe('dark');
    change(false);
    expect(shown()).toBe('light');

    // Stored without being applied: the listener reads the choice again at each change, so the
    // system's turn to dark no longer counts.
    localStorage.setItem('zr-web-appearance-mode', 'light');
    change(true);
    expect(shown()).toBe('light');
  });

  it('is light where the system cannot be asked', () => {
    // Neither applying nor following may throw when the function doesn't exist.
    vi.stubGlobal('matchMedia', undefined);
    applyAppearanceMode('system');
    followSystemAppearance();
    expect(shown()).toBe('light');
  });
});
