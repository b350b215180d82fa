/** The published description of one version of a decoration, as the service sends it. */
export interface DecorationRelease {
  release_id: string;
  item_id: string;
  /** A decimal counter as text, like all versions of decorations. */
  version: string;
  status: string;
  manifest: DecorationManifest;
  /** SHA-256 of the canonical manifest text. */
  manifest_hash: string;
  assets: DecorationAsset[];
}

export type DecorationRenderer = 'static_image' | 'pag' | 'sprite_animation';

export interface DecorationManifest {
  schema_version: number;
  renderer: DecorationRenderer;
  layers: DecorationLayer[];
  /** Of sprite animations, and only of them. */
  sprite?: SpriteSpec;
  /** Of schema 2, and only there. */
  bubble?: BubbleLayout;
}

export type DecorPurpose = 'decor_0' | 'decor_1' | 'decor_2' | 'decor_3';
export type DecorationPurpose =
  'primary' | 'fallback' | 'cover' | 'primary_right' | 'fallback_right' | DecorPurpose;

export interface DecorationLayer {
  asset_id: string;
  purpose: DecorationPurpose;
}

export interface DecorationAsset {
  asset_id: string;
  url: string;
  mime_type: string;
  sha256: string;
  byte_size: number;
  width: number;
  height: number;
}

export interface Box {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

/** The frames of an animation in one picture, row by row. */
export interface SpriteSpec {
  frame_width: number;
  frame_height: number;
  columns: number;
  frame_count: number;
  fps: number;
  nine_slice?: Box;
}

export interface BubbleLayout {
  source_width: number;
  source_height: number;
  /** Corners and edges in pixels of the source. */
  nine_slice: Box;
  /** The same corners and edges as they are drawn. */
  border_width: Box;
  padding: Box;
  /** How far the art may reach beyond the bubble. */
  outset: Box;
  min_width: number;
  min_height: number;
  /** What the user's own messages show: the same, a mirror image, or layers of their own. */
  direction: 'same' | 'mirror' | 'separate';
  text_light: string;
  text_dark: string;
  background_light: string;
  background_dark: string;
  decorations: BubbleDecoration[];
}

export interface BubbleDecoration {
  purpose: DecorPurpose;
  anchor: 'top_left' | 'top_right' | 'bottom_left' | 'bottom_right';
  width: number;
  height: number;
  /** From the anchor's corner, positive towards the inside. */
  x: number;
  y: number;
}
