/** Draws what the sample guilds show: `npx tsx service/seed/make/guilds.ts` writes it into `seed/files`. */
import { chromium } from '@playwright/test';
import { ensureChromium } from '../../../tests/chromium.ts';
import { painter, svg } from './painter.ts';

/**
 * Each bar is given by its middle and centred on y 48, half of the 96-unit tile: [41, 44] starts
 * at x 37.5 and y 26.
 */
const capsules = (colour: string, bars: [x: number, height: number][], width = 7) =>
  bars
    .map(
      ([x, height]) =>
        `<rect x="${x - width / 2}" y="${48 - height / 2}" width="${width}" height="${height}" rx="${width / 2}" fill="${colour}"/>`,
    )
    .join('');
const tile = (colour: string, body: string) =>
  svg(96, 96, `<rect width="96" height="96" fill="${colour}"/>${body}`);

const browser = await chromium.launch({ executablePath: ensureChromium() });
/**
 * The pictures share this one page, so each call is awaited before the next changes it.
 */
const picture = painter(await browser.newPage());

const voices: [number, number][] = [
  [26, 18],
  [41, 44],
  [56, 30],
  [71, 14],
];
await picture('platform-xingyu.png', 96, 96, tile('#5B4FD6', capsules('#fff', voices)));
/**
 * Bulges to the right, from radius above the middle to radius below it: 12 runs from (50, 36) to
 * (50, 60).
 */
const arc = (radius: number) =>
  `<path d="M${38 + radius} ${48 - radius}a${radius * 1.4} ${radius * 1.4} 0 0 1 0 ${radius * 2}" fill="none" stroke="#fff" stroke-width="7" stroke-linecap="round"/>`;
await picture(
  'platform-huisheng.png',
  96,
  96,
  tile('#2C7F8C', `<circle cx="32" cy="48" r="7" fill="#fff"/>${arc(12)}${arc(24)}`),
);
await picture('guild-cangyu.png', 96, 96, tile('#E9EAFD', capsules('#4A4ED6', voices)));
await picture(
  'guild-yuejian.png',
  96,
  96,
  tile('#1F4A59', '<path d="M58 22a28 28 0 1 0 16 40 24 24 0 0 1-16-40Z" fill="#F6DFA0"/>'),
);
// Drawn in 342 × 232 units and shown at twice that size. The four grey lines shorten by 14 units
// each, from 150 to 108.
await picture(
  'guild-license.jpg',
  684,
  464,
  svg(
    342,
    232,
    `<rect width="342" height="232" fill="#F6EFDF"/><rect x="14" y="14" width="314" height="204" fill="none" stroke="#C9A24B" stroke-width="3"/>
    <circle cx="171" cy="48" r="14" fill="#C8453B"/><rect x="116" y="72" width="110" height="8" rx="4" fill="#4B4034"/>
    ${[102, 122, 142, 162].map((y, row) => `<rect x="40" y="${y}" width="${150 - row * 14}" height="6" rx="3" fill="#B5AA95"/>`).join('')}
    <circle cx="262" cy="160" r="26" fill="none" stroke="#D4635A" stroke-width="3"/>`,
  ),
);
// The open browser would otherwise keep the script from ending.
await browser.close();
