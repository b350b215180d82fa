/**
 * Makes the sample pictures, clips and documents: `npx tsx service/seed/make/media.ts` draws them in a browser
 * and writes them into `seed/files`.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from '@playwright/test';
import { ensureChromium } from '../../../tests/chromium.ts';
import { gif } from './gif.ts';
import { painter, svg } from './painter.ts';
import { speech } from './speech.ts';

const folder = fileURLToPath(new URL('../files/', import.meta.url));
const library = (name: string) => fileURLToPath(new URL(`../../../node_modules/${name}`, import.meta.url));

const browser = await chromium.launch({ executablePath: ensureChromium() });
const page = await browser.newPage();

/**
 * The painter and the later steps share one page and replace its content, so the steps have to
 * stay in sequence.
 */
const picture = painter(page);

/**
 * The argument is the height of the sun's centre: at 380 its lower edge reaches 454, and the sea,
 * painted later from 430 down, covers that part. The strips of light widen from 120 to 200 units
 * but stay centred on x 860, under the sun.
 */
const sea = (sun: number) =>
  svg(
    1280,
    720,
    `<defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="#3B2A6B"/><stop offset=".6" stop-color="#D0557F"/><stop offset="1" stop-color="#F6A95B"/></linearGradient>
    <linearGradient id="sea" x2="0" y2="1"><stop stop-color="#C76A6F"/><stop offset="1" stop-color="#2C2457"/></linearGradient></defs>
    <rect width="1280" height="720" fill="url(#sky)"/><circle cx="860" cy="${sun}" r="74" fill="#FFE3A1"/>
    <path d="M0 430 240 210 420 360 600 260 760 430Z" fill="#2C2457"/><path d="M640 430q180-90 380-40 140 30 260-20v60Z" fill="#43306F"/>
    <rect y="430" width="1280" height="290" fill="url(#sea)"/>
    ${[0, 1, 2, 3, 4, 5].map((row) => `<rect x="${800 - row * 8}" y="${450 + row * 36}" width="${120 + row * 16}" height="7" rx="3.5" fill="#FFE3A1" opacity="${0.8 - row * 0.12}"/>`).join('')}
    <path d="M340 520h130l-26 34h-78Z" fill="#1C1738"/><path d="M398 510V420l60 84Z" fill="#F8EFE2"/><path d="M392 510v-76l-42 70Z" fill="#E3D3C0"/>`,
  );

await picture('sunset.jpg', 1280, 720, sea(380));
// The seven bars stand evenly about the middle: the highlighted fourth runs from x 428 to 472 and
// so is centred on 450. documents.ts packs this picture into an archive.
await picture(
  'poster.jpg',
  900,
  1280,
  svg(
    900,
    1280,
    `<rect width="900" height="1280" fill="#231B4D"/><circle cx="450" cy="470" r="300" fill="#322668"/>
    ${[90, 210, 330, 430, 330, 210, 90].map((height, index) => `<rect x="${170 + index * 86}" y="${470 - height / 2}" width="44" height="${height}" rx="22" fill="${index === 3 ? '#F2A93B' : '#9B7BF5'}"/>`).join('')}
    <g fill="#fff" text-anchor="middle" font-family="Noto Sans CJK SC, sans-serif"><text x="450" y="960" font-size="104" font-weight="700">周五夜场</text>
    <text x="450" y="1050" font-size="42" opacity=".85">今晚八点 · 苍屿公会</text><text x="450" y="1120" font-size="32" opacity=".6">声音，让海岛亮起来</text></g>`,
  ),
);
await picture(
  'tea.jpg',
  960,
  960,
  svg(
    960,
    960,
    `<rect width="960" height="960" fill="#E9EFE2"/><rect y="640" width="960" height="320" fill="#C9B79C"/>
    <ellipse cx="450" cy="760" rx="290" ry="44" fill="#A8947A"/><path d="M230 420h420l-50 300q-10 40-60 40H340q-50 0-60-40Z" fill="#2F7D63"/>
    <ellipse cx="440" cy="420" rx="210" ry="40" fill="#1F5C48"/><ellipse cx="440" cy="424" rx="180" ry="28" fill="#C98B3C"/>
    <path d="M640 470q130-10 120 90-10 90-150 90" fill="none" stroke="#2F7D63" stroke-width="36" stroke-linecap="round"/>
    <g fill="none" stroke="#fff" stroke-width="18" stroke-linecap="round" opacity=".8"><path d="M370 360q-40-50 0-100t0-110"/><path d="M480 350q-40-50 0-100t0-110"/></g>`,
  ),
);
await picture(
  'map.png',
  600,
  300,
  svg(
    600,
    300,
    `<rect width="600" height="300" fill="#EEF0EA"/><path d="M0 220q160-50 300 0t300-30v110H0Z" fill="#BFD9EE"/><rect x="60" y="40" width="120" height="80" rx="10" fill="#CFE3C4"/>
    <g stroke="#fff" stroke-width="16" fill="none"><path d="M0 150h600M230 0v200M430 0q-30 90 20 200"/></g><path d="M300 160c-40-50-40-90 0-94 40 4 40 44 0 94Z" fill="#E8475F"/><circle cx="300" cy="98" r="12" fill="#fff"/>`,
  ),
);

// Chat backgrounds, each with its small preview.
const backgrounds: [name: string, from: string, to: string, shape: string][] = [
  ['dawn', '#F3ECFB', '#FBEDE4', '#E4D6F7'],
  ['sea', '#E3F0F6', '#E9F3EC', '#CBE2EC'],
  ['night', '#1E1B33', '#2B2450', '#342C5E'],
];
for (const [name, from, to, shape] of backgrounds) {
  const bars = Array.from({ length: 26 }, (_, index) => {
    // The product of two waves gives uneven heights between 90 and 610, the same in each run.
    const height = 90 + Math.abs(Math.sin(index * 0.7) * Math.cos(index * 0.23)) * 520;
    return `<rect x="${20 + index * 50}" y="${800 - height}" width="22" height="${height + 40}" rx="11" fill="${shape}"/>`;
  }).join('');
  const drawing = svg(
    1280,
    800,
    `<defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient></defs><rect width="1280" height="800" fill="url(#g)"/>${bars}`,
  );
  await picture(`background-${name}.jpg`, 1280, 800, drawing);
  // The square preview keeps the full height and shows the middle 800 of 1,280 units, as svg lets
  // its drawing overflow the sides.
  await picture(`background-${name}-small.jpg`, 240, 240, drawing);
}

// Covers of the sticker sets: one frame of each.
await page.setContent('<style>*{margin:0}</style><div id="box" style="width:120px;height:120px"></div>');
await page.addScriptTag({ path: library('lottie-web/build/player/lottie_light.js') });
for (const [set, sticker] of [
  ['voice', 'voice-hello'],
  ['tea', 'tea-steam'],
]) {
  // The animations are read from the folder, not made here; a missing one stops the script.
  const animationData = JSON.parse(readFileSync(join(folder, `${sticker}.json`), 'utf8'));
  // This function runs in the browser and sees none of the variables out here, so the data is
  // handed over as an argument.
  await page.evaluate((data) => {
    const container = document.getElementById('box')!;
    container.innerHTML = '';
    // biome-ignore lint/suspicious/noExplicitAny: the player arrives as a plain script
    const player = (window as any).lottie;
    // The box was emptied first, or the second sticker would join the first. With true, 15 is a
    // frame number and not a time.
    player
      .loadAnimation({ container, renderer: 'svg', autoplay: false, animationData: data })
      .goToAndStop(15, true);
  }, animationData);
  await page.locator('#box').screenshot({ path: join(folder, `sticker-${set}.png`), omitBackground: true });
}

// A moving picture: seven bars that follow a voice.
const frames = Array.from({ length: 16 }, (_, frame) => {
  // One byte for each pixel, at first 0, which is the background colour.
  const pixels = new Uint8Array(240 * 180);
  for (let at = 0; at < pixels.length; at += 1) {
    const [x, y] = [at % 240, Math.floor(at / 240)];
    // Bars are 28 apart, starting at x 25: x 120 falls in bar 3, whose middle is 118. Left of 25
    // the number is negative.
    const bar = Math.floor((x - 25) / 28);
    const middle = 25 + bar * 28 + 9;
    // Half of the straight part, between 12 and 64. The absolute sine repeats after half a turn,
    // so frame 16 would equal frame 0 and the loop has no jump.
    const half = 12 + Math.abs(Math.sin((frame / 16) * Math.PI + bar * 0.8)) * 52;
    // Zero along the straight part; past its ends the distance is measured from the end, which
    // gives round caps.
    const beyond = Math.max(0, Math.abs(y - 90) - half);
    if (bar >= 0 && bar < 7 && Math.hypot(x - middle, beyond) <= 9) pixels[at] = bar === 3 ? 2 : 1;
  }
  return pixels;
});
// gif wants four colours though the frames use the first three. A delay of 8 is 80 milliseconds,
// so one round of 16 frames lasts 1.28 seconds.
writeFileSync(
  join(folder, 'beat.gif'),
  gif(240, 180, ['#F3ECFB', '#7C4DEB', '#F2A93B', '#FFFFFF'], frames, 8),
);

// Voice clips: the recorder's own encoder turns them into the format that voice messages have.
await page.goto('about:blank');
await page.addScriptTag({ path: library('benz-amr-recorder/BenzAMRRecorder.min.js') });
const clips = [
  { name: 'voice-short', seconds: 3, pitch: 210 },
  { name: 'voice-long', seconds: 12, pitch: 128 },
];
for (const { name, seconds, pitch } of clips) {
  const { wav } = speech(seconds, pitch);
  // Bytes cross between script and page as plain values: the clip goes in as base64 text and comes
  // back as an array of numbers.
  const bytes = await page.evaluate(async (data) => {
    // biome-ignore lint/suspicious/noExplicitAny: the recorder arrives as a plain script
    const recorder = new (window as any).BenzAMRRecorder();
    const blob = new Blob([Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0))], {
      type: 'audio/wav',
    });
    await recorder.initWithBlob(blob);
    return [...new Uint8Array(await recorder.getBlob().arrayBuffer())];
  }, wav.toString('base64'));
  writeFileSync(join(folder, `${name}.amr`), Buffer.from(bytes));
}

// A short film: the sun goes down behind the island.
await page.setContent('<canvas width="640" height="360"></canvas>');
const film = await page.evaluate(async () => {
  const canvas = document.querySelector('canvas')!;
  const context = canvas.getContext('2d')!;
  const recorder = new MediaRecorder(canvas.captureStream(25), {
    mimeType: 'video/webm;codecs=vp8',
    videoBitsPerSecond: 250_000,
  });
  const parts: Blob[] = [];
  // Handlers are set before the recording starts, so neither data nor the stop event can be
  // missed.
  recorder.ondataavailable = ({ data }) => parts.push(data);
  const ended = new Promise((resolve) => {
    recorder.onstop = resolve;
  });
  recorder.start();
  const start = performance.now();
  // Time comes from the clock: a slow machine draws fewer frames, but the film still lasts about
  // four seconds.
  for (let time = 0; time < 4; time = (performance.now() - start) / 1000) {
    const sky = context.createLinearGradient(0, 0, 0, 220);
    sky.addColorStop(0, '#3B2A6B');
    sky.addColorStop(1, '#F09A62');
    context.fillStyle = sky;
    context.fillRect(0, 0, 640, 220);
    context.fillStyle = '#FFE3A1';
    context.beginPath();
    // Sinks from 130 to about 242; the sea, painted afterwards from 220 down, hides what is below
    // the horizon.
    context.arc(430, 130 + time * 28, 36, 0, 7);
    context.fill();
    context.fillStyle = '#2C2457';
    context.beginPath();
    for (const [x, y] of [
      [0, 220],
      [120, 105],
      [210, 180],
      [300, 130],
      [380, 220],
    ] as const)
      context.lineTo(x, y);
    context.fill();
    context.fillStyle = '#4A3A78';
    context.fillRect(0, 220, 640, 140);
    context.fillStyle = '#FFE3A1';
    for (let row = 0; row < 5; row += 1) {
      context.globalAlpha = 0.7 - row * 0.12;
      context.fillRect(390 + Math.sin(time * 3 + row) * 8, 232 + row * 20, 80, 4);
    }
    // Otherwise the next frame would be painted partly transparent over this one.
    context.globalAlpha = 1;
    // Lets the browser show the frame; a loop without this pause would block the page and the
    // recording.
    await new Promise(requestAnimationFrame);
  }
  recorder.stop();
  // The last piece of data arrives before the stop event, so parts is complete from here.
  await ended;
  return [...new Uint8Array(await new Blob(parts).arrayBuffer())];
});
writeFileSync(join(folder, 'sunset.webm'), Buffer.from(film));
await page.setViewportSize({ width: 640, height: 360 });
// The canvas still holds the last frame, so this must come before the page is replaced below.
await page.locator('canvas').screenshot({ path: join(folder, 'film-cover.jpg'), type: 'jpeg', quality: 80 });

await page.setContent(`<body style="font:15px/1.9 'Noto Sans CJK SC',sans-serif;padding:40px 20px"><h1>公会合作协议</h1>
<p>一、双方共同维护频道秩序，按约定时段开麦。</p><p>二、时段有变，提前一天在群里说明。</p><p>三、本协议为示例文件。</p></body>`);
await page.pdf({ path: join(folder, 'agreement.pdf'), format: 'A5' });
await browser.close();
