import { useEffect, useMemo, useRef, useState } from 'react';
import { loadReleasePagAsset } from '../files/fetchAsset';
import type { DecorationRelease } from '../release/types';
import { PagPlayback, type PagPlaybackOptions, type PagSource } from './PagPlayback';
import { PlaybackCanvas } from './PlaybackCanvas';

export interface PagPlayerProps {
  release?: DecorationRelease;
  /** Goes before `release`. */
  source?: PagSource;
  className?: string;
  /** Shown while nothing plays, except full screen. */
  poster?: string;
  alt?: string;
  /** Nothing plays after it. */
  deadline?: number;
  presentation?: 'inline' | 'fullscreen';
  loop?: boolean;
  /** Only this long, of something that neither loops nor has a deadline. */
  previewPlayback?: { durationMs: number; userInitiated: boolean };
  /** An animation that plays once has begun. */
  onStarted?: () => void;
  /** It has ended, or couldn't begin. */
  onFinished?: () => void;
}

/** Plays a PAG animation, of which the page takes two at a time. */
export function PagPlayer(props: PagPlayerProps) {
  const { release, source, deadline, presentation = 'inline', loop = false, previewPlayback } = props;
  const played = useMemo(
    () => source ?? (release && { loadAsset: (signal) => loadReleasePagAsset(release, signal) }),
    [source, release],
  ) as PagSource | undefined;
  const { durationMs = 0, userInitiated = false } = previewPlayback ?? {};
  const isPreview = !loop && deadline === undefined && durationMs > 0 && durationMs <= 10_000;
  const previewMs = isPreview ? durationMs : undefined;
  const motion = isPreview && userInitiated;
  const count = useChangeCount([played, deadline, presentation, loop, previewMs, motion]);
  if (!played) return null;
  const options = { source: played, deadline, presentation, loop, previewMs, userInitiated: motion };
  return <Playback key={count} {...props} presentation={presentation} loop={loop} options={options} />;
}

type PlaybackProps = PagPlayerProps & { options: Omit<PagPlaybackOptions, 'onPlaying'> };

/** One playback from start to end. The runtime needs a new canvas for each. */
function Playback(props: PlaybackProps) {
  const { className, poster, alt, presentation, loop = false } = props;
  const canvas = useRef<HTMLCanvasElement>(null);
  const latest = useRef(props);
  const [playing, setPlaying] = useState(false);
  useEffect(() => {
    latest.current = props;
  });
  useEffect(() => {
    if (!canvas.current) return undefined;
    const { options, onFinished } = latest.current;
    const playback = new PagPlayback(canvas.current, {
      ...options,
      onPlaying: setPlaying,
      onStarted: () => latest.current.onStarted?.(),
      onFinished: onFinished && (() => latest.current.onFinished?.()),
    });
    return () => playback.unmount();
  }, []);
  return (
    <PlaybackCanvas
      canvas={canvas}
      renderer="pag"
      // Some of them reach beyond their square, which would cut them off at a straight edge.
      className={props.source ? className : `${className ?? ''} zr-playback-faded`}
      poster={poster}
      alt={alt}
      presentation={presentation}
      playing={playing}
      loop={loop}
    />
  );
}

/** A number that is another one whenever one of the values has changed. */
function useChangeCount(values: readonly unknown[]): number {
  const [last, setLast] = useState({ values, count: 0 });
  if (values.every((value, index) => Object.is(value, last.values[index]))) return last.count;
  const next = { values, count: last.count + 1 };
  setLast(next);
  return next.count;
}
