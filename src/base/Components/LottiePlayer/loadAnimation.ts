import type { AnimationItem } from 'lottie-web';
import { logFailure } from '../../Utils/Failure';

interface Options {
  loop: boolean;
  /** Shows one picture of the animation instead of playing it. */
  still: boolean;
  onFail: () => void;
}

interface RunningAnimation {
  run(visible: boolean): void;
  destroy(): void;
}

/** Starts loading player and file, and plays as soon as both are there. */
export function loadAnimation(
  container: HTMLElement,
  src: string,
  { loop, still, onFail }: Options,
): RunningAnimation {
  const request = new AbortController();
  let item: AnimationItem | undefined;
  let visible = true;

  async function read() {
    // Whoever sent the file chose its address: the request carries nothing that belongs to the user.
    const response = await fetch(src, { signal: request.signal, credentials: 'omit' });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    return parseAnimation(await response.text());
  }

  async function load() {
    // This build of the player runs no expressions, which are script that comes with the file.
    const player = import('lottie-web/build/player/lottie_light');
    const [{ default: lottie }, animationData] = await Promise.all([player, read()]);
    if (request.signal.aborted) return;
    item = lottie.loadAnimation({
      container,
      renderer: 'svg',
      loop,
      autoplay: visible && !still,
      animationData,
      // Leaves its size to the style sheet.
      rendererSettings: { viewBoxOnly: true },
    });
    if (still) item.goToAndStop(item.totalFrames / 2, true);
  }

  load().catch((failure) => {
    if (request.signal.aborted) return;
    logFailure('动画加载失败', failure);
    onFail();
  });

  return {
    run(shown) {
      visible = shown;
      if (still) return;
      if (shown) item?.play();
      else item?.pause();
    },
    destroy() {
      request.abort();
      item?.destroy();
    },
  };
}

/**
 * The player would add style sheets that a file names to the page, and give its drawings the ids and classes
 * of the file, by which they could pose as parts of the page.
 */
export function parseAnimation(text: string): unknown {
  return JSON.parse(text, (key, value) => {
    const reachesOut =
      key === 'fPath' || key === 'fClass' || key === 'ln' || (key === 'cl' && typeof value === 'string');
    return reachesOut ? undefined : value;
  });
}
