/** Draws the sticker sets: `npx tsx service/seed/make/stickers.ts` writes them into `seed/files`. */
import { writeFileSync } from 'node:fs';

/**
 * Counted in frames: at 30 a second the loop lasts two seconds. Movements return to their first
 * value by frame 60, or are invisible there, so that the loop shows no jump.
 */
const LENGTH = 60;
const SIZE = 240;

type Frame = [time: number, ...value: number[]];
/** A fixed value, or one that moves smoothly through frames. */
type Value = number | number[] | { frames: Frame[] };

/**
 * A plain number or list goes out as it is, and frames become keyframes: `[10, 65]` turns into
 * time 10 with the value list `[65]`. The flat handles in `ease` make each movement start and stop
 * gently.
 */
function property(value: Value) {
  if (typeof value === 'number' || Array.isArray(value)) return { a: 0, k: value };
  const ease = { i: { x: [0.6], y: [1] }, o: { x: [0.4], y: [0] } };
  return { a: 1, k: value.frames.map(([t, ...s]) => ({ t, s, ...ease })) };
}

/**
 * Where a shape or layer sits. Scale and opacity are percentages and `turn` is in degrees;
 * `anchor` is the inner point that lands on `at` and stays put while the rest turns or scales.
 */
interface Place {
  at?: Value;
  anchor?: [number, number];
  turn?: Value;
  scale?: Value;
  opacity?: Value;
}

/**
 * The defaults leave a shape unmoved, unturned, at full size and opaque, so callers name just what
 * differs.
 */
const transform = ({ at = [0, 0], anchor = [0, 0], turn = 0, scale = [100, 100], opacity = 100 }: Place) => ({
  p: property(at),
  a: property(anchor),
  r: property(turn),
  s: property(scale),
  o: property(opacity),
});

/**
 * Turns six hex digits into three shares from 0 to 1: `#F2A93B` starts with F2, which is 242 /
 * 255, about 0.95. The short form with three digits wouldn't work, as the slices sit at fixed
 * places.
 */
const colour = (hex: string) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255);

const fill = (hex: string) => ({ ty: 'fl', c: property([...colour(hex), 1]), o: property(100), r: 1 });
const line = (hex: string, width: number) => ({
  ty: 'st',
  c: property([...colour(hex), 1]),
  o: property(100),
  w: property(width),
  lc: 2,
  lj: 2,
});

/**
 * Wraps one shape with its paint and its own placement, so a part can be moved without touching
 * its neighbours in the layer.
 */
const group = (shape: object, paint: object, place: Place = {}) => ({
  ty: 'gr',
  it: [shape, paint, { ty: 'tr', ...transform(place) }],
});

/**
 * The rectangle is centred on its own origin, so `at` names its middle. The default radius is half
 * the shorter side, which rounds the ends fully: 78 by 128 gets a radius of 39.
 */
const bar = (
  width: number,
  height: number,
  hex: string,
  place: Place = {},
  radius = Math.min(width, height) / 2,
) =>
  group(
    { ty: 'rc', p: property([0, 0]), s: property([width, height]), r: property(radius) },
    fill(hex),
    place,
  );
const oval = (width: number, height: number, hex: string, place: Place = {}) =>
  group({ ty: 'el', p: property([0, 0]), s: property([width, height]) }, fill(hex), place);

/** Points with the handles that lead in and out, relative to the point. */
type Point = [x: number, y: number, inX?: number, inY?: number, outX?: number, outY?: number];
/**
 * Splits each point into three parallel lists: positions, incoming handles and outgoing handles.
 * Left-out handles become zero, which gives straight edges and sharp corners. Lines that must stay
 * open, such as mouths, pass `closed` as false.
 */
function curve(points: Point[], paint: object, place: Place = {}, closed = true) {
  const k = {
    c: closed,
    v: points.map(([x, y]) => [x, y]),
    i: points.map(([, , x = 0, y = 0]) => [x, y]),
    o: points.map(([, , , , x = 0, y = 0]) => [x, y]),
  };
  return group({ ty: 'sh', ks: { a: 0, k } }, paint, place);
}

/** Shapes that move together. The first one lies on top. */
interface Layer extends Place {
  shapes: object[];
}

/**
 * Writes one sticker as JSON, replacing an earlier file of that name. `shapes` is taken out of
 * each layer and what remains is its placement; layers are numbered from 1 in the order given,
 * front to back.
 */
function save(name: string, layers: Layer[]): void {
  const animation = {
    v: '5.9.0',
    fr: 30,
    ip: 0,
    op: LENGTH,
    w: SIZE,
    h: SIZE,
    nm: name,
    ddd: 0,
    assets: [],
    layers: layers.map(({ shapes, ...place }, index) => ({
      ddd: 0,
      ind: index + 1,
      ty: 4,
      nm: `${name} ${index + 1}`,
      sr: 1,
      ks: transform(place),
      ao: 0,
      shapes,
      ip: 0,
      op: LENGTH,
      st: 0,
      bm: 0,
    })),
  };
  writeFileSync(new URL(`../files/${name}.json`, import.meta.url), `${JSON.stringify(animation)}\n`);
}

const VIOLET = '#7C4DEB';
const DARK = '#2A2350';
const PINK = '#F4A6C4';
const LAMP = '#F2A93B';
const WHITE = '#FFFFFF';

/**
 * Runs from the tip at the bottom up the left side and down the right. The right half mirrors the
 * left, with incoming and outgoing handles swapped, so a change on one side needs its counterpart
 * on the other.
 */
const HEART: Point[] = [
  [0, 34, 10, -10, -10, -10],
  [-36, -6, 0, 16, 0, -20],
  [-18, -26, -10, 0, 10, 0],
  [0, -14, -4, -8, 4, -8],
  [18, -26, -10, 0, 10, 0],
  [36, -6, 0, -20, 0, 16],
];

/**
 * Both ends lie at the same height and their handles pull 9 down, so the line sags by 6.75 in the
 * middle.
 */
const smile = curve(
  [
    [-11, 0, 0, 0, 4, 9],
    [11, 0, -4, 9],
  ],
  line(DARK, 5),
  { at: [0, 4] },
  false,
);
const cheeks = [oval(13, 9, PINK, { at: [-26, 2] }), oval(13, 9, PINK, { at: [26, 2] })];
const eyes = [oval(9, 12, DARK, { at: [-16, -14] }), oval(9, 12, DARK, { at: [16, -14] })];
const body = bar(78, 128, VIOLET);
const feet = [bar(22, 12, DARK, { at: [-16, 66] }), bar(22, 12, DARK, { at: [16, 66] })];
/**
 * Earlier shapes cover later ones: the face has to come before the body, while the feet are tucked
 * in behind its lower edge.
 */
const friend = (...face: object[]): object[] => [...face, ...cheeks, body, ...feet];

/**
 * Changes height and leaves width at 100. With `shift` 0 the five frames go low, high, low, high,
 * low; with 1 they go the other way round. Frames 0 and 60 agree in both cases.
 */
const beat = (low: number, high: number, shift = 0): Value => ({
  frames: [0, 15, 30, 45, 60].map((time, index) => [time, 100, (index + shift) % 2 ? high : low]),
});

// The arm is moved up by half its length, so its lower end is the origin and it swings from the
// shoulder rather than around its middle.
save('voice-hello', [
  {
    shapes: [bar(20, 58, VIOLET, { at: [0, -29] })],
    at: [154, 132],
    turn: {
      frames: [
        [0, 30],
        [10, 65],
        [20, 30],
        [30, 65],
        [40, 30],
        [60, 30],
      ],
    },
  },
  {
    shapes: friend(...eyes, smile),
    at: [120, 130],
    turn: {
      frames: [
        [0, 0],
        [20, -4],
        [40, 0],
        [60, 0],
      ],
    },
  },
]);

/**
 * Shifted up by half its height, so the bar stands on y 200 and grows upwards from there.
 */
const side = (x: number, height: number, hex: string, shift: number): Layer => ({
  shapes: [bar(16, height, hex, { at: [0, -height / 2] })],
  at: [x, 200],
  scale: beat(60, 110, shift),
});
// The hop and the stretch share their times: wide and flat at the bottom, at 134, and slim and
// tall at the top, at 104.
save('voice-cheer', [
  {
    shapes: friend(...eyes, oval(20, 16, DARK, { at: [0, 8] })),
    at: {
      frames: [
        [0, 120, 134],
        [15, 120, 104],
        [30, 120, 134],
        [45, 120, 104],
        [60, 120, 134],
      ],
    },
    scale: {
      frames: [
        [0, 104, 95],
        [15, 97, 104],
        [30, 104, 95],
        [45, 97, 104],
        [60, 104, 95],
      ],
    },
  },
  side(30, 60, LAMP, 0),
  side(54, 96, PINK, 1),
  side(186, 96, PINK, 0),
  side(210, 60, LAMP, 1),
]);

const shut = (x: number) =>
  curve(
    [
      [-7, 0, 0, 0, 3, 5],
      [7, 0, -3, 5],
    ],
    line(DARK, 4),
    { at: [x, -12] },
    false,
  );
/**
 * An open path through four corners that draws a Z, rising and fading within 35 frames of `start`.
 * A start of 22 ends at frame 57; anything above 25 would be cut off by the end of the loop.
 */
const snore = (start: number, size: number): Layer => ({
  shapes: [
    curve(
      [
        [-10, -10],
        [10, -10],
        [-10, 10],
        [10, 10],
      ],
      line(VIOLET, 6),
      { scale: [size, size] },
      false,
    ),
  ],
  at: {
    frames: [
      [start, 168, 84],
      [start + 35, 200, 30],
    ],
  },
  opacity: {
    frames: [
      [0, 0],
      [start, 0],
      [start + 10, 100],
      [start + 35, 0],
    ],
  },
});
// The anchor lies at the feet, so breathing moves the head and leaves the feet standing on y 200.
save('voice-sleepy', [
  snore(0, 70),
  snore(22, 100),
  {
    shapes: friend(shut(-16), shut(16), oval(10, 8, DARK, { at: [0, 8] })),
    at: [120, 200],
    anchor: [0, 70],
    turn: -6,
    scale: {
      frames: [
        [0, 100, 100],
        [30, 104, 95],
        [60, 100, 100],
      ],
    },
  },
]);

// Two beats by frame 42, then a rest until the loop starts again.
save('voice-heart', [
  {
    shapes: [curve(HEART, fill('#E8475F'))],
    at: [120, 158],
    scale: {
      frames: [
        [0, 100, 100],
        [10, 128, 128],
        [20, 100, 100],
        [30, 128, 128],
        [42, 100, 100],
        [60, 100, 100],
      ],
    },
  },
  { shapes: friend(shut(-16), shut(16), smile), at: [120, 120] },
]);

const GREEN = '#2F7D63';
/**
 * The handle is a ring listed last, so the cup hides its inner half.
 */
const cup = (hex: string): object[] => [
  bar(96, 10, '#1F5C48', { at: [0, -38] }),
  curve(
    [
      [-48, -38],
      [48, -38],
      [30, 36, 10, -10, -4, 4],
      [-30, 36, 4, 4, -10, -10],
    ],
    fill(hex),
  ),
  group({ ty: 'el', p: property([0, 0]), s: property([38, 38]) }, line(hex, 10), { at: [50, -10] }),
];
/**
 * `shift` changes both the path and the fade. With 0 the opacity goes from 35 to 100 and back;
 * with 8 it goes from 75 to 60 and back, so one plume is strongest while the other is weakest.
 */
const steam = (x: number, shift: number): Layer => ({
  shapes: [
    curve(
      [
        [0, 20, 0, 0, -12, -12],
        [0, -5, 12, 12, -12, -12],
        [0, -30, 12, 12],
      ],
      line('#9CC7B8', 7),
      {},
      false,
    ),
  ],
  at: {
    frames: [
      [0, x, 84 + shift],
      [30, x, 74 - shift],
      [60, x, 84 + shift],
    ],
  },
  opacity: {
    frames: [
      [0, 35 + shift * 5],
      [30, 100 - shift * 5],
      [60, 35 + shift * 5],
    ],
  },
});
save('tea-steam', [steam(100, 0), steam(126, 8), { shapes: cup(GREEN), at: [112, 162] }]);

/**
 * A cup left of the middle gets a negative width, which mirrors it so that its handle points
 * outwards. The cups stay together from frame 18 to 24, and the lean of 12 degrees brings their
 * rims into contact.
 */
const clink = (x: number, near: number, lean: number, hex: string): Layer => ({
  shapes: cup(hex),
  at: {
    frames: [
      [0, x, 130],
      [18, near, 120],
      [24, near, 122],
      [42, x, 130],
      [60, x, 130],
    ],
  },
  turn: {
    frames: [
      [0, 0],
      [18, lean],
      [24, lean],
      [42, 0],
      [60, 0],
    ],
  },
  scale: [x < 120 ? -75 : 75, 75],
});
/**
 * Fully visible at frame 20, while the cups touch. The tilt grows with the distance from the
 * middle: x 100 gives -30 degrees, 120 gives 0 and 140 gives 30.
 */
const spark = (x: number, y: number): Layer => ({
  shapes: [bar(6, 22, LAMP, { turn: (x - 120) * 1.5 })],
  at: [x, y],
  opacity: {
    frames: [
      [0, 0],
      [17, 0],
      [20, 100],
      [34, 0],
      [60, 0],
    ],
  },
});
save('tea-clink', [
  spark(100, 56),
  spark(120, 48),
  spark(140, 56),
  clink(58, 80, 12, GREEN),
  clink(182, 160, -12, LAMP),
]);

/**
 * Ten points, alternating between the tips and the notches at 0.48 of the size. Since y grows
 * downwards, the quarter turn taken off puts the first tip at the top: `star(80)` starts with `[0,
 * -80]`, then `[23, -31]`.
 */
const star = (size: number): Point[] =>
  Array.from({ length: 10 }, (_, index) => {
    const reach = index % 2 ? size * 0.48 : size;
    const angle = (index * Math.PI) / 5 - Math.PI / 2;
    return [Math.round(Math.cos(angle) * reach), Math.round(Math.sin(angle) * reach)];
  });
/**
 * The bar sits 98 above the layer's origin, so turning the layer carries it around the star, and
 * scaling moves it outwards as well as making it bigger.
 */
const ray = (angle: number): Layer => ({
  shapes: [bar(8, 26, PINK, { at: [0, -98] })],
  at: [120, 124],
  turn: angle,
  scale: {
    frames: [
      [0, 70, 70],
      [20, 92, 92],
      [40, 70, 70],
      [60, 70, 70],
    ],
  },
});
// The star is drawn twice: the fill, and behind it a wide line in the same colour whose round
// joins soften the tips. The extra 36 degrees put the rays between the tips, which are 72 degrees
// apart.
save('tea-star', [
  {
    shapes: [...eyes, smile, curve(star(80), fill(LAMP)), curve(star(80), line(LAMP, 16))],
    at: [120, 124],
    turn: {
      frames: [
        [0, 0],
        [20, 12],
        [40, -12],
        [60, 0],
      ],
    },
    scale: {
      frames: [
        [0, 88, 88],
        [20, 100, 100],
        [40, 88, 88],
        [60, 88, 88],
      ],
    },
  },
  ...[0, 72, 144, 216, 288].map((angle) => ray(angle + 36)),
]);

/**
 * `shift` works as a switch here: 0 starts dim and brightens by frame 30, any other number does
 * the reverse.
 */
const twinkle = (x: number, y: number, size: number, shift: number): Layer => ({
  shapes: [curve(star(size), fill(WHITE))],
  at: [x, y],
  opacity: {
    frames: [
      [0, shift ? 100 : 20],
      [30, shift ? 20 : 100],
      [60, shift ? 100 : 20],
    ],
  },
});
// The dark disc comes last, so it forms the night behind the moon and the stars.
save('tea-moon', [
  twinkle(170, 70, 14, 0),
  twinkle(186, 120, 9, 1),
  twinkle(62, 170, 10, 0),
  {
    shapes: [
      shut(-22),
      curve(
        [
          [-8, 0, 0, 0, 3, 6],
          [8, 0, -3, 6],
        ],
        line(DARK, 4),
        { at: [-14, 14] },
        false,
      ),
      curve(
        [
          [14, -62, 0, 0, -30, 12],
          [14, 62, -30, -12, -44, 12],
          [-62, 0, 0, 42, 0, -42],
        ],
        fill('#F6E3A8'),
      ),
    ],
    at: [124, 118],
    turn: {
      frames: [
        [0, -8],
        [30, 8],
        [60, -8],
      ],
    },
  },
  { shapes: [oval(212, 212, '#1F4A5C')], at: [120, 120] },
]);
