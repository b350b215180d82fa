/*
 * Lays out an animation's poster and canvas, and keeps the canvas mounted even while the poster
 * shows, because the playback already holds that element.
 */
import type { RefObject } from 'react';
import './playback.css';

interface PlaybackCanvasProps {
  canvas: RefObject<HTMLCanvasElement | null>;
  renderer: 'pag' | 'sprite_animation';
  className?: string;
  /** Shown while nothing plays, except full screen. */
  poster?: string;
  /**
   * Empty, it hides the canvas from assistive technology.
   */
  alt?: string;
  presentation?: string;
  /**
   * Comes from the playback's `onPlaying`; while false, the canvas carries `zr-playback-waiting`
   * and the poster may show.
   */
  playing: boolean;
  loop: boolean;
}

/** The place of an animation: its still picture until it plays. */
export function PlaybackCanvas(props: PlaybackCanvasProps) {
  const { canvas, renderer, className = '', poster, alt = '', presentation, playing, loop } = props;
  return (
    <>
      {!playing && poster && presentation !== 'fullscreen' && (
        <img className={className} src={poster} alt={alt} />
      )}
      <canvas
        ref={canvas}
        className={playing ? className : `${className} zr-playback-waiting`}
        data-decoration-renderer={renderer}
        data-playing={playing}
        data-looping={loop}
        role={alt ? 'img' : undefined}
        aria-label={alt || undefined}
        aria-hidden={alt ? undefined : true}
      />
    </>
  );
}
