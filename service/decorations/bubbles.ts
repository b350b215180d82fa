/*
 * Expands a short table of measures into complete bubble layouts. The table is written in the size
 * at which bubbles are drawn, while the pictures are twice as large, so slices are doubled on the
 * way and other lengths are passed on as they are. The names are derived from the table's keys, so
 * a new entry is at once a valid name. The moving bubble takes its slices from the same function,
 * which keeps its frames in step with its still layout.
 */
import type { BubbleDecoration, BubbleLayout, SpriteSpec } from '../../src/cydecoration/release/types.ts';

type Sides = [top: number, right: number, bottom: number, left: number];

/** Source pictures of all bubbles. They are drawn at half this size. */
const SOURCE = { source_width: 440, source_height: 200 };

const box = ([top, right, bottom, left]: Sides) => ({ top, right, bottom, left });
/**
 * The cast is needed because `map` forgets that there are four numbers.
 */
const doubled = (sides: Sides) => box(sides.map((side) => side * 2) as Sides);

/**
 * Lengths are in drawn size, where a picture measures 220 by 100. Left and right borders together
 * must stay below 220, top and bottom below 100, or no middle is left to stretch.
 */
interface Geometry {
  /** Corners that keep their size; what lies between them stretches. */
  border: Sides;
  /** At least as high as art that lies at the foot, or as wide as art at the side. */
  padding: Sides;
  /** At least this large. */
  size: [width: number, height: number];
  /**
   * Used for both the light and the dark theme.
   */
  text: string;
  /** Ornament at a corner, and the room that it takes beyond the bubble. */
  ornament?: [anchor: BubbleDecoration['anchor'], width: number, height: number, x: number, y: number];
  /**
   * Matches the negative offsets of the ornament: the letter's -10, -10 at the bottom right needs
   * 10 on the right and 10 at the bottom. The cat's x of 16 points inwards, so only its y of -24
   * needs room, at the top.
   */
  outset?: Sides;
  direction?: BubbleLayout['direction'];
}

/**
 * `satisfies` checks the entries but keeps their exact keys, from which the type of the names is
 * made; a plain annotation would turn that into any string.
 */
const geometries = {
  lamp: { border: [16, 94, 44, 40], padding: [12, 16, 37, 16], size: [150, 72], text: '#ffffff' },
  letter: {
    border: [30, 32, 18, 18],
    padding: [12, 32, 12, 18],
    size: [96, 50],
    text: '#4a3412',
    ornament: ['bottom_right', 30, 30, -10, -10],
    outset: [0, 10, 10, 0],
  },
  cat: {
    border: [20, 30, 20, 30],
    padding: [14, 16, 12, 16],
    size: [110, 52],
    text: '#5a3410',
    ornament: ['top_right', 63, 38, 16, -24],
    outset: [24, 0, 0, 0],
  },
  wave: { border: [20, 50, 44, 20], padding: [21, 50, 21, 16], size: [120, 66], text: '#35206f' },
  mint: {
    border: [20, 60, 46, 24],
    padding: [12, 16, 30, 16],
    size: [96, 70],
    text: '#0b4a3b',
    ornament: ['top_left', 32, 32, -12, -20],
    outset: [20, 0, 0, 12],
  },
  star: { border: [20, 94, 46, 40], padding: [12, 16, 38, 16], size: [140, 74], text: '#ffffff' },
  peach: {
    border: [20, 24, 20, 24],
    padding: [12, 30, 12, 16],
    size: [96, 50],
    text: '#6b1f2c',
    ornament: ['bottom_right', 40, 40, -12, -10],
    outset: [0, 12, 10, 0],
  },
  celadon: { border: [30, 30, 30, 30], padding: [18, 24, 18, 24], size: [96, 64], text: '#1f4438' },
  snow: { border: [30, 70, 30, 50], padding: [24, 16, 26, 16], size: [130, 74], text: '#1d3a5c' },
  sunset: {
    border: [20, 94, 50, 30],
    padding: [12, 16, 40, 16],
    size: [140, 76],
    text: '#4a1020',
    direction: 'separate',
  },
  night: { border: [24, 86, 46, 40], padding: [12, 16, 38, 16], size: [140, 73], text: '#fff6d6' },
  mist: { border: [20, 70, 40, 24], padding: [12, 16, 29, 16], size: [110, 66], text: '#2b3145' },
  bow: {
    border: [24, 24, 24, 24],
    padding: [14, 18, 14, 18],
    size: [96, 52],
    text: '#6a2142',
    ornament: ['top_left', 46, 34, -12, -20],
    outset: [20, 0, 0, 12],
  },
  pine: { border: [20, 90, 50, 40], padding: [12, 16, 46, 16], size: [140, 82], text: '#2c3f16' },
  plane: {
    border: [20, 80, 40, 50],
    padding: [12, 16, 26, 16],
    size: [140, 62],
    text: '#123e63',
    ornament: ['top_right', 44, 34, -10, -22],
    outset: [22, 10, 0, 0],
  },
  tape: { border: [20, 70, 40, 24], padding: [12, 16, 29, 16], size: [120, 70], text: '#f7efdf' },
} satisfies Record<string, Geometry>;

export type BubbleName = keyof typeof geometries;
/**
 * `Object.keys` is typed as plain strings, hence the cast. The order is that of the table.
 */
export const bubbleNames = Object.keys(geometries) as BubbleName[];

export function bubbleLayout(name: BubbleName): BubbleLayout {
  // The annotation lets the optional fields be read although some entries don't have them.
  const { border, padding, size, text, ornament, outset, direction }: Geometry = geometries[name];
  const decorations: BubbleDecoration[] = [];
  if (ornament) {
    const [anchor, width, height, x, y] = ornament;
    decorations.push({ purpose: 'decor_0', anchor, width, height, x, y });
  }
  // Only `nine_slice` is in pixels of the source picture: the lamp's border of 16, 94, 44, 40
  // becomes 32, 188, 88, 80. The backgrounds have an alpha of 00, so no colour covers or surrounds
  // the picture.
  return {
    ...SOURCE,
    nine_slice: doubled(border),
    border_width: box(border),
    padding: box(padding),
    outset: box(outset ?? [0, 0, 0, 0]),
    min_width: size[0],
    min_height: size[1],
    direction: direction ?? 'mirror',
    text_light: text,
    text_dark: text,
    background_light: '#ffffff00',
    background_dark: '#ffffff00',
    decorations,
  };
}

/** The frames of the one bubble that moves. */
export const waveFrames: SpriteSpec = {
  frame_width: SOURCE.source_width,
  frame_height: SOURCE.source_height,
  columns: 3,
  frame_count: 6,
  fps: 8,
  nine_slice: bubbleLayout('wave').nine_slice,
};
