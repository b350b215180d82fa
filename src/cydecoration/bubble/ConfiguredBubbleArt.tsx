/*
 * Puts together the ground of a chat bubble from a stretched still picture, an optional sprite
 * animation over it and ornaments fixed to its corners. The release's layout is checked first, and
 * nothing is drawn if it fails. From the layout and the side of the message follow the files
 * needed. These arrive one by one from a hook, and each part appears when its own file is there.
 * The preview wraps the same art around any content, using the sizes and colours of the layout.
 */
import type { CSSProperties, ReactNode } from 'react';
import { SpriteAnimation } from '../playback/SpriteAnimation';
import type { BubbleDecoration, BubbleLayout, DecorationRelease } from '../release/types';
import { validateBubbleLayout } from '../release/validate';
import { bubbleLayoutStyle, isMirrored } from './layoutStyle';
import { StaticBubbleCanvas } from './StaticBubbleCanvas';
import { useBubbleFiles } from './useBubbleFiles';
import './bubbleArt.css';

interface BubbleArtProps {
  release: DecorationRelease;
  /** The still picture of the left-hand side. */
  poster?: string;
  /** The message is the user's own. */
  outgoing?: boolean;
  playbackKey?: string;
  /**
   * Defaults to true. When false, the atlas isn't even requested.
   */
  animate?: boolean;
}

/** The ground of a bubble with a geometry of its own: still picture, animation and fixed ornaments. */
export function ConfiguredBubbleArt(props: BubbleArtProps) {
  const layout = props.release.manifest.bubble;
  // The check stays outside Art because Art calls hooks, which must not come after a conditional
  // return.
  return validateBubbleLayout(layout) ? <Art {...props} layout={layout} /> : null;
}

function Art(props: BubbleArtProps & { layout: BubbleLayout }) {
  const { release, layout, poster, outgoing = false, playbackKey, animate = true } = props;
  // A layout has one direction, so an outgoing bubble either takes its own right-hand files or
  // flips the left-hand ones, never both.
  const right = outgoing && layout.direction === 'separate';
  const mirrored = isMirrored(layout, outgoing);
  const isMoving = animate && release.manifest.renderer === 'sprite_animation';
  const atlas = right ? 'atlas_right' : 'atlas';
  // The left-hand still isn't listed, as it comes in as poster. An outgoing, animated bubble with
  // separate sides asks for "atlas_right fallback_right" and then its ornaments.
  const slots = [
    ...(isMoving ? [atlas] : []),
    ...(right ? ['fallback_right'] : []),
    ...layout.decorations.map(({ purpose }) => purpose),
  ];
  const files = useBubbleFiles(release, slots.join(' '));
  // On the right the poster doesn't stand in: the canvas stays empty until fallback_right has
  // arrived.
  const still = right ? files.fallback_right : poster;
  return (
    <div className="zr-configured-bubble-art" aria-hidden="true">
      <StaticBubbleCanvas url={still} layout={layout} mirrored={mirrored} />
      {isMoving && files[atlas] && (
        <SpriteAnimation
          presentation="bubble"
          release={release}
          atlasURL={files[atlas]}
          poster={still}
          mirrored={mirrored}
          rightSource={right}
          playbackKey={playbackKey}
        />
      )}
      {layout.decorations.map(
        (decoration) =>
          files[decoration.purpose] && (
            <img
              key={decoration.purpose}
              className="zr-bubble-fixed-decoration"
              src={files[decoration.purpose]}
              alt=""
              style={placeOf(decoration, mirrored)}
            />
          ),
      )}
    </div>
  );
}

function placeOf({ anchor, width, height, x, y }: BubbleDecoration, mirrored: boolean): CSSProperties {
  // Mirroring swaps the sides: for an anchor ending in left, true !== true gives false, so x
  // counts from the right edge. The picture itself is flipped by the transform below.
  const isLeft = anchor.endsWith('left') !== mirrored;
  return {
    width,
    height,
    [anchor.startsWith('top') ? 'top' : 'bottom']: y,
    [isLeft ? 'left' : 'right']: x,
    transform: mirrored ? 'scaleX(-1)' : undefined,
  };
}

/** The bubble as a message would wear it, around any text. */
export function ConfiguredBubblePreview({
  release,
  poster,
  outgoing = false,
  children,
}: BubbleArtProps & { children: ReactNode }) {
  const layout = release.manifest.bubble;
  // Checked here as well as in the art, since the style below reads the layout first.
  if (!validateBubbleLayout(layout)) return null;
  const { bubble, wrapper } = bubbleLayoutStyle(layout, outgoing);
  return (
    <div style={wrapper}>
      <div className="zr-configured-bubble-preview" style={bubble}>
        <ConfiguredBubbleArt release={release} poster={poster} outgoing={outgoing} />
        <div className="zr-bubble-preview-text">{children}</div>
      </div>
    </div>
  );
}
