/*
 * Draws a decorative SVG of a lamp above a row of bars, whose sizes are worked out once when the
 * module loads.
 */
import { islandBars } from '../../../base/Components/Look/islandBars';

const peaks = [
  { at: 0.36, height: 0.6, reach: 0.2 },
  { at: 0.68, height: 0.9, reach: 0.14 },
  { at: 0.95, height: 0.5, reach: 0.1 },
];
/**
 * All bars end at y = 84: a share of 0.5 gives height 36 and y 48, and none is lower than 8.
 */
const bars = islandBars(40, peaks).map((share, index) => {
  const height = Math.max(8, Math.round(share * 72));
  return { x: index * 9 + 2, y: 84 - height, height };
});

/** The island under its lamp, at the foot of a card's head. */
export function NightIsland() {
  return (
    <svg aria-hidden="true" width="360" height="84" viewBox="0 0 360 84">
      <circle cx="291" cy="22" r="17" fill="#F0A544" />
      {bars.map((bar) => (
        <rect key={bar.x} {...bar} width="5" rx="2.5" fill="#5A48B0" />
      ))}
    </svg>
  );
}
