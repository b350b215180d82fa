/**
 * Draws the emoji pictures of `public/emoji` from the Noto set. Run `npx tsx tools/emojiPictures.ts`; needs Chromium
 * at /usr/bin/chromium and pngquant. The pictures are checked in.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import { DefaultEmojiService } from '../src/base/Service/EmojiService';

/** Twice the size of the largest place that shows them, for dense screens. */
const SIZE = 64;

/**
 * Paths start from the folder of this script, so it can be run from anywhere.
 */
const root = join(import.meta.dirname, '..');
const noto = join(root, 'node_modules/@iconify-json/noto');
const readJSON = (path: string) => JSON.parse(readFileSync(path, 'utf8'));
/**
 * The width and height beside the icons apply to each icon that names none of its own, with 16 as
 * the last resort.
 */
const { icons, width = 16, height = 16 } = readJSON(join(noto, 'icons.json'));
const names: Record<string, string> = readJSON(join(noto, 'chars.json'));

const target = join(root, 'public/emoji');
mkdirSync(target, { recursive: true });

const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
const page = await browser.newPage({ viewport: { width: SIZE, height: SIZE } });
const files: string[] = [];
for (const { key, name } of DefaultEmojiService.shared.getAllEmoji()) {
  // Spreading splits the key by code points, not by units of the text, so 👍 gives the single
  // number 1f44d.
  const code = [...key].map((character) => character.codePointAt(0)!.toString(16));
  // The whole sequence is tried first, joined as in 2764-fe0f, then its first code point alone.
  const icon = icons[names[code.join('-')] ?? names[code[0]]];
  if (!icon) throw new Error(`No picture for ${key} (${name})`);
  const box = `0 0 ${icon.width ?? width} ${icon.height ?? height}`;
  await page.setContent(
    `<body style="margin:0"><svg xmlns="http://www.w3.org/2000/svg" style="display:block" width="${SIZE}" height="${SIZE}" viewBox="${box}">${icon.body}</svg>`,
  );
  const file = join(target, `${name}.png`);
  // Without the page's white ground the picture stays transparent around the emoji.
  await page.screenshot({ path: file, omitBackground: true });
  files.push(file);
}
await browser.close();
// The extension .png together with --force makes pngquant write over the screenshots themselves.
// The 64 colours are also named in the licence note below, so change both together.
execFileSync('pngquant', ['--force', '--ext', '.png', '--speed', '1', '--strip', '64', '--', ...files]);

const licence = readFileSync(join(root, 'node_modules/opencc-js/LICENSES/Apache-2.0.txt'), 'utf8');
writeFileSync(
  join(target, 'LICENSE.txt'),
  `The pictures in this folder are drawn from Noto Emoji, Copyright Google Inc.
(https://github.com/googlefonts/noto-emoji), reduced to ${SIZE} pixels and 64 colours.
They are used under the Apache License, Version 2.0:

${licence}`,
);
