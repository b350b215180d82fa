import { islandBars, type Peak } from './islandBars';

const range: Peak[] = [
  { at: 0.34, height: 0.65, reach: 0.17 },
  { at: 0.64, height: 0.9, reach: 0.15 },
  { at: 0.9, height: 0.4, reach: 0.1 },
];
const hills: Peak[] = [
  { at: 0.36, height: 0.6, reach: 0.22 },
  { at: 0.65, height: 0.9, reach: 0.18 },
];

const forms = {
  /** Foot of the sidebar. */
  rail: { width: 195, height: 96, tallest: 96, step: 9, peaks: range, colour: 'var(--zr-color-island)' },
  /** Empty lists and pages. */
  empty: { width: 88, height: 40, tallest: 40, step: 8, peaks: hills, colour: 'var(--zr-color-border)' },
  /** The right pane while no chat is open: the same island in the middle of a square. */
  chat: { width: 187, height: 187, tallest: 96, step: 9, peaks: range, colour: 'var(--zr-color-island)' },
};
const bar = 5;

export interface IslandProps {
  form: keyof typeof forms;
  className?: string;
}

/** The island of capsules: quiet decoration, always the same outline. */
export function Island({ form, className }: IslandProps) {
  const { width, height, tallest, step, peaks, colour } = forms[form];
  const ground = (height + tallest) / 2;
  return (
    <svg
      aria-hidden="true"
      className={className}
      width={width}
      height={height}
      viewBox={`0 0 ${width} ${height}`}
      fill={colour}
    >
      {islandBars(Math.floor(width / step), peaks).map((share, index) => {
        const tall = Math.max(bar, share * tallest);
        const x = index * step + (step - bar) / 2;
        return <rect key={x} x={x} y={ground - tall} width={bar} height={tall} rx={bar / 2} />;
      })}
    </svg>
  );
}
