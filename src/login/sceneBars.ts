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
  peaks: [
    { at: 0.235, height: 1, reach: 0.09 },
    { at: 0.12, height: 0.41, reach: 0.075 },
    { at: 0.35, height: 0.45, reach: 0.065 },
    { at: 0.96, height: 0.35, reach: 0.11 },
  ],
};
const far: Range = {
  bar: 4,
  step: 9,
  tallest: 220,
  peaks: [
    { at: 0.08, height: 0.62, reach: 0.13 },
    { at: 0.48, height: 0.75, reach: 0.15 },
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
    /** Middle of the lamp, half behind the main peak. Small windows have none. */
    lamp: isSmall ? undefined : { x: Math.round(width * near.peaks[0].at) + 118, y: horizon - 210 },
  };
}
