/*
 * Turns a reference to something worn into a picture or animation that vanishes at its deadline.
 * The outer component watches the clock and mounts an inner one per presentation and version key.
 * The inner one fetches the release, checks it against the reference and, when inline, acquires
 * its primary asset as still or poster. Moving the deadline therefore only redraws; another
 * version starts afresh.
 */
import { useEffect, useRef, useState } from 'react';
import { sharedDecorationApiClient } from '../api/DecorationApiClient';
import type { DecorationAppearanceRef } from '../api/records';
import { acquireDecorationAsset, type DecorationAssetHandle } from '../files/assetCache';
import { PagPlayer } from '../playback/PagPlayer';
import { SpriteAnimation } from '../playback/SpriteAnimation';
import type { DecorationRelease } from '../release/types';
import { appearanceVersionKey, isReleaseOf } from './keys';

interface RendererProps {
  appearance?: DecorationAppearanceRef;
  /** Nothing is shown after it, in milliseconds. */
  deadline: number;
  className?: string;
  /** False shows the still picture of an animation. */
  animate?: boolean;
  presentation?: 'inline' | 'fullscreen';
}

/** Draws what somebody wears in public, from nothing but its reference. Whatever goes wrong shows nothing. */
export function DecorationAppearanceRenderer({ appearance, ...props }: RendererProps) {
  const isLive = useIsBefore(props.deadline);
  if (!appearance || !isLive) return null;
  const key = `${props.presentation ?? 'inline'}|${appearanceVersionKey(appearance)}`;
  return <Appearance key={key} appearance={appearance} {...props} />;
}

function useIsBefore(deadline: number): boolean {
  // Holds the deadline that ran out rather than a flag, so a later deadline counts as live at
  // once, without a reset.
  const [passed, setPassed] = useState<number>();
  useEffect(() => {
    const timer = setTimeout(() => setPassed(deadline), deadline - Date.now());
    return () => clearTimeout(timer);
  }, [deadline]);
  return deadline !== passed && deadline > Date.now();
}

/** One reference, for as long as it is shown. */
function Appearance(props: RendererProps & { appearance: DecorationAppearanceRef }) {
  const { appearance, deadline, className, animate = true, presentation = 'inline' } = props;
  const [shown, setShown] = useState<{ release: DecorationRelease; url?: string }>();
  // The first reference is enough: another version changes the key and remounts, while an equal
  // reference in a new object must not load again.
  const wanted = useRef(appearance);
  const still = useRef<DecorationAssetHandle>(undefined);

  useEffect(() => {
    const gone = new AbortController();
    load(wanted.current, presentation, gone.signal).then(
      (loaded) => {
        still.current = loaded?.still;
        // After an abort the cleanup has already run and found no handle, so a picture that
        // arrives late is released here.
        if (gone.signal.aborted) loaded?.still?.release();
        else if (loaded) setShown({ release: loaded.release, url: loaded.still?.url });
      },
      () => {},
    );
    return () => {
      gone.abort();
      still.current?.release();
    };
  }, [presentation]);

  if (!shown) return null;
  const { release, url } = shown;
  const drawing = { release, poster: url, className, deadline, presentation };
  if (animate && release.manifest.renderer === 'sprite_animation') return <SpriteAnimation {...drawing} />;
  if (animate && release.manifest.renderer === 'pag') return <PagPlayer {...drawing} />;
  // Reached by still pictures and by animations with `animate` false. Without a picture there is
  // nothing to draw.
  if (!url || presentation === 'fullscreen') return null;
  const drop = () => {
    still.current?.release();
    setShown(undefined);
  };
  return <img className={className} src={url} alt="" aria-hidden="true" onError={drop} />;
}

async function load(
  appearance: DecorationAppearanceRef,
  presentation: 'inline' | 'fullscreen',
  signal: AbortSignal,
): Promise<{ release: DecorationRelease; still?: DecorationAssetHandle } | undefined> {
  const isStill = appearance.renderer === 'static_image';
  // Still pictures have no fullscreen form, so this ends before any request is made.
  if (presentation === 'fullscreen' && isStill) return undefined;
  const release = await sharedDecorationApiClient().getRelease(appearance.release_id, signal);
  if (!isReleaseOf(release, appearance)) return undefined;
  if (presentation === 'fullscreen') return { release };
  const still = await acquireDecorationAsset(release, 'primary', signal);
  // A still picture needs its URL; an animation may go on without a poster.
  return still.url || !isStill ? { release, still } : undefined;
}
