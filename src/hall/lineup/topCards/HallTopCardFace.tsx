/*
 * Draws a card's name, number and expiry beside a decorative row of bars. The bars are worked out
 * once on loading and shared by all cards.
 */
import { islandBars } from '../../../base/Components/Look/islandBars';
import './topCards.css';

interface HallTopCardFaceProps {
  topTypeName: string;
  /**
   * Left out when there is no number to show; 0 would still be shown.
   */
  count?: number;
  expiry: string;
  /** For those who can't see whether it is dimmed. */
  statusLabel?: string;
}

const peaks = [
  { at: 0.24, height: 0.5, reach: 0.16 },
  { at: 0.6, height: 0.9, reach: 0.15 },
  { at: 0.84, height: 0.4, reach: 0.1 },
];
const bars = islandBars(15, peaks).map((share, index) => {
  // At least 5, the width of a bar, so that the rounded ends still fit. A share of 0.5 gives a
  // height of 24.
  const height = Math.max(5, Math.round(share * 48));
  // SVG counts y downwards, so 52 - height stands each bar on the bottom edge. The fifteenth
  // begins at 14 * 8 + 1 = 113 and ends at 118, within the width of 120.
  return { x: index * 8 + 1, y: 52 - height, height };
});

/** What a top card looks like, wherever one is shown or chosen. */
export function HallTopCardFace({ topTypeName, count, expiry, statusLabel }: HallTopCardFaceProps) {
  return (
    <span className="zr-hall-top-card-face">
      <span className="zr-hall-top-card-face-text">
        <strong>{topTypeName}</strong>
        {count !== undefined && <span className="zr-hall-top-card-face-count">{count}张</span>}
        <small>{expiry}</small>
        {statusLabel && <span className="zr-visually-hidden">状态：{statusLabel}</span>}
      </span>
      <svg aria-hidden="true" width="120" height="52" viewBox="0 0 120 52">
        {bars.map((bar) => (
          <rect key={bar.x} {...bar} width="5" rx="2.5" />
        ))}
        <circle cx="84" cy="14" r="9" />
      </svg>
    </span>
  );
}
