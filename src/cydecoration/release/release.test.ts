/*
 * Checks which releases are accepted, how a manifest is written as text, where decorations are
 * placed and which layer answers a request. The cases start from ready-made releases and layouts
 * that pass, and most of the refusals come from changing one of these in a single respect. The
 * numbers expected further down follow from the sizes in those samples.
 */
import { describe, expect, it } from 'vitest';
import {
  asset,
  bubbleRelease,
  layout,
  origin,
  pagRelease,
  spriteBubbleRelease,
  spriteRelease,
  stillRelease,
} from '../testing/releases';
import { canonicalDecorationManifest } from './canonical';
import { decorationRect } from './geometry';
import { selectDecorationLayer } from './selectLayer';
import type { BubbleLayout, DecorationRelease } from './types';
import { validateBubbleLayout, validateDecorationRelease, validateSpriteSpec } from './validate';

/**
 * Adds the layer together with its file, so that a refusal isn't merely due to a layer without
 * one. The cast lets in purposes that the type doesn't know.
 */
const addLayer = (release: DecorationRelease, purpose: string, file = asset(purpose)) => {
  release.manifest.layers.push({ asset_id: file.asset_id, purpose } as never);
  release.assets.push(file);
};

describe('validateDecorationRelease', () => {
  it.each([
    ['still picture', stillRelease],
    ['animation', pagRelease],
    ['frames', spriteRelease],
    ['bubble', bubbleRelease],
    ['bubble of frames with two sides', spriteBubbleRelease],
  ])('takes a %s', (_name, make) => {
    expect(validateDecorationRelease(make(), origin)).toBe(true);
  });

  type Change = (release: DecorationRelease) => void;
  // Each row names a fault, a release that is valid without it, and the change that brings it in.
  // `Object.assign` gets values past the types that they would not allow, and whatever a change
  // returns is ignored.
  it.each<[string, () => DecorationRelease, Change]>([
    ['a draft', stillRelease, (r) => Object.assign(r, { status: 'draft' })],
    ['an unknown manifest key', stillRelease, (r) => Object.assign(r.manifest, { extra: 1 })],
    ['a layout in schema 1', stillRelease, (r) => Object.assign(r.manifest, { bubble: layout() })],
    ['four layers in schema 1', stillRelease, (r) => ['fallback', 'x'].map((name) => addLayer(r, name))],
    ['a side layer in schema 1', stillRelease, (r) => addLayer(r, 'primary_right')],
    ['an upper-case hash', stillRelease, (r) => Object.assign(r, { manifest_hash: 'A'.repeat(64) })],
    ['an animation as a bubble', bubbleRelease, (r) => Object.assign(r.manifest, { renderer: 'pag' })],
    ['a missing decoration', bubbleRelease, (r) => r.manifest.layers.splice(2, 1)],
    ['a side layer that nobody needs', bubbleRelease, (r) => addLayer(r, 'primary_right')],
    ['a picture in another size', bubbleRelease, (r) => Object.assign(r.assets[1]!, { width: 41 })],
    ['a missing right side', spriteBubbleRelease, (r) => r.manifest.layers.pop()],
    [
      'other cuts than the layout',
      spriteBubbleRelease,
      (r) => Object.assign(r.manifest.sprite!.nine_slice!, { top: 5 }),
    ],
    [
      'a still that is the atlas',
      spriteRelease,
      (r) => Object.assign(r.assets[1]!, { sha256: r.assets[0]!.sha256 }),
    ],
    ['frames without a still', spriteRelease, (r) => r.manifest.layers.pop()],
    ['an atlas of one row too few', spriteRelease, (r) => Object.assign(r.assets[0]!, { height: 20 })],
    [
      'two layers of one purpose',
      stillRelease,
      (r) => Object.assign(r.manifest.layers[1]!, { purpose: 'primary' }),
    ],
    ['two files of one id', stillRelease, (r) => r.assets.push(asset('cover'))],
    ['a layer without its file', stillRelease, (r) => r.assets.pop()],
    [
      'an animation as a cover',
      pagRelease,
      (r) => Object.assign(r.assets[1]!, { mime_type: 'application/x-pag' }),
    ],
    [
      'a picture as the animation',
      pagRelease,
      (r) => Object.assign(r.assets[0]!, { mime_type: 'image/png' }),
    ],
    [
      'an address elsewhere in plain HTTP',
      stillRelease,
      (r) => Object.assign(r.assets[0]!, { url: 'http://x.example/a' }),
    ],
    [
      'a login in the address',
      stillRelease,
      (r) => Object.assign(r.assets[0]!, { url: 'https://u:p@x.example/a' }),
    ],
    ['too many pixels', stillRelease, (r) => Object.assign(r.assets[1]!, { width: 2048, height: 2049 })],
  ])('refuses %s', (_name, make, change) => {
    // Made anew for each row, as the change alters the object in place.
    const release = make();
    change(release);
    expect(validateDecorationRelease(release, origin)).toBe(false);
  });

  // The answer has to be false and not an exception, even where the manifest is missing or
  // `layers` is a number.
  it('survives whatever a service may send', () => {
    for (const sent of [undefined, {}, { manifest: {} }, { manifest: { schema_version: 2, layers: 3 } }]) {
      expect(validateDecorationRelease(sent as never, origin)).toBe(false);
    }
  });
});

describe('validateBubbleLayout', () => {
  const decoration = layout().decorations[0]!;
  // Cuts of 20 and 20 use up the whole source width of 40 and leave no middle to stretch. The
  // decoration is 20 high: from 0 it reaches past the upper padding of 10 into the text, from -10
  // it ends just there, and at -25 it goes beyond the outset of 24.
  it.each<[string, Partial<BubbleLayout>, boolean]>([
    ['an upper-case colour', { text_light: '#AABBCC' }, false],
    ['an opacity for a ground', { background_dark: '#11223344' }, true],
    ['an opacity for text', { text_dark: '#11223344' }, false],
    ['cuts that meet', { nine_slice: { top: 6, right: 20, bottom: 6, left: 20 } }, false],
    ['no room for text', { padding: { top: 10, right: 30, bottom: 10, left: 23 } }, false],
    ['a decoration on the text', { decorations: [{ ...decoration, y: 0 }] }, false],
    ['a decoration above the text', { decorations: [{ ...decoration, y: -10 }] }, true],
    ['a decoration beyond the outset', { decorations: [{ ...decoration, y: -25 }] }, false],
    ['one purpose twice', { decorations: [decoration, decoration] }, false],
  ])('judges %s', (_name, change, sound) => {
    // The change replaces whole fields and isn't merged into them, which is why the rows spell out
    // all four sides of a box.
    expect(validateBubbleLayout({ ...layout(), ...change })).toBe(sound);
  });
});

// Two bounds are tried, each at its edge. At 2 a second, 20 frames last 10 seconds and pass, while
// 21 last 10.5. At 30 a second, 65 frames take little more than 2 seconds and are still refused,
// so their number has a limit of its own.
it.each([
  [20, 2, true],
  [21, 2, false],
  [64, 30, true],
  [65, 30, false],
])('%i frames at %i a second', (frame_count, fps, sound) => {
  const spec = { frame_width: 10, frame_height: 10, columns: 8, frame_count, fps };
  expect(validateSpriteSpec(spec)).toBe(sound);
});

it('writes the manifest in one order, whatever order it came in', () => {
  const { manifest } = spriteBubbleRelease();
  const { bubble, sprite, layers, renderer, schema_version } = manifest;
  // The keys are in reverse, so a text that followed the input would begin with `bubble`. One
  // layer is enough to show its form.
  const turned = { bubble, sprite, layers: layers.slice(0, 1), renderer, schema_version };
  const cuts = '{"top":6,"right":8,"bottom":6,"left":8}';
  // Written out in full, because the hash is taken of exactly this text: if the expected string
  // has to change, manifests hashed before no longer match.
  expect(canonicalDecorationManifest({ manifest: turned })).toBe(
    '{"schema_version":2,"renderer":"sprite_animation","layers":[{"asset_id":"primary","purpose":"primary"}],' +
      `"sprite":{"frame_width":40,"frame_height":20,"columns":3,"frame_count":6,"fps":6,"nine_slice":${cuts}},` +
      `"bubble":{"source_width":40,"source_height":20,"nine_slice":${cuts},` +
      '"border_width":{"top":3,"right":4,"bottom":3,"left":4},' +
      '"padding":{"top":10,"right":10,"bottom":10,"left":20},"outset":{"top":24,"right":0,"bottom":0,"left":0},' +
      '"min_width":60,"min_height":40,"direction":"separate","text_light":"#112233","text_dark":"#ddeeff",' +
      '"background_light":"#ffffff00","background_dark":"#101010","decorations":[]}}',
  );
});

it('places a fixed decoration at its corner, mirrored at the other', () => {
  // From the right edge x is 200 - 30 - 5 = 165, and from the lower one y is 100 - 20 - 2 = 78.
  // Mirroring turns x into 200 - 30 - 165 = 5 and leaves y alone.
  const decoration = { ...layout().decorations[0]!, anchor: 'bottom_right' as const, x: 5, y: 2 };
  expect(decorationRect(decoration, 200, 100)).toEqual({ x: 165, y: 78, width: 30, height: 20 });
  expect(decorationRect(decoration, 200, 100, true)).toMatchObject({ x: 5, y: 78 });
});

// Each row has a release, the slot asked for and the purpose of the layer that answers. In a still
// release `primary` is the picture itself. With frames, `primary` holds the atlas, so that slot is
// answered by the fallback and `atlas` by the primary layer, and the same goes for the right side.
it.each([
  [stillRelease, 'primary', 'primary'],
  [stillRelease, 'atlas', undefined],
  [pagRelease, 'primary', 'fallback'],
  [pagRelease, 'cover', 'fallback'],
  [spriteBubbleRelease, 'primary', 'fallback'],
  [spriteBubbleRelease, 'primary_right', 'fallback_right'],
  [spriteBubbleRelease, 'atlas', 'primary'],
  [spriteBubbleRelease, 'atlas_right', 'primary_right'],
] as const)('%o answers %s with %s', (make, slot, purpose) => {
  // Where no layer fits, the result is undefined, and the optional access lets the row expect just
  // that.
  expect(selectDecorationLayer(make(), slot)?.purpose).toBe(purpose);
});
