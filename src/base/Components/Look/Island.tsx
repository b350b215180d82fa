import { islandBars, type Peak } from './islandBars';

const forms = {
  /** Foot of the sidebar. */
  rail: { width: 195, height: 96, step: 9, bar: 5, colour: 'var(--zr-color-island)' },
  /** Empty lists and pages. */
  empty: { width: 88, height: 40, step: 8, bar: 5, colour: 'var(--zr-color-border)' },
  /** The right pane while no chat is open. */
  chat: { width: 187, height: 187, step: 9, bar: 5, colour: 'var(--zr-color-island)' },
};

const peaks: Peak[] = [
  { at: 0.33, height: 0.7, reach: 0.13 },
  { at: 0.61, height: 1, reach: 0.14 },
  { at: 0.88, height: 0.45, reach: 0.1 },
];

export interface IslandProps {
  form: keyof typeof forms;
  className?: string;
}

/** The island of capsules: quiet decoration, always the same outline. */
export function Island({ form, className }: IslandProps) {
  const { width, height, step, bar, colour } = forms[form];
  const bars = islandBars(Math.floor(width / step), peaks);
  const tallest = Math.min(height, 96);
  return (
    <svg
      aria-hidden="true"
      className={className}
      width={width}
      height={height}
      viewBox={`0 0 ${width} ${height}`}
      fill={colour}
    >
      {bars.map((share, index) => {
        const tall = Math.max(bar, share * tallest);
        const x = index * step + (step - bar) / 2;
        return <rect key={x} x={x} y={height - tall} width={bar} height={tall} rx={bar / 2} />;
      })}
    </svg>
  );
}
