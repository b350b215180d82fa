import { useEffect, useState } from 'react';
import { Scene, type SceneRange } from '../base/Components/Look/Scene';
import './loginScene.css';

const near: SceneRange = {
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
const far: SceneRange = {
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

const windowSize = () => [window.innerWidth, window.innerHeight];

/** What the login cards stand in front of. */
export function LoginScene() {
  const [[width, height], setSize] = useState(windowSize);
  useEffect(() => {
    const follow = () => setSize(windowSize());
    window.addEventListener('resize', follow);
    return () => window.removeEventListener('resize', follow);
  }, []);
  const isSmall = width <= 1280 || height <= 720;
  const scaled = (range: SceneRange) => (isSmall ? { ...range, tallest: range.tallest / 2 } : range);
  return (
    <Scene
      className="zr-login-scene"
      width={width}
      height={height}
      near={scaled(near)}
      far={scaled(far)}
      // Small windows have none.
      lamp={
        isSmall ? undefined : { x: Math.round(width * 0.317), y: Math.round(height * 0.76) - 210, radius: 52 }
      }
    />
  );
}
