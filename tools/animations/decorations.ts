/**
 * Draws the animated decorations of the sample data: `npx tsx tools/animations/decorations.ts`. All of them are
 * moving shapes, which take few bytes and start over unseen.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { AMBER, clamp, mix, PALE_AMBER, PALE_VIOLET, rise, scatter, VIOLET } from './light.ts';
import {
  type Color,
  type GradientStop,
  type Key,
  type PathStep,
  type Point,
  type Shape,
  type ShapeLayer,
  vectorPag,
} from './writePag.ts';

const folder = join(import.meta.dirname, '../../service/decorations/files');
const SIZE = 600;
const FRAME_RATE = 30;
const LENGTH = 4 * FRAME_RATE;
const MIDDLE: Point = [SIZE / 2, SIZE / 2];

/** Keys along the whole length; `value` gets a part from 0 to 1. */
const keys = <T>(value: (part: number) => T): Key<T>[] =>
  Array.from({ length: 25 }, (_, i) => ({ frame: (i * LENGTH) / 24, value: value(i / 24) }));
const swing = (part: number, times = 1): number => 0.5 + 0.5 * Math.sin(part * times * 2 * Math.PI);
const shades = (color: Color, ...opacities: [number, number][]): GradientStop[] =>
  opacities.map(([at, opacity]) => ({ at, color, opacity }));
const onRing = (part: number, radius: number): Point => [
  radius * Math.sin(part * 2 * Math.PI),
  -radius * Math.cos(part * 2 * Math.PI),
];

const petal = (long: number, wide: number): PathStep[] => [
  ['move', [0, 0]],
  ['curve', [wide, -long * 0.3], [wide * 0.7, -long * 0.75], [0, -long]],
  ['curve', [-wide * 0.7, -long * 0.75], [-wide, -long * 0.3], [0, 0]],
  ['close'],
];
const spark = (reach: number): PathStep[] => {
  const tips: Point[] = [
    [reach, 0],
    [0, reach],
    [-reach, 0],
    [0, -reach],
  ];
  return [['move', [0, -reach]], ...tips.map((tip): PathStep => ['curve', [0, 0], [0, 0], tip])];
};
/** Light that fades out from its middle. */
const glow = (radius: number, color: Color, opacity = 1): Shape[] => [
  { type: 'ellipse', size: [radius * 2, radius * 2] },
  {
    type: 'gradient',
    radial: true,
    from: [0, 0],
    to: [radius, 0],
    stops: shades(color, [0, opacity], [0.4, opacity * 0.45], [1, 0]),
  },
];

/** A wreath of light around a free middle, which turns once. */
function halo(): ShapeLayer[] {
  const ring = SIZE * 0.34;

  /** A sickle that is `width` wide at the top and thins out around the ring. */
  const sickle = (radius: number, width: number, color: Color): Shape[] => [
    { type: 'ellipse', size: [radius * 2, radius * 2] },
    {
      type: 'ellipse',
      size: [radius * 2 - width, radius * 2 - width],
      position: [0, width / 2],
      reversed: true,
    },
    {
      type: 'gradient',
      from: [0, -radius],
      to: [0, radius],
      stops: shades(color, [0, 1], [0.5, 0.45], [1, 0]),
    },
  ];

  const petals = (count: number, long: number, wide: number, color: Color, shift: number): Shape[] =>
    Array.from({ length: count }, (_, i) => {
      const part = (i + shift) / count;
      return {
        type: 'group',
        position: onRing(part, ring * 1.03),
        rotation: part * 360,
        scale: keys((time): Point => [1, 0.7 + 0.3 * swing(time - part, 2)]),
        opacity: keys((time) => 0.35 + 0.65 * swing(time - part, 2)),
        shapes: [
          { type: 'path', steps: petal(long, wide) },
          {
            type: 'gradient',
            from: [0, 0],
            to: [0, -long],
            stops: shades(color, [0, 0.85], [0.55, 0.45], [1, 0.08]),
          },
        ],
      };
    });

  const sparks = Array.from({ length: 22 }, (_, i): Shape => {
    const start = scatter(i, 0);
    const reach = 9 + 13 * scatter(i, 1);
    const away = (time: number): number => (time + start) % 1;
    return {
      type: 'group',
      position: keys((time) => onRing(scatter(i, 2) + 0.05 * time, ring * (1.02 + 0.36 * away(time)))),
      opacity: keys((time) => Math.sin(Math.PI * away(time)) ** 2),
      shapes: [
        { type: 'path', steps: spark(reach) },
        { type: 'fill', color: i % 3 ? PALE_AMBER : PALE_VIOLET },
      ],
    };
  });

  const bloom = ring * 1.45;
  const layers: ShapeLayer[] = [
    { shapes: sparks },
    { shapes: sickle(ring, 11, PALE_AMBER), rotation: keys((time) => 360 * time) },
    { shapes: sickle(ring * 1.035, 9, AMBER), rotation: keys((time) => 150 + 360 * time) },
    { shapes: sickle(ring * 0.975, 8, VIOLET), rotation: keys((time) => 60 - 360 * time) },
    { shapes: petals(18, 58, 17, AMBER, 0.5) },
    { shapes: petals(18, 92, 34, VIOLET, 0) },
    {
      opacity: keys((time) => 0.6 + 0.4 * swing(time, 2)),
      shapes: [
        { type: 'ellipse', size: [bloom * 2, bloom * 2] },
        {
          type: 'gradient',
          radial: true,
          from: [0, 0],
          to: [bloom, 0],
          stops: shades(VIOLET, [0.6, 0], [0.7, 0.55], [0.8, 0.22], [1, 0]),
        },
      ],
    },
  ];
  return layers.map((layer) => ({ ...layer, position: MIDDLE }));
}

/** A flower of light that opens on still water and closes again. */
function lotus(): ShapeLayer[] {
  const base: Point = [MIDDLE[0], 400];
  const open = (time: number) => rise(0.02, 0.4, time) * (1 - rise(0.86, 1, time));
  const row = (count: number, spread: number, long: number, wide: number, color: Color): Shape[] =>
    Array.from({ length: count }, (_, i): Shape => {
      const side = (i / (count - 1) - 0.5) * 2;
      return {
        type: 'group',
        rotation: keys((time) => side * spread * mix(0.15, 1, open(time))),
        scale: keys((time): Point => [mix(0.5, 1, open(time)), mix(0.35, 1, open(time))]),
        opacity: keys((time) => open(time)),
        shapes: [
          { type: 'path', steps: petal(long * (1 - 0.16 * Math.abs(side)), wide) },
          {
            type: 'gradient',
            from: [0, 0],
            to: [0, -long],
            stops: shades(color, [0, 0.25], [0.6, 0.6], [1, 0.95]),
          },
        ],
      };
    });
  const ripples = Array.from({ length: 4 }, (_, i): Shape => {
    const age = (time: number) => (time * 2 + i / 4) % 1;
    return {
      type: 'group',
      scale: keys((time): Point => [mix(0.2, 1, age(time)), mix(0.2, 1, age(time))]),
      opacity: keys((time) => Math.sin(Math.PI * age(time)) * open(time)),
      shapes: [
        { type: 'ellipse', size: [540, 76] },
        { type: 'stroke', color: i % 2 ? AMBER : VIOLET, width: 5 },
      ],
    };
  });
  const motes = Array.from({ length: 26 }, (_, i): Shape => {
    const age = (time: number) => (time + scatter(i, 0)) % 1;
    const x = (scatter(i, 1) * 2 - 1) * 230;
    return {
      type: 'group',
      position: keys((time): Point => [x, -20 - 330 * age(time)]),
      opacity: keys((time) => Math.sin(Math.PI * age(time)) ** 2 * open(time)),
      shapes: [
        { type: 'path', steps: spark(7 + 8 * scatter(i, 2)) },
        { type: 'fill', color: i % 3 ? PALE_AMBER : PALE_VIOLET },
      ],
    };
  });
  return [
    { shapes: motes, position: base },
    { shapes: glow(70, PALE_AMBER), position: [base[0], base[1] - 24], opacity: keys(open) },
    { shapes: row(4, 26, 190, 34, AMBER), position: base },
    { shapes: row(7, 56, 226, 40, PALE_VIOLET), position: base },
    { shapes: row(8, 80, 240, 42, VIOLET), position: base },
    { shapes: ripples, position: base },
    { shapes: glow(270, VIOLET, 0.55), position: [base[0], base[1] - 90], opacity: keys(open) },
  ];
}

/** Three comets that cross one after the other. */
function comets(): ShapeLayer[] {
  const tail = (long: number, wide: number): PathStep[] => [
    ['move', [0, -wide]],
    ['curve', [wide * 1.4, -wide], [wide * 1.4, wide], [0, wide]],
    ['curve', [-long * 0.4, wide * 0.7], [-long * 0.8, 2], [-long, 0]],
    ['curve', [-long * 0.8, -2], [-long * 0.4, -wide * 0.7], [0, -wide]],
    ['close'],
  ];
  const paths = [
    { start: 0, from: [-60, 150], to: [640, 420], color: AMBER, head: PALE_AMBER },
    { start: 0.2, from: [-40, 20], to: [660, 290], color: VIOLET, head: PALE_VIOLET },
    { start: 0.42, from: [-80, 290], to: [620, 560], color: AMBER, head: PALE_AMBER },
  ] as const;
  const crossing = paths.map(({ start, from, to, color, head }): ShapeLayer => {
    const part = (time: number) => clamp((time - start) / 0.42);
    return {
      position: keys((time): Point => [mix(from[0], to[0], part(time)), mix(from[1], to[1], part(time))]),
      opacity: keys((time) => Math.sin(Math.PI * part(time)) ** 0.5),
      rotation: (Math.atan2(to[1] - from[1], to[0] - from[0]) * 180) / Math.PI,
      shapes: [
        {
          type: 'group',
          shapes: [
            { type: 'path', steps: spark(46) },
            { type: 'fill', color: head },
          ],
        },
        { type: 'group', shapes: glow(54, head) },
        {
          type: 'group',
          shapes: [
            { type: 'path', steps: tail(330, 13) },
            {
              type: 'gradient',
              from: [10, 0],
              to: [-330, 0],
              stops: shades(color, [0, 1], [0.35, 0.6], [1, 0]),
            },
          ],
        },
      ],
    };
  });
  const dust = Array.from({ length: 30 }, (_, i): Shape => {
    const { start, from, to } = paths[i % 3]!;
    const along = scatter(i, 0);
    const age = (time: number) => clamp((time - start - along * 0.42) / 0.34);
    return {
      type: 'group',
      position: keys(
        (time): Point => [
          mix(from[0], to[0], along) + 30 * (scatter(i, 1) - 0.5),
          mix(from[1], to[1], along) + 90 * (scatter(i, 2) - 0.5) * (0.3 + age(time)) + 30 * age(time),
        ],
      ),
      opacity: keys((time) => Math.sin(Math.PI * age(time))),
      shapes: [
        { type: 'path', steps: spark(6 + 10 * scatter(i, 3)) },
        { type: 'fill', color: i % 3 === 1 ? PALE_VIOLET : PALE_AMBER },
      ],
    };
  });
  return [...crossing, { shapes: dust }];
}

/** Lamps that rise into the night. */
function lanterns(): ShapeLayer[] {
  return Array.from({ length: 9 }, (_, i): ShapeLayer => {
    const age = (time: number) => (time + i / 9) % 1;
    const size = mix(0.55, 1.15, scatter(i, 0));
    const x = 60 + 480 * (((i * 5) % 9) / 8);
    return {
      position: keys((time): Point => [x + 16 * Math.sin(age(time) * 7 + i), mix(640, -20, age(time))]),
      opacity: keys((time) => Math.sin(Math.PI * age(time)) ** 0.6),
      scale: [size, size],
      shapes: [
        {
          type: 'group',
          shapes: [
            { type: 'rectangle', size: [30, 7], position: [0, 38], roundness: 3.5 },
            { type: 'rectangle', size: [30, 7], position: [0, -38], roundness: 3.5 },
            { type: 'fill', color: [0x8f, 0x4c, 0x10] },
          ],
        },
        {
          type: 'group',
          shapes: [
            { type: 'rectangle', size: [56, 76], roundness: 24 },
            {
              type: 'gradient',
              from: [0, 38],
              to: [0, -38],
              stops: [
                { at: 0, color: PALE_AMBER, opacity: 1 },
                { at: 0.5, color: AMBER, opacity: 0.95 },
                { at: 1, color: [0xd9, 0x6b, 0x3a], opacity: 0.9 },
              ],
            },
          ],
        },
        { type: 'group', shapes: glow(96, AMBER, 0.6) },
      ],
    };
  });
}

for (const [name, draw] of Object.entries({ halo, lotus, comets, lanterns })) {
  const file = vectorPag({
    width: SIZE,
    height: SIZE,
    frameRate: FRAME_RATE,
    length: LENGTH,
    layers: draw(),
  });
  writeFileSync(join(folder, `${name}.pag`), file);
  console.log(name, file.length);
}
