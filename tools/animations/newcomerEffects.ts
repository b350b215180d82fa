/**
 * Draws the effects of newcomers' top cards, banners of light with a video in them: `npx tsx
 * tools/animations/newcomerEffects.ts`. It needs ffmpeg with libx264. Sizes and digests of the files stand in
 * `src/cydecoration/playback/newcomer.ts`.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  AMBER,
  bell,
  blend,
  clamp,
  mix,
  PALE_AMBER,
  PALE_VIOLET,
  rise,
  scatter,
  VIOLET,
  warm,
} from './light.ts';
import { type Color, videoPag } from './writePag.ts';

const folder = join(import.meta.dirname, '../../public/assets/hall/top-card/newcomer');

const WIDTH = 1125;
const HEIGHT = 310;
const MIDDLE = HEIGHT / 2;
const SECONDS = 4;

/** Light on a transparent ground. */
class Picture {
  private readonly light = new Float32Array(WIDTH * HEIGHT * 3);

  /** Lights up the points of a box in one colour, from 0 to 1. More light on top never gets over white. */
  add(
    left: number,
    top: number,
    right: number,
    bottom: number,
    color: Color,
    strength: (x: number, y: number) => number,
  ): void {
    const [red, green, blue] = color;
    for (let y = Math.max(0, Math.floor(top)); y < Math.min(HEIGHT, bottom); y++) {
      for (let x = Math.max(0, Math.floor(left)); x < Math.min(WIDTH, right); x++) {
        const value = Math.min(1, strength(x, y)) / 255;
        if (value <= 0) continue;
        const at = (y * WIDTH + x) * 3;
        this.light[at]! += red * value * (1 - this.light[at]!);
        this.light[at + 1]! += green * value * (1 - this.light[at + 1]!);
        this.light[at + 2]! += blue * value * (1 - this.light[at + 2]!);
      }
    }
  }

  glow(x: number, y: number, radiusX: number, radiusY: number, color: Color, strength: number): void {
    const reach = 2;
    this.add(
      x - radiusX * reach,
      y - radiusY * reach,
      x + radiusX * reach + 1,
      y + radiusY * reach + 1,
      color,
      (px, py) => {
        const distance = ((px - x) / radiusX) ** 2 + ((py - y) / radiusY) ** 2;
        // Brought down to nothing at the edge of the box, which would show otherwise.
        return distance < reach * reach ? strength * (Math.exp(-distance * 1.5) - 0.0025) : 0;
      },
    );
  }

  star(x: number, y: number, size: number, color: Color, strength: number): void {
    this.glow(x, y, size, size, color, strength * 0.5);
    this.glow(x, y, size * 0.35, size * 0.35, [255, 255, 255], strength);
    this.glow(x, y, size * 2.4, 1.3, color, strength * 0.8);
    this.glow(x, y, 1.3, size * 1.6, color, strength * 0.8);
  }

  /** Red, green, blue and opacity of every point. The opacity is that of the strongest colour, so that
   * light over a dark ground looks the same as added light. */
  pixels(strength: number): Uint8Array {
    const pixels = new Uint8Array(WIDTH * HEIGHT * 4);
    for (let i = 0; i < WIDTH * HEIGHT; i++) {
      const red = this.light[i * 3]!;
      const green = this.light[i * 3 + 1]!;
      const blue = this.light[i * 3 + 2]!;
      const most = Math.max(red, green, blue);
      // Where there is hardly any light, its colour goes over to violet: an even ground costs no bytes.
      const little = 0.05;
      const part = 1 / (most + little);
      pixels[i * 4] = (red * 255 + VIOLET[0] * little) * part;
      pixels[i * 4 + 1] = (green * 255 + VIOLET[1] * little) * part;
      pixels[i * 4 + 2] = (blue * 255 + VIOLET[2] * little) * part;
      // The faintest light is left out: rounded to whole numbers it would darken what lies below.
      pixels[i * 4 + 3] = Math.max(0, most * strength * 258 - 3);
    }
    return pixels;
  }
}

interface Banner {
  name: string;
  frameRate: number;
  onLayer: boolean;
  /** Of the encoder; a lower number is better and larger. */
  quality: number;
  draw(picture: Picture, second: number): void;
}

/** A glass pill over which a band of light runs. */
function drawSweep(picture: Picture, second: number): void {
  const left = 60;
  const right = mix(left + 150, WIDTH - 60, rise(0, 0.9, second));
  const radius = 64;
  const center = (left + right) / 2;
  const half = (right - left) / 2 - radius;
  const outside = (x: number, y: number): number =>
    Math.hypot(Math.max(0, Math.abs(x - center) - half), y - MIDDLE) - radius;
  const band = mix(-150, WIDTH + 250, ((second + 0.4) % 2) / 2);
  const near = (x: number, y: number, width: number): number => bell((x + (y - MIDDLE) * 0.6 - band) / width);

  picture.add(left - 40, 30, right + 40, HEIGHT - 30, VIOLET, (x, y) => {
    const distance = outside(x, y);
    const fade = mix(0.95, 0.42, (x - left) / WIDTH);
    if (distance > 0) return 0.3 * bell(distance / 18) * fade;
    return clamp(-distance) * fade * mix(1, 0.62, clamp((y - MIDDLE + radius) / radius / 2));
  });
  picture.add(left - 10, 80, right + 10, HEIGHT - 80, PALE_VIOLET, (x, y) => 0.5 * bell(outside(x, y) / 2));
  picture.add(band - 260, 60, band + 260, HEIGHT - 60, PALE_AMBER, (x, y) => {
    const distance = outside(x, y);
    const inside = clamp(1 - distance);
    return inside * (0.5 * near(x, y, 75) + 0.35 * near(x, y, 14)) + bell(distance / 2.5) * near(x, y, 150);
  });
  picture.add(
    band - 320,
    30,
    band + 320,
    HEIGHT - 30,
    AMBER,
    (x, y) => 0.7 * bell(outside(x, y) / 14) * near(x, y, 150),
  );
  if (band > left + radius && band < right - radius) {
    picture.star(band + radius * 0.6, MIDDLE - radius, 22, PALE_AMBER, 0.9);
  }
}

/** Bars that rise and fall like a voice. */
function drawBars(picture: Picture, second: number): void {
  const count = 43;
  for (let i = 0; i < count; i++) {
    const side = (i - (count - 1) / 2) / (count / 2);
    const x = WIDTH / 2 + side * (WIDTH / 2 - 30);
    const turn = Math.PI * second;
    const voice =
      0.62 +
      0.2 * Math.sin(turn * 2 + i * 0.5) +
      0.14 * Math.sin(turn * 3 - i * 0.9) +
      0.1 * Math.sin(turn + i * 2.1);
    const room = 0.16 + 0.84 * bell(side * 1.15);
    const height =
      7 + 108 * clamp(voice) * room * rise(Math.abs(side) * 0.7, Math.abs(side) * 0.7 + 0.7, second);
    const width = 7;
    const color = warm(1 - rise(0.05, 0.75, Math.abs(side)));
    const outside = (px: number, py: number): number =>
      Math.hypot(px - x, Math.max(0, Math.abs(py - MIDDLE) - height + width)) - width;
    picture.add(x - 34, MIDDLE - height - 34, x + 34, MIDDLE + height + 34, color, (px, py) => {
      const distance = outside(px, py);
      const inside = clamp(0.5 - distance) * mix(0.5, 0.95, Math.abs(py - MIDDLE) / height);
      return Math.max(inside, 0.3 * bell(Math.max(0, distance) / 15));
    });
    const shine = 0.7 * clamp(height / 60);
    picture.glow(x, MIDDLE - height + width, 5, 9, [255, 255, 255], shine);
    picture.glow(x, MIDDLE + height - width, 5, 9, [255, 255, 255], shine);
  }
}

/** A comet that leaves sparks behind. */
function drawSparks(picture: Picture, second: number): void {
  const path = (part: number): [number, number] => [
    mix(70, WIDTH - 110, part),
    MIDDLE + 62 * Math.sin(part * 5.2 + 0.5) * (1 - part * 0.35),
  ];
  const passes = (part: number): number => 0.1 + 2.3 * part;
  const head = (second - 0.1) / 2.3;

  for (let part = 0; part <= Math.min(1, head); part += 0.004) {
    const age = second - passes(part);
    const [x, y] = path(part);
    const strength = Math.exp(-age * 1.1);
    picture.glow(x, y, 16 + age * 16, 7 + age * 14, warm(1 - clamp(age / 1.4)), 0.2 * strength);
    picture.glow(x, y, 6, 2.2, PALE_AMBER, 0.5 * strength * strength);
  }
  for (let i = 0; i < 210; i++) {
    const part = scatter(i, 0);
    const age = second - passes(part);
    const life = 1.2 + 1.6 * scatter(i, 1);
    if (age < 0 || age > life) continue;
    const [x, y] = path(part);
    const away = scatter(i, 2) * 2 - 1;
    const drift = 1 - Math.exp(-age * 1.6);
    const shine = rise(0, 0.15, age) * (1 - age / life) * (0.7 + 0.3 * Math.sin(age * 9 + i));
    const color = i % 3 === 0 ? PALE_VIOLET : PALE_AMBER;
    const sparkX = x + 60 * drift * (scatter(i, 1) - 0.3);
    const sparkY = y + 95 * drift * away - 14 * age;
    if (i % 9 === 0) picture.star(sparkX, sparkY, 12, color, shine);
    else picture.glow(sparkX, sparkY, 3 + 3 * scatter(i, 2), 3 + 3 * scatter(i, 2), color, shine);
  }
  if (head > 0 && head < 1) {
    const [x, y] = path(head);
    picture.glow(x, y, 46, 40, AMBER, 0.6);
    picture.star(x, y, 24, PALE_AMBER, 1);
  }
}

/** Two veils of fine threads that swing through each other. */
function drawSilk(picture: Picture, second: number): void {
  const turn = (Math.PI / 2) * second;
  const threads = 16;
  for (const [veil, from, to] of [
    [0, VIOLET, PALE_VIOLET],
    [1, AMBER, VIOLET],
  ] as const) {
    for (let i = 0; i < threads; i++) {
      const part = i / (threads - 1);
      const color = blend(from, to, part * 0.8);
      const shown = rise(0, 0.7, second - part * 0.3);
      for (let x = 0; x < WIDTH; x++) {
        const along = x / WIDTH;
        const swing = Math.sin(along * 5 + turn + veil * 2.4 + part * 0.9);
        const open = Math.sin(along * 3.4 - turn + veil * 1.3) * mix(-52, 52, part);
        const y = MIDDLE + 52 * swing + open;
        const ends = Math.sin(Math.PI * along) ** 0.7;
        const edge = part === 0 || part === 1 ? 1 : 0.55;
        const strength = edge * shown * ends * (0.75 + 0.25 * Math.sin(along * 9 - turn * 2 + veil));
        picture.add(x, y - 4, x + 1, y + 6, color, (_, py) => strength * bell((py - y) / 2.1));
      }
    }
  }
  for (let i = 0; i < 26; i++) {
    const x = 90 + (WIDTH - 180) * scatter(i, 0);
    const y = MIDDLE + 90 * (scatter(i, 1) * 2 - 1) - 8 * second;
    const shine = Math.max(0, Math.sin(turn * 2 + i * 2.4)) ** 3;
    picture.glow(x, y, 3.5, 3.5, i % 2 ? PALE_AMBER : PALE_VIOLET, shine * rise(0.3, 1, second));
  }
}

/** A flower of light that opens on still water. */
function drawLotus(picture: Picture, second: number): void {
  const open = rise(0.1, 1.9, second);
  const breath = 1 + 0.03 * Math.sin(second * Math.PI);
  const centerX = WIDTH / 2;
  const base = 222;

  for (let i = 0; i < 5; i++) {
    const age = (second / 4 + i / 5) % 1;
    const radius = 40 + 470 * age;
    const strength = 0.75 * rise(0, 0.12, age) * (1 - age) ** 1.2 * rise(0.2, 1.2, second);
    const flat = 0.13;
    picture.add(
      centerX - radius - 20,
      base - radius * flat - 10,
      centerX + radius + 20,
      base + radius * flat + 10,
      i % 2 ? AMBER : VIOLET,
      (x, y) => {
        const distance = Math.hypot(x - centerX, (y - base) / flat);
        // Lying flat, the rings are thinner in front and behind than at the sides.
        const thickness = Math.hypot(x - centerX, y - base) / distance;
        return strength * bell(((distance - radius) * thickness) / 9);
      },
    );
  }
  picture.glow(centerX, base - 50, 230, 100, VIOLET, 0.4 * open);
  picture.glow(centerX, base - 10, 330, 16, AMBER, 0.4 * open);

  const rows = [
    { petals: 8, spread: 1.36, length: 178, width: 27, color: VIOLET, strength: 0.62 },
    {
      petals: 7,
      spread: 0.98,
      length: 166,
      width: 27,
      color: blend(VIOLET, PALE_VIOLET, 0.45),
      strength: 0.5,
    },
    { petals: 4, spread: 0.46, length: 140, width: 24, color: AMBER, strength: 0.6 },
  ];
  for (const row of rows) {
    for (let i = 0; i < row.petals; i++) {
      const angle = (i / (row.petals - 1) - 0.5) * 2 * row.spread * mix(0.18, 1, open);
      const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
      const length = row.length * breath * mix(0.55, 1, open) * (1 - 0.12 * Math.abs(angle));
      const reach = length + 10;
      picture.add(centerX - reach, base - reach, centerX + reach, base + 40, row.color, (x, y) => {
        const along = ((x - centerX) * sin - (y - base) * cos) / length;
        if (along <= 0 || along >= 1) return 0;
        const across = Math.abs((x - centerX) * cos + (y - base) * sin);
        const inside = row.width * Math.sin(Math.PI * along ** 1.25) ** 0.9 - across;
        if (inside <= -1) return 0;
        return (
          row.strength * open ** 0.5 * clamp(inside + 1) * along ** 0.7 * (0.75 + 0.8 * bell(inside / 3))
        );
      });
    }
  }
  picture.glow(centerX, base - 22, 60, 44, AMBER, 0.8 * open);
  picture.glow(centerX, base - 18, 30, 26, PALE_AMBER, 0.9 * open);
  for (let i = 0; i < 34; i++) {
    const age = (second / 2.4 + scatter(i, 0)) % 1;
    const x = centerX + (scatter(i, 1) * 2 - 1) * (110 + 300 * scatter(i, 2)) + 10 * Math.sin(age * 6 + i);
    const shine = Math.sin(Math.PI * age) ** 2 * rise(0.8, 1.8, second);
    picture.glow(x, base - 10 - 190 * age, 3.6, 3.6, i % 3 ? PALE_AMBER : PALE_VIOLET, shine);
  }
}

const banners: Banner[] = [
  { name: 'light-1', frameRate: 24, onLayer: false, quality: 22, draw: drawSweep },
  { name: 'light-2', frameRate: 25, onLayer: true, quality: 25, draw: drawBars },
  { name: 'light-3', frameRate: 24, onLayer: false, quality: 25, draw: drawSparks },
  { name: 'light-4', frameRate: 25, onLayer: true, quality: 27, draw: drawSilk },
  { name: 'light-5', frameRate: 25, onLayer: true, quality: 25, draw: drawLotus },
];

/** Where the opacities stand in a frame of the video: below the colours, at the start of a coding block. */
const ALPHA_TOP = 320;

function ffmpeg(pixels: Uint8Array, output: readonly string[]): Buffer {
  const input = ['-f', 'rawvideo', '-pix_fmt', 'rgba', '-s', `${WIDTH}x${HEIGHT}`, '-i', '-'];
  return execFileSync('ffmpeg', ['-v', 'error', ...input, ...output, '-'], {
    input: pixels,
    maxBuffer: 2 ** 28,
  });
}

/** Baseline, one slice to a picture: what `videoPag` and small software decoders understand. */
function encode(frames: readonly Uint8Array[], quality: number): Uint8Array {
  const width = WIDTH + (WIDTH % 2);
  const toVideo = 'scale=out_color_matrix=bt601:out_range=tv,format=yuv420p';
  const filter = [
    'split[color][alpha]',
    `[color]${toVideo},pad=${width}:${ALPHA_TOP}[top]`,
    `[alpha]alphaextract,${toVideo},pad=${width}:${HEIGHT}[bottom]`,
    // The colours may be coarser than the opacities.
    `[top][bottom]vstack,addroi=w=iw:h=${ALPHA_TOP}:qoffset=1/12`,
  ].join(';');
  // A key picture every second: where a page draws slowly, the player seeks often, from one of them on.
  const options = 'keyint=25:scenecut=0:slices=1:sliced-threads=0:colormatrix=smpte170m:range=tv';
  const codec = ['-c:v', 'libx264', '-profile:v', 'baseline', '-preset', 'veryslow', '-crf', String(quality)];
  return ffmpeg(Buffer.concat(frames), ['-vf', filter, ...codec, '-x264-params', options, '-f', 'h264']);
}

function writeBanner(banner: Banner): void {
  const { name, frameRate, onLayer } = banner;
  const pixelsAt = (second: number): Uint8Array => {
    const picture = new Picture();
    banner.draw(picture, second);
    return picture.pixels(rise(0, 0.25, second) * (1 - rise(SECONDS - 0.5, SECONDS - 0.05, second)));
  };
  const frames = Array.from({ length: SECONDS * frameRate }, (_, frame) => pixelsAt(frame / frameRate));
  const h264 = encode(frames, banner.quality);
  const file = videoPag({ width: WIDTH, height: HEIGHT, frameRate, h264, alphaAt: [0, ALPHA_TOP], onLayer });
  writeFileSync(join(folder, `${name}-fixed.pag`), file);
  console.log(name, file.length);
}

for (const banner of banners) writeBanner(banner);
