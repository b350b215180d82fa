/**
 * Draws the pictures of file types in `public/assets/file-types`. Run `npx tsx tools/fileTypePictures.ts`; needs
 * Chromium at /usr/bin/chromium and pngquant. The pictures are checked in.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from '@playwright/test';

/** A file block is 64 wide; twice that for dense screens. */
const SIZE = 128;

/**
 * A single letter is set larger than a word of three. The baseline is lowered by 0.36 of the size
 * to centre the text around 13.6: a W of 7.4 stands at about 16.26, PDF at 4.6 at about 15.26. The
 * stroke is turned off because the white one of the surrounding svg would be inherited and thicken
 * the letters.
 */
const letters = (text: string) => {
  const size = text.length === 1 ? 7.4 : 4.6;
  return `<text x="12" y="${13.6 + size * 0.36}" font-size="${size}" text-anchor="middle" fill="#fff" stroke="none">${text}</text>`;
};
/**
 * Each key becomes the name of a picture, so renaming one leaves the old file in place.
 */
const TYPES = {
  word: { ground: '#2D64C8', sign: letters('W') },
  excel: { ground: '#1B7F53', sign: letters('X') },
  ppt: { ground: '#B4481E', sign: letters('P') },
  pdf: { ground: '#C2363A', sign: letters('PDF') },
  zip: { ground: '#8A6414', sign: letters('ZIP') },
  rar: { ground: '#8A6414', sign: letters('RAR') },
  file: { ground: '#5F6577', sign: '<path d="M9.2 12.4h5.6M9.2 15.6h3.4"/>' },
};

const target = join(import.meta.dirname, '../public/assets/file-types');
mkdirSync(target, { recursive: true });

const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
const page = await browser.newPage({ viewport: { width: SIZE, height: SIZE } });
const files: string[] = [];
for (const [name, { ground, sign }] of Object.entries(TYPES)) {
  // The view of 32 units starts at -4, which leaves a margin around the sheet; at a SIZE of 128
  // one unit is 4 pixels. The sign comes last and so lies over the sheet.
  await page.setContent(
    `<body style="margin:0;background:${ground}">
      <svg width="${SIZE}" height="${SIZE}" viewBox="-4 -4 32 32" fill="none" stroke="#fff" stroke-width="1.3"
        stroke-linecap="round" stroke-linejoin="round" font-family="'Noto Sans CJK SC',sans-serif" font-weight="700">
        <path d="M13.4 4.2H7.8c-1.1 0-2 .9-2 2v11.6c0 1.1.9 2 2 2h8.4c1.1 0 2-.9 2-2V9l-4.8-4.8Z"/>
        <path d="M13.4 4.2V9h4.8"/>${sign}
      </svg>`,
  );
  const file = join(target, `${name}.png`);
  // The background is kept here, since the colour of the ground fills the whole square.
  await page.screenshot({ path: file });
  files.push(file);
}
await browser.close();
execFileSync('pngquant', ['--force', '--ext', '.png', '--speed', '1', '--strip', '32', '--', ...files]);
