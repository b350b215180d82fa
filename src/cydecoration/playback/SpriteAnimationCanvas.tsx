/*
 * Connects React to `SpritePlayback`. One effect keeps a record for each key, with the earliest
 * deadline and whether it has played; the other starts a playback with that record and stops it on
 * cleanup. The playback reports back through `setPlaying`, which swaps poster and canvas. The
 * effects must stay in this order, as the second reads the record that the first has stored.
 */
import { useEffect, useRef, useState } from 'react';
import type { DecorationRelease } from '../release/types';
import { validateSpriteSpec } from '../release/validate';
import { PlaybackCanvas } from './PlaybackCanvas';
import { SpritePlayback, type SpriteRun } from './SpritePlayback';
import type { Presentation } from './slots';

export interface SpriteCanvasProps {
  release: DecorationRelease;
  className?: string;
  /** Shown while nothing plays, except full screen. */
  poster?: string;
  alt?: string;
  /** Nothing plays after it. A later one changes nothing for an animation that had an earlier one. */
  deadline?: number;
  presentation?: Presentation;
  mirrored?: boolean;
  playbackKey?: string;
  atlasURL?: string;
  loop?: boolean;
}

/** An animation that plays once where it appears, or loops in a preview. */
export function SpriteAnimationCanvas(props: SpriteCanvasProps) {
  const { release, className, poster, alt, deadline, playbackKey = '', atlasURL } = props;
  const { presentation = 'inline', mirrored = false, loop = false } = props;
  const canvas = useRef<HTMLCanvasElement>(null);
  // Outlives the single playbacks: a new `atlasURL` starts another one with the same record, so
  // what has played once stays still.
  const runs = useRef(new Map<string, SpriteRun>());
  const playback = useRef<SpritePlayback>(undefined);
  const [playing, setPlaying] = useState(false);
  const { release_id, manifest_hash } = release;
  const key = [release_id, manifest_hash, presentation, playbackKey, loop ? 'loop' : 'once'].join(':');

  useEffect(() => {
    const run = runs.current.get(key) ?? { played: false, deadline: Number.POSITIVE_INFINITY };
    // Only ever moves earlier: after 5000, a deadline of 8000 or none leaves 5000.
    run.deadline = Math.min(run.deadline, deadline ?? run.deadline);
    runs.current.set(key, run);
    // The playback holds the same `run` object, so it only has to set its timer anew.
    playback.current?.keepDeadline();
  }, [key, deadline]);

  useEffect(() => {
    const { renderer, sprite } = release.manifest;
    const run = runs.current.get(key);
    if (!canvas.current || !run || renderer !== 'sprite_animation' || !validateSpriteSpec(sprite)) {
      return undefined;
    }
    const options = { release, sprite, presentation, loop, mirrored, atlasURL, run, onPlaying: setPlaying };
    playback.current = new SpritePlayback(canvas.current, options);
    return () => playback.current?.stop();
  }, [release, key, presentation, loop, mirrored, atlasURL]);

  return (
    <PlaybackCanvas
      canvas={canvas}
      renderer="sprite_animation"
      className={className}
      poster={poster}
      alt={alt}
      presentation={presentation}
      playing={playing}
      loop={loop}
    />
  );
}
