/*
 * Writes a manifest as text that doesn't depend on the order in which its keys arrived. Each
 * object is built anew with its keys in a fixed order, which `JSON.stringify` follows, and keys
 * not named here are dropped. Arrays keep the order they have.
 */
import type { Box, BubbleLayout, DecorationRelease } from './types';

const box = ({ top, right, bottom, left }: Box) => ({ top, right, bottom, left });

/** The layout with its keys in the order of the canonical text. */
export function canonicalBubbleLayout(layout: BubbleLayout): BubbleLayout {
  return {
    source_width: layout.source_width,
    source_height: layout.source_height,
    nine_slice: box(layout.nine_slice),
    border_width: box(layout.border_width),
    padding: box(layout.padding),
    outset: box(layout.outset),
    min_width: layout.min_width,
    min_height: layout.min_height,
    direction: layout.direction,
    text_light: layout.text_light,
    text_dark: layout.text_dark,
    background_light: layout.background_light,
    background_dark: layout.background_dark,
    decorations: layout.decorations.map(({ purpose, anchor, width, height, x, y }) => ({
      purpose,
      anchor,
      width,
      height,
      x,
      y,
    })),
  };
}

/** The text whose SHA-256 is the release's `manifest_hash`: every byte of it counts. */
export function canonicalDecorationManifest({ manifest }: Pick<DecorationRelease, 'manifest'>): string {
  const { schema_version, renderer, layers, sprite, bubble } = manifest;
  // The order of these lines is part of the hash: moving one changes the text. `sprite` is written
  // only for `sprite_animation` and `bubble` only in schema 2; otherwise the key is absent, not
  // null.
  return JSON.stringify({
    schema_version,
    renderer,
    layers: layers.map(({ asset_id, purpose }) => ({ asset_id, purpose })),
    ...(renderer === 'sprite_animation' &&
      sprite && {
        sprite: {
          frame_width: sprite.frame_width,
          frame_height: sprite.frame_height,
          columns: sprite.columns,
          frame_count: sprite.frame_count,
          fps: sprite.fps,
          ...(sprite.nine_slice && { nine_slice: box(sprite.nine_slice) }),
        },
      }),
    ...(schema_version === 2 && bubble && { bubble: canonicalBubbleLayout(bubble) }),
  });
}
