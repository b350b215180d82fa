// @vitest-environment happy-dom
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { theme } from 'antd';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { KitProvider } from './KitProvider';
import { palette } from './palette.generated';
import { setThemeMode, ThemeMode } from './themeMode';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

/**
 * Exposes the kit's ground colour as a data attribute; its input holds text that a remount would
 * lose.
 */
function Ground() {
  return <input data-ground={theme.useToken().token.colorBgContainer} />;
}

it('changes the theme in every root without losing what is typed there', () => {
  // Separate roots share no React context, so a change of theme has to reach both through the
  // store outside React.
  const roots = [document.createElement('div'), document.createElement('div')];
  const grounds = () => roots.map((root) => root.querySelector('input')?.dataset.ground);
  act(() => {
    for (const root of roots) {
      createRoot(root).render(
        <KitProvider>
          <Ground />
        </KitProvider>,
      );
    }
  });
  const field = roots[0].querySelector('input')!;
  // Set on the element and not through React, so the text survives only while the same DOM node
  // stays.
  field.value = '写到一半';
  expect(grounds()).toEqual(['#ffffff', '#ffffff']);

  act(() => setThemeMode(ThemeMode.dark));
  expect(grounds()).toEqual(['#1f2230', '#1f2230']);
  expect(roots[0].querySelector('input')).toBe(field);
  expect(field.value).toBe('写到一半');
});

it('gives the kit the colours of the page', () => {
  // Each run of white space becomes one blank, so line breaks and indents in the style sheet don't
  // matter.
  const css = readFileSync(join(import.meta.dirname, 'tokens.css'), 'utf8').replace(/\s+/g, ' ');
  // What stands before the dark selector counts as light, what follows it as dark.
  const [light, dark] = css.split('body[theme-mode="dark"]');
  for (const [name, value] of Object.entries(palette.light)) {
    expect(light).toContain(`--zr-${name}: ${value};`);
  }
  for (const [name, value] of Object.entries(palette.dark)) {
    // A colour that the dark block doesn't set again keeps its light value, so it is looked up
    // there.
    const set = dark.includes(`--zr-${name}:`) ? dark : light;
    expect(set).toContain(`--zr-${name}: ${value};`);
  }
});
