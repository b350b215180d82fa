/**
 * Draws the signs beside the names of official accounts and visitors in `public/identity_icon`. Run
 * `npx tsx tools/identityIcons.ts`; needs Chromium at /usr/bin/chromium and pngquant. They are checked in.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { Icon } from '../src/base/Components/Look/Icon.tsx';

/** For dense screens. */
const SCALE = 3;

/**
 * Keys are the file names. The official sign is rendered to text from the icon component, so it
 * follows changes made there once this is run again.
 */
const SIGNS = {
  official: {
    width: 18,
    height: 18,
    drawing: renderToStaticMarkup(createElement(Icon, { name: 'verified-solid', size: 18 })),
  },
  visitor: {
    width: 48,
    height: 24,
    drawing: `<svg viewBox="0 0 48 24"><rect x="4" y="3" width="40" height="18" rx="6" fill="#e9eafd"/>
      <text x="24" y="16.4" font-size="12" text-anchor="middle" fill="#4a4ed6" font-family="Noto Sans CJK SC">访客</text></svg>`,
  },
};

const target = join(import.meta.dirname, '../public/identity_icon');
mkdirSync(target, { recursive: true });

const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
const files: string[] = [];
for (const [name, { width, height, drawing }] of Object.entries(SIGNS)) {
  // The signs differ in size, so each gets its own page. Width and height count before scaling: 18
  // by 18 becomes 54 pixels square, 48 by 24 becomes 144 by 72.
  const page = await browser.newPage({ viewport: { width, height }, deviceScaleFactor: SCALE });
  // Without the margin and the inline display, the drawing starts exactly in the corner and isn't
  // cut off. The colour is there for drawings that take that of the text.
  await page.setContent(`<style>body { margin: 0; color: #6366f1 } svg { display: block }</style>${drawing}`);
  const file = join(target, `${name}.png`);
  await page.screenshot({ path: file, omitBackground: true });
  files.push(file);
}
await browser.close();
// Reduces the screenshots in place to 32 colours.
execFileSync('pngquant', ['--force', '--ext', '.png', '--speed', '1', '--strip', '32', '--', ...files]);
