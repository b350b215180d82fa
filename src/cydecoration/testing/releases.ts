/*
 * Builds valid releases of each kind for tests, consistent in their sizes, layers and assets. Each
 * builder returns fresh objects, so a test can spoil one field without touching another test's
 * data. The layout and sprite share a source of 40 by 20, the default size of an asset, and a
 * change to one of these numbers has to be carried through to the others.
 */
import type { BubbleLayout, DecorationAsset, DecorationRelease, SpriteSpec } from '../release/types';

export const origin = 'https://corvale.example';

/** Files are told apart by their ids; each has a digest of its own. */
export const asset = (id: string, width = 40, height = 20, mimeType = 'image/png'): DecorationAsset => ({
  asset_id: id,
  url: `/api/v1/decorations/files/${id}`,
  mime_type: mimeType,
  sha256: Array.from(id, (letter) => letter.charCodeAt(0).toString(16).padStart(2, '0'))
    .join('')
    .padEnd(64, '0')
    .slice(0, 64),
  byte_size: 100,
  width,
  height,
});

/**
 * Sides left out are filled in as in CSS shorthand: box(6, 8) has 6 at top and bottom and 8 at
 * right and left.
 */
const box = (top: number, right = top, bottom = top, left = right) => ({ top, right, bottom, left });

export const layout = (): BubbleLayout => ({
  source_width: 40,
  source_height: 20,
  nine_slice: box(6, 8),
  border_width: box(3, 4),
  padding: box(10, 10, 10, 20),
  outset: box(24, 0, 0, 0),
  min_width: 60,
  min_height: 40,
  direction: 'mirror',
  text_light: '#112233',
  text_dark: '#ddeeff',
  background_light: '#ffffff00',
  background_dark: '#101010',
  decorations: [{ purpose: 'decor_0', anchor: 'top_left', width: 30, height: 20, x: 0, y: -12 }],
});

/**
 * Six frames in three columns make two rows, so the atlas is 3 × 40 by 2 × 20, the 120 by 40 given
 * to the animated primaries below.
 */
export const sprite = (): SpriteSpec => ({
  frame_width: 40,
  frame_height: 20,
  columns: 3,
  frame_count: 6,
  fps: 6,
  nine_slice: box(6, 8),
});

/**
 * The manifest hash has the right form but is not computed from the manifest, so a test that
 * compares hashes must set its own.
 */
const release = (
  manifest: DecorationRelease['manifest'],
  assets: DecorationRelease['assets'],
): DecorationRelease => ({
  release_id: 'r-1',
  item_id: 'i-1',
  version: '3',
  status: 'published',
  manifest,
  manifest_hash: 'a'.repeat(64),
  assets,
});

/**
 * The asset's id doubles as its purpose, so the ids passed in must be names of purposes; the cast
 * hides a wrong one from the compiler.
 */
const layersOf = (assets: DecorationAsset[]) =>
  assets.map(({ asset_id }) => ({ asset_id, purpose: asset_id })) as DecorationRelease['manifest']['layers'];

export function stillRelease(): DecorationRelease {
  const assets = [asset('primary'), asset('cover', 100, 50)];
  return release({ schema_version: 1, renderer: 'static_image', layers: layersOf(assets) }, assets);
}

export function pagRelease(): DecorationRelease {
  const assets = [asset('primary', 600, 600, 'application/x-pag'), asset('fallback', 600, 600)];
  return release({ schema_version: 1, renderer: 'pag', layers: layersOf(assets) }, assets);
}

export function spriteRelease(): DecorationRelease {
  const assets = [asset('primary', 120, 40), asset('fallback')];
  const manifest = { schema_version: 1, layers: layersOf(assets), sprite: sprite() };
  return release({ ...manifest, renderer: 'sprite_animation' }, assets);
}

export function bubbleRelease(): DecorationRelease {
  const assets = [asset('primary'), asset('fallback'), asset('decor_0', 60, 40), asset('cover', 100, 50)];
  const manifest = { schema_version: 2, layers: layersOf(assets), bubble: layout() };
  return release({ ...manifest, renderer: 'static_image' }, assets);
}

/**
 * Separate art for the user's own messages calls for both right-hand layers. The decorations are
 * emptied because no decor_0 asset is supplied.
 */
export function spriteBubbleRelease(): DecorationRelease {
  const assets = [
    asset('primary', 120, 40),
    asset('fallback'),
    asset('primary_right', 120, 40),
    asset('fallback_right'),
  ];
  const manifest = { schema_version: 2, layers: layersOf(assets), sprite: sprite() };
  const bubble: BubbleLayout = { ...layout(), direction: 'separate', decorations: [] };
  return release({ ...manifest, renderer: 'sprite_animation', bubble }, assets);
}
