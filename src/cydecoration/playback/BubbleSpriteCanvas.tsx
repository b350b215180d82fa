import { useEffect, useRef } from 'react';
import type { DecorationRelease } from '../release/types';
import { validateSpriteSpec } from '../release/validate';
import { BubblePlayback } from './BubblePlayback';
import './playback.css';

export interface BubbleSpriteProps {
  release: DecorationRelease;
  className?: string;
  /** Shown while nothing moves. */
  poster?: string;
  alt?: string;
  mirrored?: boolean;
  /** An address that the parent holds; without one the canvas gets the frames itself. */
  atlasURL?: string;
  /** The frames of the right-hand side. */
  rightSource?: boolean;
}

/** The animated ground of a chat bubble, stretched to the size of its box. */
export function BubbleSpriteCanvas(props: BubbleSpriteProps) {
  const { release, className, poster, alt = '', mirrored = false, atlasURL, rightSource = false } = props;
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const { renderer, sprite } = release.manifest;
    const isSound = renderer === 'sprite_animation' && validateSpriteSpec(sprite) && sprite.nine_slice;
    if (!canvas.current || !isSound) return undefined;
    const options = { release, sprite, poster, mirrored, atlasURL, rightSource };
    const playback = new BubblePlayback(canvas.current, options);
    return () => playback.unmount();
  }, [release, poster, mirrored, atlasURL, rightSource]);
  return (
    <canvas
      ref={canvas}
      className={`zr-bubble-sprite ${className ?? ''}`}
      data-decoration-renderer="sprite_animation"
      data-playing="false"
      role={alt ? 'img' : undefined}
      aria-label={alt || undefined}
      aria-hidden={alt ? undefined : true}
    />
  );
}
