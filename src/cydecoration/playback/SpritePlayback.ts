import type { Size } from '../release/geometry';
import type { DecorationRelease, SpriteSpec } from '../release/types';
import { drawSpriteFrame, sizeCanvas } from './drawing';
import { type Atlas, loadAtlas } from './loadAtlas';
import { Stage } from './Stage';
import { acquirePlaybackSlot, type Presentation } from './slots';
import { spriteFrameAt, spritePlaybackSpan } from './spriteFrames';

const LONGEST = 10_000;

/** What is remembered of an animation beyond one playback. */
export interface SpriteRun {
  /** It plays once, and not again when it comes back into sight. */
  played: boolean;
  /** The earliest that was ever given. */
  deadline: number;
}

export interface SpriteOptions {
  release: DecorationRelease;
  sprite: SpriteSpec;
  presentation: Presentation;
  loop: boolean;
  mirrored: boolean;
  atlasURL?: string;
  run: SpriteRun;
  onPlaying: (playing: boolean) => void;
}

/** Plays frames once or in a loop, until its end, its deadline, or until nobody can or wants to see it. */
export class SpritePlayback {
  private readonly ended = new AbortController();
  private readonly resizing = new ResizeObserver(() => this.resize());
  private readonly stage: Stage;
  private loading = false;
  private atlas?: Atlas;
  private releaseSlot?: () => void;
  private timer?: ReturnType<typeof setTimeout>;
  private request = 0;
  /** Undefined while it rests. */
  private startedAt?: number;
  /** Milliseconds that a loop ran before it last paused. */
  private elapsed = 0;
  private frame?: number;
  /** Of the canvas, in pixels of the page. */
  private size: Size = { width: 1, height: 1 };

  constructor(
    private readonly canvas: HTMLCanvasElement,
    private readonly options: SpriteOptions,
  ) {
    this.resizing.observe(canvas);
    this.resize();
    this.stage = new Stage(canvas, () => this.follow());
  }

  readonly stop = () => {
    if (this.ended.signal.aborted) return;
    this.ended.abort();
    clearTimeout(this.timer);
    cancelAnimationFrame(this.request);
    this.stage.leave();
    this.resizing.disconnect();
    this.atlas?.release();
    this.atlas = undefined;
    this.releaseSlot?.();
    this.canvas.getContext('2d')?.clearRect(0, 0, this.size.width, this.size.height);
    this.options.onPlaying(false);
  };

  /** After the deadline was brought forward. */
  keepDeadline(): void {
    if (!this.ended.signal.aborted && this.loading) this.limit();
  }

  private get isLate(): boolean {
    return Date.now() >= this.options.run.deadline;
  }

  private follow(): void {
    const { loop, run } = this.options;
    if (this.ended.signal.aborted) return;
    if (this.loading && loop) {
      if (this.isLate) this.stop();
      else if (!this.stage.isOpen) this.pause();
      else if (this.atlas) this.resume();
    } else if (this.loading) {
      if (!this.stage.isOpen) this.stop();
    } else if (this.stage.isOpen && !run.played && !this.isLate) {
      this.load();
    }
  }

  private async load(): Promise<void> {
    this.loading = true;
    const { release, sprite, presentation, loop, atlasURL, run } = this.options;
    this.releaseSlot = acquirePlaybackSlot(presentation);
    if (!this.releaseSlot) {
      this.stop();
      return;
    }
    this.limit();
    const { signal } = this.ended;
    const atlas = await loadAtlas(release, sprite, atlasURL, false, signal);
    if (signal.aborted) {
      atlas?.release();
      return;
    }
    this.atlas = atlas;
    if (!atlas || this.isLate) {
      this.stop();
      return;
    }
    run.played = !loop;
    this.limit();
    if (this.stage.isOpen) this.resume();
  }

  /** Ends it at the deadline, when loading takes too long, or when it has run once. */
  private limit(): void {
    const { sprite, presentation, loop, run } = this.options;
    const left = run.deadline - Date.now();
    const span = spritePlaybackSpan(sprite, loop ? 'bubble' : presentation);
    const wait = Math.min(left, this.atlas ? span : LONGEST);
    clearTimeout(this.timer);
    // A timer that is set for longer than the browser can count fires at once.
    if (wait < 2 ** 31) this.timer = setTimeout(this.stop, wait);
  }

  private resume(): void {
    if (this.startedAt !== undefined) return;
    this.startedAt = performance.now();
    this.options.onPlaying(true);
    this.tick();
  }

  private pause(): void {
    if (this.startedAt === undefined) return;
    this.elapsed += performance.now() - this.startedAt;
    this.startedAt = undefined;
    cancelAnimationFrame(this.request);
    this.options.onPlaying(false);
  }

  private readonly tick = () => {
    const { sprite, loop, presentation } = this.options;
    if (this.ended.signal.aborted || this.startedAt === undefined) return;
    const elapsed = this.elapsed + performance.now() - this.startedAt;
    const frame = spriteFrameAt(sprite, elapsed, loop ? 'bubble' : presentation);
    if (frame === undefined) {
      this.stop();
      return;
    }
    if (frame !== this.frame) {
      this.frame = frame;
      try {
        this.draw();
      } catch {
        this.stop();
        return;
      }
    }
    this.request = requestAnimationFrame(this.tick);
  };

  private resize(): void {
    const { frame_width: width, frame_height: height } = this.options.sprite;
    this.size = sizeCanvas(this.canvas, { width, height });
    this.draw();
  }

  private draw(): void {
    const context = this.canvas.getContext('2d');
    if (!context || !this.atlas || this.frame === undefined) return;
    const { sprite, mirrored } = this.options;
    const { width, height } = this.size;
    drawSpriteFrame(context, this.atlas.image, sprite, this.frame, width, height, { mirrored });
  }
}
