import { acquireDecorationAsset, isCurrentDecorationAtlas } from '../files/assetCache';
import { loadImage } from '../files/loadImage';
import { atlasSize } from '../release/geometry';
import type { DecorationRelease, SpriteSpec } from '../release/types';

export interface Atlas {
  image: HTMLImageElement;
  release: () => void;
}

/** The frames of a release, from an address that the caller holds or from the cache. Nothing when unusable. */
export async function loadAtlas(
  release: DecorationRelease,
  sprite: SpriteSpec,
  heldURL: string | undefined,
  right: boolean,
  signal: AbortSignal,
): Promise<Atlas | undefined> {
  if (heldURL && !isCurrentDecorationAtlas(release, heldURL, right)) return undefined;
  const handle = heldURL
    ? { url: heldURL, release: () => {} }
    : await acquireDecorationAsset(release, right ? 'atlas_right' : 'atlas', signal);
  try {
    const image = handle.url && (await loadImage(handle.url, signal));
    const { width, height } = atlasSize(sprite);
    if (image && image.naturalWidth === width && image.naturalHeight === height) {
      return { image, release: handle.release };
    }
  } catch {
    // Broken, or given up: there is nothing to draw.
  }
  handle.release();
  return undefined;
}
