import type { DecorationLayer, DecorationPurpose, DecorationRelease } from './types';

/** What a file of a release is asked for by: a purpose, or the frames of an animation by name. */
export type DecorationSlot = DecorationPurpose | 'atlas' | 'atlas_right';

/**
 * The layer of a valid release that answers a slot. "primary" is a still picture that stands for the
 * release, so an animated one answers with its fallback, and its frames are only had by name.
 */
export function selectDecorationLayer(
  { manifest }: DecorationRelease,
  slot: DecorationSlot,
): DecorationLayer | undefined {
  const layer = (purpose: DecorationPurpose) => manifest.layers.find((each) => each.purpose === purpose);
  const isSprite = manifest.renderer === 'sprite_animation';
  switch (slot) {
    case 'primary':
      return (manifest.renderer === 'static_image' ? layer('primary') : undefined) ?? layer('fallback');
    case 'cover':
      return layer('cover') ?? layer('fallback');
    case 'primary_right':
      return layer(isSprite ? 'fallback_right' : 'primary_right');
    case 'atlas':
      return isSprite ? layer('primary') : undefined;
    case 'atlas_right':
      return isSprite ? layer('primary_right') : undefined;
    default:
      return layer(slot);
  }
}
