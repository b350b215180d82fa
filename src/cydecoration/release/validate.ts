/*
 * Decides whether a release from the service is well formed enough to draw, without fetching or
 * hashing a file. validateDecorationRelease first proves the shape and ranges of the manifest, its
 * layout, sprite, layers and assets, then joins each layer to its asset by id, and last compares
 * sizes and digests across the layers. The order matters: the && chains stop at the first failure,
 * and later checks read fields that earlier ones have proved. A failed check gives a plain false
 * with no reason attached.
 */
import { parseDecorationAssetUrl } from './assetUrl';
import { atlasSize, decorationRect, hasSize } from './geometry';
import { decorationAssetLimits as limits, PAG_MIME_TYPE } from './limits';
import type {
  Box,
  BubbleDecoration,
  BubbleLayout,
  DecorationAsset,
  DecorationLayer,
  DecorationPurpose,
  DecorationRelease,
  SpriteSpec,
} from './types';

const sides = ['top', 'right', 'bottom', 'left'] as const;
const textColor = /^#[0-9a-f]{6}$/;
/**
 * Lower-case digits only, as for text, but with room for two more that carry the alpha, as in
 * #ffffff00.
 */
const backgroundColor = /^#[0-9a-f]{6}([0-9a-f]{2})?$/;
const stillPurposes = ['primary', 'fallback', 'cover'];
const bubblePurposes = [
  ...stillPurposes,
  'primary_right',
  'fallback_right',
  'decor_0',
  'decor_1',
  'decor_2',
  'decor_3',
];

/** An object with these keys and no others. */
function hasExactly<T>(value: unknown, keys: readonly (keyof T)[]): value is T {
  // An equal count together with every key being present leaves no room for an unknown key. This
  // holds only while the list itself names no key twice.
  return (
    typeof value === 'object' &&
    value !== null &&
    !Array.isArray(value) &&
    Object.keys(value).length === keys.length &&
    keys.every((key) => Object.hasOwn(value, key))
  );
}

/**
 * Both bounds are included. Number.isInteger also turns away NaN, infinities, fractions and
 * numbers sent as text.
 */
function isWhole(value: unknown, least: number, most: number): value is number {
  return Number.isInteger(value) && (value as number) >= least && (value as number) <= most;
}

function isBox(value: unknown, least: number, most: number): value is Box {
  return hasExactly<Box>(value, sides) && sides.every((side) => isWhole(value[side], least, most));
}

const across = (box: Box) => box.left + box.right;
const down = (box: Box) => box.top + box.bottom;
/**
 * RegExp.test would turn a non-string into text first, so the array ['#112233'] would match
 * without the typeof check.
 */
const matches = (pattern: RegExp, value: unknown) => typeof value === 'string' && pattern.test(value);

export function validateBubbleLayout(value: unknown): value is BubbleLayout {
  // The cuts must be strictly smaller than the source, which leaves at least one pixel between
  // them to stretch; hence the least source side of 3, for 1 + 1 + 1. Decorations come last
  // because isDecoration reads the padding, outset and minimum size, which have to be proved by
  // then.
  return (
    hasExactly<BubbleLayout>(value, [
      'source_width',
      'source_height',
      'nine_slice',
      'border_width',
      'padding',
      'outset',
      'min_width',
      'min_height',
      'direction',
      'text_light',
      'text_dark',
      'background_light',
      'background_dark',
      'decorations',
    ]) &&
    isWhole(value.source_width, 3, limits.side) &&
    isWhole(value.source_height, 3, limits.side) &&
    isBox(value.nine_slice, 1, limits.side - 1) &&
    across(value.nine_slice) < value.source_width &&
    down(value.nine_slice) < value.source_height &&
    isBox(value.border_width, 1, 96) &&
    isBox(value.padding, 0, 96) &&
    isBox(value.outset, 0, 96) &&
    isWhole(value.min_width, 24, 320) &&
    isWhole(value.min_height, 24, 160) &&
    across(value.border_width) < value.min_width &&
    down(value.border_width) < value.min_height &&
    // Room for a little text.
    across(value.padding) + 8 <= value.min_width &&
    down(value.padding) + 16 <= value.min_height &&
    ['same', 'mirror', 'separate'].includes(value.direction) &&
    matches(textColor, value.text_light) &&
    matches(textColor, value.text_dark) &&
    matches(backgroundColor, value.background_light) &&
    matches(backgroundColor, value.background_dark) &&
    Array.isArray(value.decorations) &&
    value.decorations.length <= 4 &&
    value.decorations.every((decoration) => isDecoration(decoration, value)) &&
    isUnique(value.decorations.map(({ purpose }) => purpose))
  );
}

function isDecoration(value: unknown, layout: BubbleLayout): value is BubbleDecoration {
  const sound =
    hasExactly<BubbleDecoration>(value, ['purpose', 'anchor', 'width', 'height', 'x', 'y']) &&
    matches(/^decor_[0-3]$/, value.purpose) &&
    matches(/^(top|bottom)_(left|right)$/, value.anchor) &&
    isWhole(value.width, 1, 160) &&
    isWhole(value.height, 1, 160) &&
    isWhole(value.x, -96, 96) &&
    isWhole(value.y, -96, 96);
  if (!sound) return false;

  // x and y count inwards from the anchored corner, so x + width is how far the art reaches in
  // from that side. Staying within one of the two paddings is enough: with a left padding of 20
  // and a top one of 10, art that reaches 30 in and 8 down passes, while 30 in and 11 down is
  // refused.
  const { padding, outset, min_width, min_height } = layout;
  const horizontalBand = value.anchor.endsWith('right') ? padding.right : padding.left;
  const verticalBand = value.anchor.startsWith('bottom') ? padding.bottom : padding.top;
  // It may not lie on the text.
  if (value.x + value.width > horizontalBand && value.y + value.height > verticalBand) return false;

  // Measured against the smallest bubble allowed, with the outset as the allowance on each side: a
  // top outset of 24 lets y go down to -24.
  const { x, y, width, height } = decorationRect(value, min_width, min_height);
  return (
    x >= -outset.left &&
    y >= -outset.top &&
    x + width <= min_width + outset.right &&
    y + height <= min_height + outset.bottom
  );
}

export function validateSpriteSpec(value: unknown): value is SpriteSpec {
  // nine_slice is optional, so it joins the expected keys only when it is there. A key that is
  // present but undefined still counts as sliced and then fails isBox.
  const sliced = typeof value === 'object' && value !== null && 'nine_slice' in value;
  // One run of the frames may last ten seconds at most: 64 frames pass at 7 fps (about 9.1 s) but
  // not at 6 (about 10.7 s).
  const sound =
    hasExactly<SpriteSpec>(value, [
      'frame_width',
      'frame_height',
      'columns',
      'frame_count',
      'fps',
      ...(sliced ? (['nine_slice'] as const) : []),
    ]) &&
    isWhole(value.frame_width, 1, 512) &&
    isWhole(value.frame_height, 1, 512) &&
    isWhole(value.columns, 1, 16) &&
    isWhole(value.frame_count, 2, 64) &&
    isWhole(value.fps, 1, 30) &&
    value.frame_count / value.fps <= 10;
  if (!sound) return false;

  // Frames that are small enough alone can still add up to too large a picture, so the whole atlas
  // is held to the limits for side and area.
  const { width, height } = atlasSize(value);
  if (width > limits.side || height > limits.side || width * height > limits.pixels) return false;
  // The slices cut a single frame, not the atlas, so they are compared with the frame's size.
  return (
    !sliced ||
    (isBox(value.nine_slice, 1, limits.side) &&
      across(value.nine_slice) < value.frame_width &&
      down(value.nine_slice) < value.frame_height)
  );
}

/**
 * Whether anything may be drawn from a release. Its identity is the caller's to compare, and its manifest's
 * hash has to be checked before a file is asked for.
 */
export function validateDecorationRelease(
  release: DecorationRelease | undefined,
  serviceOrigin: string,
): release is DecorationRelease {
  const manifest = release?.manifest;
  if (!release || !manifest) return false;
  // Renderer and schema decide which keys the manifest must have: a sprite on a static image is
  // refused just like a sprite animation without one. Schema 2 means a bubble, which cannot be
  // rendered as pag.
  const { schema_version, renderer, layers, sprite, bubble } = manifest;
  const isBubble = schema_version === 2;
  const isSprite = renderer === 'sprite_animation';
  const sound =
    hasExactly(manifest, [
      'schema_version',
      'renderer',
      'layers',
      ...(isSprite ? (['sprite'] as const) : []),
      ...(isBubble ? (['bubble'] as const) : []),
    ]) &&
    release.status === 'published' &&
    (schema_version === 1 || isBubble) &&
    ['static_image', 'pag', 'sprite_animation'].includes(renderer) &&
    (!isBubble || (validateBubbleLayout(bubble) && renderer !== 'pag')) &&
    (!isSprite || validateSpriteSpec(sprite)) &&
    isFilled(layers, isBubble ? 9 : 3) &&
    isFilled(release.assets, isBubble ? 9 : 3) &&
    matches(limits.digest, release.manifest_hash) &&
    layers.every((layer) => isLayer(layer, isBubble ? bubblePurposes : stillPurposes)) &&
    release.assets.every((asset) => isAsset(asset, serviceOrigin)) &&
    isUnique(layers.map(({ purpose }) => purpose)) &&
    isUnique(release.assets.map(({ asset_id }) => asset_id));
  if (!sound) return false;

  // The ids are known to be unique here, so no asset overwrites another in the map. Two layers may
  // still name the same asset.
  const assets = new Map(release.assets.map((asset) => [asset.asset_id, asset]));
  const parts: Parts = new Map();
  for (const { purpose, asset_id } of layers) {
    const asset = assets.get(asset_id);
    const isPag = renderer === 'pag' && purpose === 'primary';
    // Works in both directions: the primary of a pag release must be a PAG file, and no other
    // layer may be one. A layer whose asset is not listed fails too.
    if (!asset || (asset.mime_type === PAG_MIME_TYPE) !== isPag) return false;
    parts.set(purpose, asset);
  }
  // The non-null assertions hold because the chain above has validated the bubble for schema 2 and
  // the sprite for sprite animations. An animated bubble has to pass both checks.
  return (
    (!isBubble || fitsBubble(parts, bubble!, isSprite ? sprite : undefined)) &&
    (!isSprite || keepsAtlasApart(parts, sprite!))
  );
}

/** The file behind each purpose. */
type Parts = Map<DecorationPurpose, DecorationAsset>;

/**
 * Has to run before every() and map() are called on the value, which may be anything. An empty
 * list is refused.
 */
function isFilled(value: unknown, most: number): boolean {
  return Array.isArray(value) && value.length > 0 && value.length <= most;
}

const isUnique = (values: readonly string[]) => new Set(values).size === values.length;

function isLayer(value: unknown, purposes: readonly string[]): boolean {
  return (
    hasExactly<DecorationLayer>(value, ['asset_id', 'purpose']) &&
    matches(limits.id, value.asset_id) &&
    purposes.includes(value.purpose)
  );
}

/**
 * Looks only at what the asset declares. The area has a limit of its own, since two sides can each
 * be allowed and still multiply to too many pixels.
 */
function isAsset(value: unknown, serviceOrigin: string): boolean {
  return (
    hasExactly<DecorationAsset>(value, [
      'asset_id',
      'url',
      'mime_type',
      'sha256',
      'byte_size',
      'width',
      'height',
    ]) &&
    matches(limits.id, value.asset_id) &&
    parseDecorationAssetUrl(value.url, serviceOrigin) !== undefined &&
    limits.mimeTypes.includes(value.mime_type) &&
    matches(limits.digest, value.sha256) &&
    isWhole(value.byte_size, 1, limits.bytes) &&
    isWhole(value.width, 1, limits.side) &&
    isWhole(value.height, 1, limits.side) &&
    value.width * value.height <= limits.pixels
  );
}

/** A bubble has all layers that its layout needs, in the sizes that the layout cuts, and no others. */
function fitsBubble(parts: Parts, layout: BubbleLayout, sprite?: SpriteSpec): boolean {
  const separate = layout.direction === 'separate';
  const required: DecorationPurpose[] = [
    'primary',
    'fallback',
    ...(separate ? (['primary_right', 'fallback_right'] as const) : []),
    ...layout.decorations.map(({ purpose }) => purpose),
  ];
  if (!required.every((purpose) => parts.has(purpose))) return false;
  // Comparing counts is enough to rule out extra layers, because all required purposes are present
  // and none is listed twice; validateBubbleLayout has refused repeated decorations. Only a cover
  // may come on top: primary, fallback, decor_0 and cover make 4 = 3 + 1.
  if (parts.size !== required.length + (parts.has('cover') ? 1 : 0)) return false;

  const still = { width: layout.source_width, height: layout.source_height };
  const { nine_slice } = sprite ?? {};
  // The layout's cuts are used for frames and still pictures alike, so a frame must have the
  // source's size and the same slices. In a bubble, a sprite without nine_slice is therefore
  // refused.
  if (sprite) {
    const sameCuts = nine_slice && sides.every((side) => nine_slice[side] === layout.nine_slice[side]);
    if (!sameCuts || sprite.frame_width !== still.width || sprite.frame_height !== still.height) return false;
  }
  // The primaries of an animation are whole atlases, the fallbacks single pictures: 120 by 40
  // against 40 by 20 for six frames in three columns.
  const main = sprite ? atlasSize(sprite) : still;
  return (
    hasSize(parts.get('primary'), main) &&
    hasSize(parts.get('fallback'), still) &&
    (!separate || (hasSize(parts.get('primary_right'), main) && hasSize(parts.get('fallback_right'), still)))
  );
}

/** No still picture can be taken for the frames, nor the frames for a still picture. */
function keepsAtlasApart(parts: Parts, sprite: SpriteSpec): boolean {
  const primary = parts.get('primary');
  const fallback = parts.get('fallback');
  // Also the only place where an animation outside a bubble is made to have both a primary and a
  // fallback, as fitsBubble is skipped there.
  if (!primary || !fallback || !hasSize(primary, atlasSize(sprite))) return false;
  const frame = { width: sprite.frame_width, height: sprite.frame_height };
  if (sprite.nine_slice && !hasSize(fallback, frame)) return false;
  const right = parts.get('primary_right');
  // Compared by digest, because two asset ids can stand for the same bytes. The left and right
  // atlases are exempt and may be the same file.
  return [...parts].every(
    ([purpose, { sha256 }]) =>
      purpose === 'primary' ||
      purpose === 'primary_right' ||
      (sha256 !== primary.sha256 && (purpose.startsWith('decor_') || !right || sha256 !== right.sha256)),
  );
}
