/*
 * Animates the background of a chat bubble on a canvas, from frames in one atlas. Each change that
 * `Stage` reports goes to `follow`, which pauses, loads or starts. `start` hands `tick` to the
 * shared scheduler, and `tick` draws only when the frame number changes. An undefined `frame`
 * means rest, and `draw` then takes the poster. `stop` aborts `ended`, after which `follow` does
 * nothing more.
 */
import { decodePicture } from '../files/pictures';
import type { Size } from '../release/geometry';
import type { DecorationRelease, SpriteSpec } from '../release/types';
import { bubbleFrameScheduler } from './bubbleScheduler';
import { drawSpriteFrame, sizeCanvas } from './drawing';
import { type Atlas, loadAtlas } from './loadAtlas';
import { Stage } from './Stage';
import { spriteCycle, spriteFrameAt } from './spriteFrames';

const LOAD_LIMIT = 10_000;
const RETRY_WAIT = 1000;

export interface BubbleOptions {
  release: DecorationRelease;
  sprite: SpriteSpec;
  poster?: string;
  mirrored: boolean;
  atlasURL?: string;
  rightSource: boolean;
}

/** Moves one bubble while it is in sight. At all other times it shows the still picture and takes no place. */
export class BubblePlayback {
  private readonly ended = new AbortController();
  private readonly resizing = new ResizeObserver(() => this.resize());
  private readonly stage: Stage;
  private poster?: HTMLImageElement;
  private atlas?: Atlas;
  private loading = false;
  private leaveScheduler?: () => void;
  private retry?: ReturnType<typeof setTimeout>;
  private startedAt = 0;
  /** How far into its round the animation was when it last paused. */
  private phase = 0;
  private frame?: number;
  /** Of the canvas, in pixels of the page. */
  private size: Size = { width: 1, height: 1 };

  constructor(
    private readonly canvas: HTMLCanvasElement,
    private readonly options: BubbleOptions,
  ) {
    this.resizing.observe(canvas);
    // A restored context comes back blank, so the picture has to be drawn again.
    canvas.addEventListener('contextrestored', this.resize);
    this.resize();
    this.loadPoster();
    this.stage = new Stage(canvas, () => this.follow());
  }

  /** For good. */
  readonly stop = () => {
    // Goes first: it leaves the scheduler and clears `frame`, so no later `draw` reaches for the
    // released atlas.
    this.pause();
    this.ended.abort();
    this.stage.leave();
    this.atlas?.release();
    this.atlas = undefined;
  };

  /**
   * Only here does the resizing end; after `stop` alone the poster still follows the size of the
   * box.
   */
  unmount(): void {
    this.stop();
    this.resizing.disconnect();
    this.canvas.removeEventListener('contextrestored', this.resize);
  }

  private async loadPoster(): Promise<void> {
    const { poster, sprite } = this.options;
    if (!poster) return;
    // It stays on show when the animation has to end, so it doesn't end with it.
    const image = await decodePicture(poster, new AbortController().signal).catch(() => undefined);
    // Also true without an image, as undefined differs from the width. The poster has to measure
    // exactly one frame, since it is drawn as frame 0.
    if (image?.naturalWidth !== sprite.frame_width || image.naturalHeight !== sprite.frame_height) return;
    this.poster = image;
    if (this.frame === undefined) this.draw();
  }

  private follow(): void {
    if (this.ended.signal.aborted) return;
    if (!this.stage.isOpen) this.pause();
    else if (this.atlas) this.start();
    else this.load();
  }

  private async load(): Promise<void> {
    // `loading` is never reset, so the atlas is asked for at most once.
    if (this.loading) return;
    this.loading = true;
    const { release, sprite, atlasURL, rightSource } = this.options;
    const timer = setTimeout(this.stop, LOAD_LIMIT);
    const { signal } = this.ended;
    const atlas = await loadAtlas(release, sprite, atlasURL, rightSource, signal);
    clearTimeout(timer);
    // A `stop` during the wait found no atlas to release, so that falls to this line.
    if (signal.aborted) atlas?.release();
    else if (!atlas) this.stop();
    else {
      this.atlas = atlas;
      this.follow();
    }
  }

  private start(): void {
    if (this.leaveScheduler || this.retry) return;
    this.startedAt = performance.now();
    this.leaveScheduler = bubbleFrameScheduler.add(this.options.sprite.fps, this.tick);
    // Without a place it tries again a second later; `pause` cancels that.
    if (this.leaveScheduler) return;
    this.retry = setTimeout(() => {
      this.retry = undefined;
      this.follow();
    }, RETRY_WAIT);
  }

  private readonly tick = (time: number) => {
    // The frame may have begun before the animation did.
    const elapsed = this.phase + Math.max(0, time - this.startedAt);
    const frame = spriteFrameAt(this.options.sprite, elapsed, 'bubble');
    if (frame === this.frame) return;
    this.frame = frame;
    try {
      this.draw();
      this.canvas.dataset.playing = 'true';
    } catch {
      this.stop();
    }
  };

  private pause(): void {
    clearTimeout(this.retry);
    this.retry = undefined;
    if (!this.leaveScheduler) return;
    const elapsed = this.phase + performance.now() - this.startedAt;
    // Keeps the place within the round: with a cycle of 800 ms, a phase of 300 and 1700 ms of
    // running, 2000 % 800 leaves 400 to go on from.
    this.phase = elapsed % spriteCycle(this.options.sprite);
    this.leaveScheduler();
    this.leaveScheduler = undefined;
    // Makes `draw` take the poster, and makes the first `tick` after the pause draw, whatever its
    // frame.
    this.frame = undefined;
    this.canvas.dataset.playing = 'false';
    this.draw();
  }

  private readonly resize = () => {
    const { frame_width: width, frame_height: height } = this.options.sprite;
    this.size = sizeCanvas(this.canvas, { width, height });
    this.draw();
  };

  /** The present frame, or the still picture. */
  private draw(): void {
    const { sprite, mirrored, release } = this.options;
    const { width, height } = this.size;
    const context = this.canvas.getContext('2d');
    const poster = this.frame === undefined;
    const image = poster ? this.poster : this.atlas?.image;
    if (!context) return;
    // Comes before the image check, so a bubble without a poster rests empty.
    context.clearRect(0, 0, width, height);
    if (!image) return;
    const layout = release.manifest.bubble;
    const how = { nineSlice: true, mirrored, poster, layout };
    drawSpriteFrame(context, image, sprite, this.frame ?? 0, width, height, how);
  }
}
