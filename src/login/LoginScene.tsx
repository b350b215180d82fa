import './loginScene.css';
import { useEffect, useState } from 'react';
import { loginScene } from './sceneBars';

/** The lamp's light in the water: how far below the horizon, and from where to where beside its middle. */
const glints = [
  [24, -30, 30],
  [41, -7, 28],
  [58, -44, 36],
  [75, -20, 10],
  [92, -34, 15],
];

const windowSize = () => [window.innerWidth, window.innerHeight];

/** An island of voices above the water. */
export function LoginScene() {
  const [[width, height], setSize] = useState(windowSize);
  useEffect(() => {
    const follow = () => setSize(windowSize());
    window.addEventListener('resize', follow);
    return () => window.removeEventListener('resize', follow);
  }, []);
  const { horizon, top, near, far, lamp } = loginScene(width, height);

  return (
    <div className="zr-login-scene" aria-hidden="true">
      <svg width={width} height={height} fill="none" strokeLinecap="round" role="presentation">
        <defs>
          {['near', 'far', 'mirror'].map((range) => (
            <linearGradient
              key={range}
              id={`zr-login-${range}`}
              className={`is-${range}`}
              gradientUnits="userSpaceOnUse"
              x1="0"
              x2="0"
              y1={top}
              y2={horizon}
            >
              <stop />
              <stop offset="1" />
            </linearGradient>
          ))}
        </defs>
        <path d={far} strokeWidth="4" stroke="url(#zr-login-far)" />
        {lamp && <circle className="zr-login-lamp" cx={lamp.x} cy={lamp.y} r="52" />}
        <path d={near} strokeWidth="8" stroke="url(#zr-login-near)" />
        <path className="zr-login-waterline" d={`M0 ${horizon + 0.5}H${width}`} />
        <path
          d={near}
          strokeWidth="8"
          stroke="url(#zr-login-mirror)"
          transform={`translate(0 ${horizon * 1.42}) scale(1 -.42)`}
        />
        {lamp && (
          <path
            className="zr-login-glints"
            d={glints
              .map(([below, from, to]) => `M${lamp.x + from} ${horizon + below}H${lamp.x + to}`)
              .join('')}
          />
        )}
      </svg>
    </div>
  );
}
