import { islandBars, type Peak } from '../base/Components/Look/islandBars';

interface Range {
  /** Width of a bar, and its distance to the next one. */
  bar: number;
  step: number;
  tallest: number;
  peaks: Peak[];
}

const near: Range = {
  bar: 8,
  step: 14,
  tallest: 360,
  // A tall peak on broad slopes, with a lower one at each side; and one at the far right.
  peaks: [
    { at: 0.23, height: 1, reach: 0.09 },
    { at: 0.19, height: 0.48, reach: 0.13 },
    { at: 0.11, height: 0.43, reach: 0.057 },
    { at: 0.36, height: 0.47, reach: 0.043 },
    { at: 0.39, height: 0.18, reach: 0.06 },
    { at: 0.96, height: 0.35, reach: 0.11 },
  ],
};
const far: Range = {
  bar: 4,
  step: 9,
  tallest: 220,
  peaks: [
    { at: 0.08, height: 0.64, reach: 0.125 },
    { at: 0.48, height: 0.8, reach: 0.125 },
    { at: 0.74, height: 0.5, reach: 0.15 },
    { at: 1, height: 1, reach: 0.13 },
  ],
};

/** Sizes of the login page's picture, and its bars as strokes that stand on the horizon. */
export function loginScene(width: number, height: number) {
  const isSmall = width <= 1280 || height <= 720;
  const horizon = Math.round(height * 0.76);
  const scale = isSmall ? 0.5 : 1;
  const draw = ({ bar, step, tallest, peaks }: Range) =>
    islandBars(Math.ceil(width / step), peaks)
      .map((share, index) => ({ x: index * step + bar / 2, tall: Math.round(share * tallest * scale) }))
      .filter(({ tall }) => tall > bar)
      .map(({ x, tall }) => `M${x} ${horizon - bar / 2}V${horizon - tall + bar / 2}`)
      .join('');
  return {
    horizon,
    top: horizon - near.tallest * scale,
    near: draw(near),
    far: draw(far),
    /** Middle of the lamp, half behind the tall peak. Small windows have none. */
    lamp: isSmall ? undefined : { x: Math.round(width * 0.317), y: horizon - 210 },
  };
}
