/**
 * Makes the pictures of the sample decorations: `npx tsx service/decorations/make/pictures.ts` draws them in a
 * browser and writes them into `files`. Animations come from `tools/animations/decorations.ts` and must be there.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from '@playwright/test';
import { islandBars } from '../../../src/base/Components/Look/islandBars.ts';
import { ensureChromium } from '../../../tests/chromium.ts';
import { bubbleLayout, bubbleNames, waveFrames } from '../bubbles.ts';

const path = (place: string) => fileURLToPath(new URL(place, import.meta.url));
const drawing = (name: string) => readFileSync(path(`../drawings/${name}.svg`), 'utf8');
const output = (name: string) => join(path('../files'), name);
const address = (type: string, bytes: Buffer) => `data:${type};base64,${bytes.toString('base64')}`;
/**
 * Embeds the drawing as a data address, so that a page made with setContent needs no server to
 * load it.
 */
const svgAddress = (name: string) => address('image/svg+xml', Buffer.from(drawing(name)));

/**
 * One browser serves the whole run. Steps go one after another, as later ones read files that
 * earlier ones wrote.
 */
const browser = await chromium.launch({ executablePath: ensureChromium(), args: ['--disable-gpu'] });

/**
 * Sizes are in CSS pixels and scale multiplies the pixels written: a cover of 169 by 93 at scale 3
 * becomes 507 by 279.
 */
async function draw(
  name: string,
  [width, height]: [number, number],
  content: string,
  scale = 1,
): Promise<void> {
  const page = await browser.newPage({ viewport: { width, height }, deviceScaleFactor: scale });
  await page.setContent(`<style>*{margin:0;box-sizing:border-box}body{overflow:hidden}</style>${content}`);
  // A screenshot taken before the images are decoded could miss them.
  await page.waitForFunction(() => [...document.images].every((image) => image.complete));
  // Without omitBackground the page's white would fill what should stay transparent.
  await page.screenshot({ path: output(`${name}.png`), omitBackground: true });
  await page.close();
}

const picture = (name: string, width: number, height: number) =>
  `<img src="${svgAddress(name)}" style="display:block;width:${width}px;height:${height}px;object-fit:contain">`;

/** A drawing by itself. */
const single = (name: string, width: number, height: number, scale = 1) =>
  draw(name, [width, height], picture(name, width, height), scale);

const SOURCE: [number, number] = [440, 200];
/** The room that a picture has on a card of the shop. */
const COVER: [number, number] = [169, 93];

for (const name of bubbleNames) {
  const layout = bubbleLayout(name);
  const { nine_slice: cut, border_width: border, outset, padding, decorations } = layout;
  // The wave has one drawing per frame; frame 0 becomes wave.png, its still picture.
  const source = name === 'wave' ? 'wave-0' : name;
  // Must come before the cover, which reads this PNG back from disk.
  await draw(name, SOURCE, picture(source, ...SOURCE));
  for (const { width, height } of decorations) await single(`${name}-decor_0`, width, height, 2);

  // The whole bubble around a word, stretched as the page does it.
  const sides = ({ top, right, bottom, left }: typeof cut, unit = '') =>
    [top, right, bottom, left].map((side) => side + unit).join(' ');
  const ornaments = decorations.map(({ anchor, width, height, x, y }) => {
    // The anchor names two edges, vertical first, and y and x are the distances from them. An
    // anchor of top_right with x 4 and y 2 becomes top:2px;right:4px.
    const [vertical, horizontal] = anchor.split('_');
    const place = `${vertical}:${y}px;${horizontal}:${x}px;width:${width}px;height:${height}px`;
    return `<img src="${svgAddress(`${name}-decor_0`)}" style="position:absolute;${place}">`;
  });
  const still = address('image/png', readFileSync(output(`${name}.png`)));
  // The border image takes the slices without a unit, because CSS counts them in pixels of the
  // picture, while border widths and paddings need px. The positions of the ornaments refer to the
  // inner box, which is at least 66 pixels high.
  await draw(
    `${name}-cover`,
    COVER,
    `<div style="display:grid;place-items:center;height:93px">
      <div style="padding:${sides(outset, 'px')}">
        <div style="position:relative;width:146px;height:${Math.max(66, layout.min_height)}px;padding:${sides(padding, 'px')};color:${layout.text_light};font:14px/22px 'Noto Sans CJK SC',sans-serif">
          <div style="position:absolute;inset:0;border-style:solid;border-width:${sides(border, 'px')};border-image:url(${still}) ${sides(cut)} fill stretch"></div>
          ${ornaments.join('')}
          <span style="position:relative">晚上好</span>
        </div>
      </div>
    </div>`,
    3,
  );
}
// The loop draws one picture per bubble name, so the right side of sunset is made here.
await draw('sunset-right', SOURCE, picture('sunset-right', ...SOURCE));

const { columns, frame_count, frame_width, frame_height } = waveFrames;
const frames = Array.from({ length: frame_count }, (_, frame) => picture(`wave-${frame}`, ...SOURCE));
// The grid fills row by row, which puts frame n in column n % columns. Rounding up gives a last,
// partly filled row its full height.
await draw(
  'wave-frames',
  [frame_width * columns, frame_height * Math.ceil(frame_count / columns)],
  `<div style="display:grid;grid-template-columns:repeat(${columns},${frame_width}px)">${frames.join('')}</div>`,
);

for (const name of ['wings', 'posy', 'badge', 'door']) await single(name, 240, 240);
await single('megaphone', 297, 198);
for (const name of ['bow', 'cat', 'letter', 'mint', 'peach', 'plane']) {
  // With border-box sizing the padding of 24 lies inside the 240, so the ornament is drawn within
  // 192 by 192.
  const content = picture(`${name}-decor_0`, 240, 240);
  await draw(`${name}-seat`, [240, 240], `<style>img{padding:24px}</style>${content}`);
}

/** Quiet enough to write on: an island of voices at the foot of an even sky. */
const skies = {
  harbour: { sky: ['#E8ECF8', '#F6ECE6'], far: '#D5D9EE', near: '#C3C6E6' },
  nightsea: { sky: ['#171A2B', '#262346'], far: '#282B4B', near: '#343463' },
};
for (const [name, { sky, far, near }] of Object.entries(skies)) {
  // Makes one layer of bars across 1280 pixels, with step as the distance between left edges: 16
  // gives 80 bars, 24 gives 54, the last one partly beyond the edge.
  const range = (step: number, width: number, tall: number, colour: string, shift: number) =>
    islandBars(Math.ceil(1280 / step), [
      { at: 0.2 + shift, height: 0.7, reach: 0.16 },
      { at: 0.62 + shift, height: 1, reach: 0.2 },
    ]).map((share, index) => {
      // A bar is at least as high as it is wide, so its top stays round. It also reaches its own
      // width below the canvas, which hides the round lower end.
      const height = Math.max(width, share * tall);
      return `<rect x="${index * step}" y="${800 - height}" width="${width}" height="${height + width}" rx="${width / 2}" fill="${colour}"/>`;
    });
  // The far bars come first in the SVG, so the near ones cover them.
  await draw(
    name,
    [1280, 800],
    `<svg width="1280" height="800" style="display:block"><defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="${sky[0]}"/><stop offset="1" stop-color="${sky[1]}"/></linearGradient></defs>
    <rect width="1280" height="800" fill="url(#sky)"/>${range(16, 9, 330, far, 0.14).join('')}${range(24, 14, 230, near, 0).join('')}</svg>`,
  );
}

/** Animations are also shown as stills: alone, and before the night that their light needs. */
const player = await browser.newPage();
// Nothing listens at this address; the route answers from disk. It gives the page a real origin
// from which the library, its wasm and the animations can be fetched.
await player.route('http://make.local/**', (route) => {
  const file = new URL(route.request().url()).pathname.slice(1);
  // The bare address gets an empty page, which goto needs before the script can be added.
  if (!file) return route.fulfill({ contentType: 'text/html', body: '' });
  const folder = file.endsWith('.pag') ? '../files/' : '../../../node_modules/libpag/lib/';
  const contentType = file.endsWith('.js') ? 'text/javascript' : 'application/wasm';
  return route.fulfill({ contentType, body: readFileSync(path(folder + file)) });
});
await player.goto('http://make.local/');
await player.addScriptTag({ url: 'http://make.local/libpag.min.js', type: 'module' });
// The number is the progress, from 0 to 1, at which the animation is frozen for its still.
for (const [name, moment] of Object.entries({ halo: 0.3, lotus: 0.5, comets: 0.32, lanterns: 0.7 })) {
  // The code runs in the page. It keeps the started library on globalThis, so the four animations
  // share it, and copies the 600 pixel canvas down to 360 after flush has drawn the frame and
  // before the view is destroyed.
  const still = await player.evaluate(
    `(async () => {
      globalThis.pag ??= await libpag.PAGInit({ locateFile: (file) => '/' + file });
      const file = await pag.PAGFile.load(await (await fetch('/${name}.pag')).arrayBuffer());
      const canvas = new OffscreenCanvas(600, 600);
      const view = await pag.PAGView.init(file, canvas, { useScale: false });
      view.setProgress(${moment});
      await view.flush();
      const small = document.createElement('canvas');
      small.width = small.height = 360;
      small.getContext('2d').drawImage(canvas, 0, 0, 360, 360);
      view.destroy();
      return small.toDataURL();
    })()`,
  );
  // Only the part after the comma of the data address is base64.
  writeFileSync(output(`${name}.png`), Buffer.from(String(still).split(',')[1]!, 'base64'));
  const night = 'display:grid;place-items:center;height:93px;border-radius:10px;background:#1A1822';
  // The cover uses the still from memory, centred as a 93 pixel square on the dark ground.
  await draw(
    `${name}-cover`,
    COVER,
    `<div style="${night}"><img src="${still}" style="width:93px;height:93px"></div>`,
    3,
  );
}

// An open browser would keep the process from ending. This also closes the player page.
await browser.close();
