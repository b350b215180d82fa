import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { observeMessageAppearanceViewport } from '../../Service/MessageAppearanceViewport';
import { Icon } from '../Look/Icon';
import { loadAnimation } from './loadAnimation';
import './lottiePlayer.css';

interface LottiePlayerProps {
  /** Address of the animation file. */
  src: string;
  loop?: boolean;
  /** For those who hear the page, where nothing else names it. */
  label?: string;
  className?: string;
  style?: CSSProperties;
}

/** Plays an animation from when it first comes into sight, and rests while it is out of it. */
export function LottiePlayer({ src, loop = false, label, className = '', style }: LottiePlayerProps) {
  const box = useRef<HTMLDivElement>(null);
  const [failed, setFailed] = useState(false);

  useEffect(() => {
    const container = box.current;
    if (!container) return;
    setFailed(false);
    let animation: ReturnType<typeof loadAnimation> | undefined;
    const still = matchMedia('(prefers-reduced-motion: reduce)').matches;
    const stopWatching = observeMessageAppearanceViewport(container, (visible) => {
      if (visible)
        animation ??= loadAnimation(container, src, { loop, still, onFail: () => setFailed(true) });
      animation?.run(visible);
    });
    return () => {
      stopWatching();
      animation?.destroy();
    };
  }, [src, loop]);

  return (
    <div
      ref={box}
      className={`zr-lottie ${className}`}
      style={style}
      {...(label && { role: 'img', 'aria-label': label })}
    >
      {failed && <Icon name="image" size={24} />}
    </div>
  );
}
