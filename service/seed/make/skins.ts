/** Draws the sample skins of top cards: `npx tsx service/seed/make/skins.ts` writes them into `seed/files`. */
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from '@playwright/test';
import { ensureChromium } from '../../../tests/chromium.ts';

/**
 * Resolved from the module's own address, so the script writes to the same folder whatever
 * directory it is started from.
 */
const folder = fileURLToPath(new URL('../files/', import.meta.url));

/**
 * Each key becomes part of a file name, so `dawn` ends up as `skin-dawn.png`. A value holds just
 * the inner markup, drawn for a canvas of 170 by 118. The waves of `tide` thin out and fade
 * downwards: row 0 is 5 wide with opacity 0.95, row 4 is 2.6 wide with 0.31.
 */
const skins = {
  dawn: `<defs><linearGradient id="a" x2="0" y2="1"><stop stop-color="#F8D9C4"/><stop offset="1" stop-color="#B9A5E8"/></linearGradient></defs>
    <rect width="170" height="118" fill="url(#a)"/><circle cx="118" cy="52" r="20" fill="#FFF3DC"/>
    <path d="M0 88q42-26 85-8t85-10v48H0Z" fill="#8F7BD0" opacity=".7"/><path d="M0 102q50-20 96-6t74-8v30H0Z" fill="#6C58B4"/>`,
  tide: `<rect width="170" height="118" fill="#12395C"/>
    ${[0, 1, 2, 3, 4].map((row) => `<path d="M-10 ${46 + row * 17}q22-16 45 0t45 0 45 0 45 0 45 0" fill="none" stroke="#7FD0DF" stroke-width="${5 - row * 0.6}" opacity="${0.95 - row * 0.16}"/>`).join('')}
    <circle cx="40" cy="26" r="11" fill="#F3E7B8"/>`,
  ember: `<rect width="170" height="118" fill="#2B1626"/><path d="M85 108c-34 0-44-22-34-42 6-12 16-16 16-34 16 8 22 20 22 30 6-4 8-10 8-16 18 14 26 62-12 62Z" fill="#E4572E"/>
    <path d="M85 108c-18 0-22-14-15-25 5-8 11-10 12-20 12 8 24 45 3 45Z" fill="#F8C15C"/>
    ${[22, 46, 124, 148].map((x, index) => `<circle cx="${x}" cy="${28 + index * 13}" r="${2.5 - index * 0.3}" fill="#F8A15C"/>`).join('')}`,
};

const browser = await chromium.launch({ executablePath: ensureChromium() });
/**
 * The viewport has the size of the drawing, and the factor of 2 doubles the pixels, so each
 * picture is 340 by 236.
 */
const page = await browser.newPage({ viewport: { width: 170, height: 118 }, deviceScaleFactor: 2 });
for (const [name, drawing] of Object.entries(skins)) {
  // Without the reset of margins the drawing would be shifted and cut off at the edge.
  await page.setContent(
    `<style>*{margin:0}svg{display:block}</style><svg xmlns="http://www.w3.org/2000/svg" width="170" height="118">${drawing}</svg>`,
  );
  await page.screenshot({ path: join(folder, `skin-${name}.png`) });
}
await browser.close();
