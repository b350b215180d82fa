/** Draws the pictures that people share as moments: `npx tsx service/seed/make/scenes.ts` writes them into `seed/files`. */
import { chromium } from '@playwright/test';
import { ensureChromium } from '../../../tests/chromium.ts';
import { painter, svg } from './painter.ts';

/**
 * Both the units of the drawings and the pixels of the pictures, so one unit is one pixel. The
 * shapes below carry 720 as plain numbers and don't follow this constant: with 360 here a picture
 * would show the upper left quarter of its scene.
 */
const SIDE = 720;
/**
 * Counts from 0, so the first repeated shape stays at the base position and the others move on by
 * their step: range(3) gives 0, 1 and 2.
 */
const range = (count: number) => Array.from({ length: count }, (_, index) => index);

/**
 * Each key becomes part of a file name. Scenes reuse the gradient ids a, b and c, which works
 * because each is drawn alone in the page. Scattered places come from remainders, so each run
 * draws the same: in city, building 2 begins at 250 + 178 = 428 and building 3 at 250 + 77 = 327.
 * Windows stand three to a row, and a remainder of 0 leaves one column dark, the left one in
 * building 0. In score, note 3 is raised by one step of 8, to y 162.
 */
const scenes: Record<string, string> = {
  stage: `<defs><linearGradient id="a" x2="0" y2="1"><stop stop-color="#241E4E"/><stop offset="1" stop-color="#7A3A86"/></linearGradient>
    <linearGradient id="b" x2="0" y2="1"><stop stop-color="#C9A5F7" stop-opacity=".75"/><stop offset="1" stop-color="#C9A5F7" stop-opacity=".1"/></linearGradient>
    <linearGradient id="c" x2="0" y2="1"><stop stop-color="#FFD98A" stop-opacity=".85"/><stop offset="1" stop-color="#FFD98A" stop-opacity=".15"/></linearGradient></defs>
    <rect width="720" height="720" fill="url(#a)"/><path d="M90 0h150l-20 530H-40Z" fill="url(#b)"/><path d="M480 0h150l130 530H500Z" fill="url(#b)"/><path d="M300 0h120l90 530H210Z" fill="url(#c)"/>
    <rect y="530" width="720" height="190" fill="#17132E"/><circle cx="350" cy="270" r="36" fill="#17132E"/><path d="M306 530V360q0-44 44-44t44 44v10l64-50 22 26-86 78v106Z" fill="#17132E"/>
    ${range(13)
      .map((index) => `<circle cx="${index * 60}" cy="${664 + (index % 3) * 12}" r="34" fill="#0D0A1D"/>`)
      .join('')}`,
  microphone: `<defs><radialGradient id="a" cx=".74" cy=".3" r=".7"><stop stop-color="#F2B05A"/><stop offset=".5" stop-color="#6B4A86"/><stop offset="1" stop-color="#2C2355"/></radialGradient></defs>
    <rect width="720" height="720" fill="url(#a)"/><rect y="600" width="720" height="120" fill="#1E1840"/><circle cx="190" cy="240" r="98" fill="#1A1538" stroke="#8A8FB5" stroke-width="8"/>
    <path d="M270 340v40a100 100 0 0 0 200 0v-40M370 480v120M290 600h160" fill="none" stroke="#AEB6D6" stroke-width="16" stroke-linecap="round"/>
    <rect x="295" y="110" width="150" height="300" rx="75" fill="#DDE2F2"/><path d="M295 290v45a75 75 0 0 0 150 0v-45Z" fill="#A9B1D0"/>
    ${range(5)
      .map((index) => `<path d="M300 ${150 + index * 28}h140" stroke="#8A93B8" stroke-width="5"/>`)
      .join('')}`,
  score: `<rect width="720" height="720" fill="#7F92CC"/><g transform="rotate(-8 360 360)"><rect x="150" y="70" width="420" height="580" rx="10" fill="#FFFDF6"/>
    ${range(5)
      .map((staff) =>
        range(5)
          .map(
            (line) =>
              `<path d="M190 ${130 + staff * 100 + line * 12}h340" stroke="#B9BCCB" stroke-width="2.5"/>`,
          )
          .join(''),
      )
      .join('')}
    ${range(14)
      .map((index) => {
        const x = 220 + (index % 4) * 86;
        const y = 170 + Math.floor(index / 4) * 100 - ((index * 7) % 5) * 8;
        return `<ellipse cx="${x}" cy="${y}" rx="14" ry="10" fill="#22264A"/><path d="M${x + 13} ${y}v-56" stroke="#22264A" stroke-width="5"/>`;
      })
      .join(
        '',
      )}</g><path d="m470 610 150-210 44 32-150 210-56 20Z" fill="#F09A3E"/><path d="m458 662 12-52 44 32Z" fill="#F7E2C4"/>`,
  headphones: `<rect width="720" height="720" fill="#F4C24D"/><path d="M170 430V350a190 190 0 0 1 380 0v80" fill="none" stroke="#26264A" stroke-width="40"/>
    <rect x="120" y="390" width="96" height="180" rx="40" fill="#7748E4"/><rect x="504" y="390" width="96" height="180" rx="40" fill="#7748E4"/><rect x="196" y="400" width="34" height="160" rx="17" fill="#26264A"/><rect x="490" y="400" width="34" height="160" rx="17" fill="#26264A"/>
    ${[50, 110, 70, 130, 60].map((height, index) => `<rect x="${292 + index * 30}" y="${470 - height / 2}" width="14" height="${height}" rx="7" fill="#26264A"/>`).join('')}`,
  city: `<defs><linearGradient id="a" x2="0" y2="1"><stop stop-color="#1B2147"/><stop offset="1" stop-color="#4B5291"/></linearGradient></defs><rect width="720" height="720" fill="url(#a)"/><circle cx="570" cy="120" r="52" fill="#FBE9B7"/><circle cx="548" cy="106" r="46" fill="#232A55"/>
    ${range(9)
      .map((index) => {
        const top = 250 + ((index * 89) % 190);
        const windows = range(24)
          .filter((window) => (window * 7 + index * 5) % 3)
          .map(
            (window) =>
              `<rect x="${index * 82 + 12 + (window % 3) * 22}" y="${top + 20 + Math.floor(window / 3) * 48}" width="10" height="18" fill="#FFD778"/>`,
          );
        return `<rect x="${index * 82}" y="${top}" width="76" height="${720 - top}" fill="#161B3B"/>${windows.join('')}`;
      })
      .join('')}`,
  noodles: `<rect width="720" height="720" fill="#3F5C58"/><circle cx="360" cy="380" r="270" fill="#F5F1E6"/><circle cx="360" cy="380" r="232" fill="#B8512B"/><circle cx="360" cy="380" r="210" fill="#EBB14C"/>
    ${range(8)
      .map(
        (index) =>
          `<path d="M${200 + index * 14} ${300 + index * 26}q90-60 170 0t150-10" fill="none" stroke="#F7DA95" stroke-width="11" stroke-linecap="round"/>`,
      )
      .join('')}
    <ellipse cx="280" cy="310" rx="66" ry="54" fill="#fff"/><circle cx="284" cy="314" r="26" fill="#F2982F"/><path d="M420 270q60-50 100 10" fill="none" stroke="#3C7A44" stroke-width="22" stroke-linecap="round"/>
    <path d="M430 60 640 330M480 30l200 260" stroke="#8C4A26" stroke-width="14" stroke-linecap="round"/>`,
  record: `<rect width="720" height="720" fill="#D8673A"/><rect x="70" width="580" height="720" fill="#F4E6D2"/><circle cx="350" cy="370" r="250" fill="#25232D"/>
    ${range(5)
      .map(
        (index) =>
          `<circle cx="350" cy="370" r="${120 + index * 26}" fill="none" stroke="#3A3745" stroke-width="3"/>`,
      )
      .join('')}
    <circle cx="350" cy="370" r="84" fill="#E3A13C"/><circle cx="350" cy="370" r="12" fill="#25232D"/><circle cx="590" cy="110" r="44" fill="#6E6A73"/><path d="M590 110v230l-60 110" fill="none" stroke="#8E8A92" stroke-width="16" stroke-linecap="round"/>`,
  window: `<rect width="720" height="720" fill="#CFE0D6"/><rect x="110" y="60" width="500" height="440" fill="#F6FAF5" stroke="#fff" stroke-width="20"/><path d="M360 60v440M110 280h500" stroke="#fff" stroke-width="16"/><rect y="540" width="720" height="180" fill="#C98C5E"/>
    <path d="M360 470Q250 400 240 250q100 40 120 180 10-150 110-210 0 170-110 250Z" fill="#3E8B57"/><path d="M360 470Q180 460 150 370q130 0 210 100 70-110 200-90-40 90-200 90Z" fill="#2F7047"/><path d="M280 460h160l-22 140H302Z" fill="#DE6A43"/>`,
};

/**
 * One browser serves the whole run. ensureChromium gives the path of the program to start, so it
 * has to return before the launch.
 */
const browser = await chromium.launch({ executablePath: ensureChromium() });
/**
 * One page is enough, since the painter sets size and content anew for each picture.
 */
const picture = painter(await browser.newPage());
// A new entry in scenes is drawn without a change here. Two scenes can't share a name, as object
// keys are unique, so no picture overwrites another within a run.
for (const [name, body] of Object.entries(scenes)) {
  // The .jpg ending makes the painter write a JPEG, which has no transparency; each scene
  // therefore paints a rectangle over the full square before its other shapes. The wait matters:
  // the next round resizes and refills the same page.
  await picture(`scene-${name}.jpg`, SIDE, SIDE, svg(SIDE, SIDE, body));
}
// Comes after the last awaited picture, because closing takes the page along. While the browser
// runs, the script would not end.
await browser.close();
