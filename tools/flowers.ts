/**
 * Makes the animation of the thanks from the still picture of its flowers: stems grow, blossoms open, and the loose
 * petals fall to the end. Run `npx tsx tools/flowers.ts` after changing the picture.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const folder = join(import.meta.dirname, '../public/thanks-effects/flower');
/**
 * At the 30 frames a second set below, this lasts a little over nine seconds.
 */
const FRAMES = 280;
/** Beside the plants, since a composition cuts off what leaves it. */
const ROOM = 100;

interface Element {
  tag: string;
  attributes: Record<string, string>;
  children: Element[];
}

type Point = [number, number];
type Shape = Record<string, unknown>;

/**
 * Keeps the elements still open on a stack: an opening tag joins the children of the topmost one,
 * a closing tag takes it off, and a self-closing tag is never put on. Text between tags is
 * dropped, and attributes need double quotes.
 */
function parse(svg: string): Element {
  const root: Element = { tag: '', attributes: {}, children: [] };
  const open = [root];
  for (const [, end, tag, text, closed] of svg.matchAll(/<(\/?)([a-z]+)([^>]*?)(\/?)>/g)) {
    if (end) {
      open.pop();
      continue;
    }
    const attributes = Object.fromEntries(
      [...text!.matchAll(/([\w-]+)="([^"]*)"/g)].map(([, name, value]) => [name!, value!]),
    );
    const element: Element = { tag: tag!, attributes, children: [] };
    open.at(-1)!.children.push(element);
    if (!closed) open.push(element);
  }
  return root.children[0]!;
}

const round = (value: number) => Math.round(value * 10) / 10;
/**
 * A minus also separates, so "1.5-2" gives 1.5 and -2. Fractions need a digit before the point.
 */
const numbers = (text: string) => (text.match(/-?\d+(\.\d+)?/g) ?? []).map(Number);

/**
 * A part that is missing leaves the element where it is: no shift, no turn, scale 1. Only the
 * first number of a scale counts, so it is the same in both directions.
 */
function placeOf({ attributes }: Element) {
  const part = (name: string) => numbers(attributes.transform?.match(`${name}\\(([^)]*)\\)`)?.[1] ?? '');
  const [x = 0, y = 0] = part('translate');
  const [angle = 0] = part('rotate');
  const [scale = 1] = part('scale');
  return { x, y, angle, scale };
}

/** A line, straight or curved, turned by an angle around its origin. */
function line(d: string, angle = 0): Shape {
  const turn = ([x, y]: Point): Point => {
    const [sin, cos] = [Math.sin((angle * Math.PI) / 180), Math.cos((angle * Math.PI) / 180)];
    return [round(x * cos - y * sin), round(x * sin + y * cos)];
  };
  const points: Point[] = [];
  const into: Point[] = [];
  const out: Point[] = [];
  // Lottie wants the handles of a curve relative to their own points, while the path gives them as
  // places. "M0 0C1 2 3 4 5 6" therefore sets the outgoing handle of the first point to [1, 2] and
  // the incoming one of [5, 6] to [-2, -2]. Straight pieces keep handles of zero.
  const add = (point: Point, before?: Point, after?: Point) => {
    const last = points.at(-1) ?? point;
    if (before) out[out.length - 1] = turn([before[0] - last[0], before[1] - last[1]]);
    points.push(point);
    into.push(after ? turn([after[0] - point[0], after[1] - point[1]]) : [0, 0]);
    out.push([0, 0]);
  };
  for (const [, command, text] of d.matchAll(/([MLVHC])([^MLVHC]*)/g)) {
    // Commands are read as absolute, and only the first set of numbers after a letter is used, so
    // every piece of the path needs its own letter.
    const [a = 0, b = 0, ...rest] = numbers(text!);
    const [x, y] = points.at(-1) ?? [0, 0];
    if (command === 'V') add([x, a]);
    else if (command === 'H') add([a, y]);
    else if (command === 'C') add([rest[2]!, rest[3]!], [a, b], [rest[0]!, rest[1]!]);
    else add([a, b]);
  }
  // The points are turned only now, because V and H take their missing coordinate from the last
  // point as it was before turning.
  return { ty: 'sh', ks: still({ i: into, o: out, v: points.map(turn), c: false }) };
}

const still = (value: unknown) => ({ a: 0, k: value });
/**
 * Lottie counts colours from 0 to 1: #4a4ed6 becomes 0.29, 0.306 and 0.839. The text needs all six
 * digits.
 */
const colour = (hex: string) =>
  still([1, 3, 5].map((at) => Math.round((Number.parseInt(hex.slice(at, at + 2), 16) / 255) * 1000) / 1000));

function stroke(attributes: Record<string, string>): Shape {
  const width = round(Number(attributes['stroke-width']));
  return { ty: 'st', c: colour(attributes.stroke!), o: still(100), w: still(width), lc: 2, lj: 2 };
}

/**
 * Closes the items of each group. All groups share this one object, so it must not be changed.
 */
const unmoved = {
  ty: 'tr',
  p: still([0, 0]),
  a: still([0, 0]),
  s: still([100, 100]),
  r: still(0),
  o: still(100),
};
const group = (...shapes: Shape[]): Shape => ({ ty: 'gr', it: [...shapes, unmoved] });

/** What a blossom is made of, the lowest first. */
function blossom(element: Element, inherited: Record<string, string> = {}): Shape[] {
  const attributes = { ...inherited, ...element.attributes };
  if (element.tag === 'circle') {
    const size = 2 * Number(attributes.r);
    const fill = { ty: 'fl', c: colour(attributes.fill!), o: still(100) };
    return [group({ ty: 'el', p: still([0, 0]), s: still([size, size]) }, fill)];
  }
  // Once an element has paths of its own, only these are drawn and its other children are passed
  // over; without paths the search goes down, handing on the attributes.
  const paths = element.children.filter(({ tag }) => tag === 'path');
  if (!paths.length) return element.children.flatMap((child) => blossom(child, attributes));
  const toneOf = (path: Element) => path.attributes.stroke ?? attributes.stroke!;
  // A stroke colours all lines of its group, so paths of different tones need separate groups.
  return [...new Set(paths.map(toneOf))].map((tone) =>
    group(
      ...paths
        .filter((path) => toneOf(path) === tone)
        .map((path) => line(path.attributes.d!, placeOf(path).angle)),
      stroke({ ...attributes, stroke: tone }),
    ),
  );
}

/** From one value to another, fast first. */
function grow(from: number[], to: number[], start: number, frames: number) {
  const ease = { o: { x: [0.2], y: [0.8] }, i: { x: [0.2], y: [1] } };
  return {
    a: 1,
    k: [
      { t: start, s: from, ...ease },
      { t: start + frames, s: to },
    ],
  };
}

function layer(shapes: Shape[], transform: Record<string, unknown>): Shape {
  const ks = {
    p: still([0, 0, 0]),
    a: still([0, 0, 0]),
    s: still([100, 100, 100]),
    r: still(0),
    o: still(100),
  };
  return { ty: 4, ip: 0, op: FRAMES, st: 0, sr: 1, bm: 0, ks: { ...ks, ...transform }, shapes };
}

/**
 * A path without a transform is a stem and is drawn along its length during the first 24 frames.
 * Anything else opens from size zero at its place.
 */
function plant(element: Element, index: number): Shape {
  const { x, y, angle, scale } = placeOf(element);
  const size = scale * 100;
  if (element.tag === 'path' && !element.attributes.transform) {
    const trim = { ty: 'tm', s: still(0), e: grow([0], [100], 0, 24), o: still(0), m: 1 };
    return layer([group(line(element.attributes.d!), stroke(element.attributes), trim)], {
      p: still([ROOM, 0, 0]),
    });
  }
  // Starts are spread over eight steps, from frame 12 to 26, and then repeat, so the last blossom
  // is open at frame 48.
  const opens = grow([0, 0, 100], [size, size, 100], 12 + (index % 8) * 2, 22);
  // The element's own attributes are left out here, so the stroke width of its paths has to stand
  // on a group inside it.
  const shapes =
    element.tag === 'path'
      ? [group(line(element.attributes.d!), stroke(element.attributes))]
      : // The first shape lies on top.
        blossom({ ...element, attributes: {} }).reverse();
  return layer(shapes, { p: still([ROOM + x, y, 0]), r: still(angle), s: opens });
}

function petal(element: Element, index: number): Shape {
  const { x, y, angle } = placeOf(element);
  // Petals set off five frames apart; the thirteenth starts at frame 0 again. Each appears within
  // 12 frames and falls from 90 above its still place to 260 below.
  const start = (index * 5) % 60;
  return layer([group(line(element.attributes.d!), stroke(element.attributes))], {
    p: {
      a: 1,
      k: [
        { t: start, s: [x, y - 90, 0], o: { x: 0.3, y: 0.3 }, i: { x: 0.7, y: 0.7 } },
        { t: FRAMES, s: [x, y + 260, 0] },
      ],
    },
    r: {
      a: 1,
      k: [
        { t: 0, s: [angle], o: { x: [0.3], y: [0.3] }, i: { x: [0.7], y: [0.7] } },
        { t: FRAMES, s: [angle + 200] },
      ],
    },
    o: grow([0], [100], start, 12),
  });
}

/** The first layer lies on top, as the last element does. */
const layers = (list: Shape[]) => list.reverse().map((one, index) => ({ ind: index + 1, ...one }));

const picture = parse(readFileSync(join(folder, 'still.svg'), 'utf8'));
/**
 * Only the first group of the picture is used; the other side is its mirror image.
 */
const [side] = picture.children.filter(({ tag }) => tag === 'g');
/**
 * The anchor takes back the shift by ROOM, and the mirrored half turns around it. What stands at x
 * 10 in the group lands at 32 on the left and at 768 on the right. The type after the spread must
 * replace that of a shape layer.
 */
const half = (x: number, mirrored: boolean): Shape => ({
  ...layer([], {
    p: still([x, 4, 0]),
    a: still([ROOM, 0, 0]),
    s: still([mirrored ? -100 : 100, 100, 100]),
  }),
  ty: 0,
  refId: 'side',
  w: 800,
  h: 600,
});
/**
 * Both halves come after the petals in the list, which puts the plants in front of them.
 */
const animation = {
  v: '5.12.0',
  fr: 30,
  ip: 0,
  op: FRAMES,
  w: 800,
  h: 600,
  assets: [{ id: 'side', layers: layers(side!.children.map(plant)) }],
  layers: layers([
    ...picture.children.filter(({ tag }) => tag === 'path').map(petal),
    half(22, false),
    half(778, true),
  ]),
};
writeFileSync(join(folder, 'animation.json'), JSON.stringify(animation));
