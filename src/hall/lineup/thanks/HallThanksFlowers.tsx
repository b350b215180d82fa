/*
 * Shows a still picture of flowers and swaps it for a Lottie animation once that is ready. The
 * component owns the two elements and the flag that chooses between them, while `playFlowers`
 * loads, plays and cleans up outside React and reports back through a callback. With reduced
 * motion asked for, nothing is fetched and the still picture stays.
 */
import { useEffect, useRef, useState } from 'react';
import { assetURL } from '../../../base/Utils/assetURL';
import { isRecord } from '../../../base/Utils/jsonValues';

const LONGEST_FILE = 128_000;
const PATIENCE_MS = 8000;

/** Flowers that grow over the effect. Until the animation is there, and whenever it can't play, they stand still. */
export function HallThanksFlowers() {
  const boxRef = useRef<HTMLDivElement>(null);
  const [playing, setPlaying] = useState(false);
  useEffect(() => {
    const container = boxRef.current;
    if (!container || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    return playFlowers(container, setPlaying);
  }, []);
  return (
    <div className="zr-hall-thanks-flowers" aria-hidden="true">
      <img src={assetURL('/thanks-effects/flower/still.svg')} alt="" hidden={playing} />
      <div ref={boxRef} hidden={!playing} />
    </div>
  );
}

/** Returns the way to stop. */
function playFlowers(container: HTMLElement, onPlaying: (playing: boolean) => void): () => void {
  const request = new AbortController();
  // Does nothing until an animation exists. It becomes a no-op again after its first real run, so
  // giving up and then unmounting destroys the animation once.
  let stop = () => {};
  const giveUp = () => {
    request.abort();
    stop();
    onPlaying(false);
  };
  // Covers the library, the file and the building of the SVG together, since it is cleared only at
  // DOMLoaded.
  const patience = setTimeout(giveUp, PATIENCE_MS);

  async function load() {
    const [{ default: lottie }, file] = await Promise.all([
      import('lottie-web/build/player/lottie_light'),
      readAnimation(request.signal),
    ]);
    // Aborting ends the fetch but not the import. If the file was read already, this point is
    // still reached after a timeout or an unmount, and must not build anything.
    if (request.signal.aborted) return;
    const animation = lottie.loadAnimation({
      container,
      renderer: 'svg',
      loop: false,
      autoplay: !document.hidden,
      animationData: file,
    });
    const follow = () => (document.hidden ? animation.pause() : animation.play());
    document.addEventListener('visibilitychange', follow);
    stop = () => {
      document.removeEventListener('visibilitychange', follow);
      animation.destroy();
      stop = () => {};
    };
    animation.addEventListener('DOMLoaded', () => {
      clearTimeout(patience);
      onPlaying(true);
    });
    // It doesn't loop, so the still picture takes over after one run.
    animation.addEventListener('complete', () => onPlaying(false));
    animation.addEventListener('data_failed', giveUp);
  }
  load().catch(giveUp);
  return () => {
    clearTimeout(patience);
    request.abort();
    stop();
  };
}

async function readAnimation(signal: AbortSignal): Promise<unknown> {
  const answer = await fetch(assetURL('/thanks-effects/flower/animation.json'), { signal });
  const text = answer.ok ? await answer.text() : '';
  // An error status was turned into no text above, so it fails here like an oversized file; the
  // rejection ends in `giveUp`.
  if (!text || text.length > LONGEST_FILE) throw new Error('No animation of flowers');
  const file: unknown = JSON.parse(text);
  const fits = isRecord(file) && file.w === 800 && file.h === 600 && Array.isArray(file.assets);
  if (!fits) throw new Error('Not the animation of the flowers');
  return file;
}
