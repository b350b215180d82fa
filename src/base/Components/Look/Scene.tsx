import './scene.css';
import { useId } from 'react';
import { islandBars, type Peak } from './islandBars';

export interface SceneRange {
  /** Width of a bar, and its distance to the next one. */
  bar: number;
  step: number;
  tallest: number;
  peaks: Peak[];
}

export interface SceneProps {
  width: number;
  height: number;
  near: SceneRange;
  far: SceneRange;
  /** Its middle, half behind a peak, and its radius. */
  lamp?: { x: number; y: number; radius: number };
  className?: string;
}

/** The lamp's light in the water: how far below the horizon, and from where to where beside its middle. */
const glints = [
  [24, -30, 30],
  [41, -7, 28],
  [58, -44, 36],
  [75, -20, 10],
  [92, -34, 15],
];

/** An island of voices above the water. */
export function Scene({ width, height, near, far, lamp, className = '' }: SceneProps) {
  const id = useId();
  const horizon = Math.round(height * 0.76);
  const nearPath = rangePath(near, width, horizon);
  return (
    <div className={`zr-scene ${className}`} aria-hidden="true">
      <svg width={width} height={height} fill="none" strokeLinecap="round" role="presentation">
        <defs>
          {['near', 'far', 'mirror'].map((range) => (
            <linearGradient
              key={range}
              id={id + range}
              className={`is-${range}`}
              gradientUnits="userSpaceOnUse"
              x1="0"
              x2="0"
              y1={horizon - near.tallest}
              y2={horizon}
            >
              <stop />
              <stop offset="1" />
            </linearGradient>
          ))}
        </defs>
        <path d={rangePath(far, width, horizon)} strokeWidth={far.bar} stroke={`url(#${id}far)`} />
        {lamp && <circle className="zr-scene-lamp" cx={lamp.x} cy={lamp.y} r={lamp.radius} />}
        <path d={nearPath} strokeWidth={near.bar} stroke={`url(#${id}near)`} />
        <path className="zr-scene-waterline" d={`M0 ${horizon + 0.5}H${width}`} />
        <path
          d={nearPath}
          strokeWidth={near.bar}
          stroke={`url(#${id}mirror)`}
          transform={`translate(0 ${horizon * 1.42}) scale(1 -.42)`}
        />
        {lamp && lamp.radius > 40 && (
          <path
            className="zr-scene-glints"
            d={glints
              .map(([below, from, to]) => `M${lamp.x + from} ${horizon + below}H${lamp.x + to}`)
              .join('')}
          />
        )}
      </svg>
    </div>
  );
}

/** The bars as strokes that stand on the horizon. */
function rangePath({ bar, step, tallest, peaks }: SceneRange, width: number, horizon: number): string {
  return islandBars(Math.ceil(width / step), peaks)
    .map((share, index) => ({ x: index * step + bar / 2, tall: Math.round(share * tallest) }))
    .filter(({ tall }) => tall > bar)
    .map(({ x, tall }) => `M${x} ${horizon - bar / 2}V${horizon - tall + bar / 2}`)
    .join('');
}
