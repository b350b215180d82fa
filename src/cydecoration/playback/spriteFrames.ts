import type { SpriteSpec } from '../release/types';
import type { Presentation } from './slots';

/** Milliseconds of one round. */
export const spriteCycle = ({ frame_count, fps }: SpriteSpec): number => (1000 * frame_count) / fps;

/** How long an animation runs that isn't told to loop. Those of bubbles go on. */
export function spritePlaybackSpan(sprite: SpriteSpec, presentation: Presentation): number {
  return presentation === 'bubble' ? Number.POSITIVE_INFINITY : Math.min(10_000, spriteCycle(sprite));
}

export function spriteFrameAt(
  sprite: SpriteSpec,
  elapsed: number,
  presentation: Presentation,
): number | undefined {
  if (!Number.isFinite(elapsed) || elapsed < 0 || elapsed >= spritePlaybackSpan(sprite, presentation)) {
    return undefined;
  }
  return Math.floor((elapsed * sprite.fps) / 1000) % sprite.frame_count;
}
