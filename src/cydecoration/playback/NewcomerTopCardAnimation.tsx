/*
 * Plays the effect for a new member full screen by turning an effect ID into a source for
 * `PagPlayer`.
 */
import { useMemo } from 'react';
import { createNewcomerPagSource, defaultNewcomerEffect, NEWCOMER_EFFECT_MS } from './newcomer';
import { PagPlayer } from './PagPlayer';

interface NewcomerProps {
  effectID?: string;
  deadline?: number;
  /**
   * Has no effect next to a `deadline`: `PagPlayer` previews only without one.
   */
  preview?: { userInitiated: boolean };
  onStarted?: () => void;
  onFinished?: () => void;
}

/** What everybody in the hall sees when a new member uses a top card. */
export function NewcomerTopCardAnimation(props: NewcomerProps) {
  const { effectID = defaultNewcomerEffect, deadline, preview, onStarted, onFinished } = props;
  // `PagPlayer` compares the source by identity, so a new one on each render would restart the
  // animation.
  const source = useMemo(() => createNewcomerPagSource(effectID), [effectID]);
  return (
    <PagPlayer
      source={source}
      presentation="fullscreen"
      className="zr-hall-top-card-use-art"
      alt="新人置顶"
      deadline={deadline}
      previewPlayback={preview && { durationMs: NEWCOMER_EFFECT_MS, userInitiated: preview.userInitiated }}
      onStarted={onStarted}
      onFinished={onFinished}
    />
  );
}
