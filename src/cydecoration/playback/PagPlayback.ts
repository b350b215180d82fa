import type { PagAsset } from '../files/fetchAsset';
import { ensurePagVideoDecoder, loadPagRuntime, type PAG } from './pagRuntime';
import { Stage } from './Stage';
import { acquirePagSlot } from './slots';

type PAGFile = InstanceType<PAG['PAGFile']>;
type PAGView = InstanceType<PAG['PAGView']>;

const LONGEST = 10_000;

/** What the player asks of a decoded file. */
export type PagFileFacts = Pick<
  PAGFile,
  | 'width'
  | 'height'
  | 'duration'
  | 'frameRate'
  | 'numTexts'
  | 'numVideos'
  | 'numImages'
  | 'numChildren'
  | 'audioBytes'
>;

export interface PagSource {
  /** The file and the size that it must have. */
  loadAsset: (signal: AbortSignal) => Promise<PagAsset | undefined>;
  /** Takes the place of the rule that there are no texts. */
  validateText?: (file: PagFileFacts) => boolean;
  validateFile?: (file: PagFileFacts) => boolean;
  /** The file has a video in it; counts together with `validateFile`. */
  embeddedVideo?: boolean;
  /** With less time than this before the deadline it isn't worth starting. */
  minimumPlaybackMs?: number;
}

export interface PagPlaybackOptions {
  source: PagSource;
  deadline?: number;
  presentation: 'inline' | 'fullscreen';
  loop: boolean;
  /** Milliseconds of a preview. */
  previewMs?: number;
  /** The user asked for it, so it moves even if less motion is preferred. */
  userInitiated: boolean;
  onPlaying: (playing: boolean) => void;
  onStarted?: () => void;
  onFinished?: () => void;
}

const audioOf = (file: PagFileFacts) => file.audioBytes()?.length ?? 0;

/** Whether a file is small and plain enough to be drawn. */
export function isWithinBudget(file: PagFileFacts, asset: PagAsset, source: PagSource): boolean {
  const hasVideo = source.embeddedVideo && source.validateFile;
  return (
    file.width() === asset.width &&
    file.height() === asset.height &&
    file.duration() > 0 &&
    file.duration() <= 10_000_000 &&
    file.frameRate() > 0 &&
    file.frameRate() <= 60 &&
    (source.validateText ? source.validateText(file) : file.numTexts() === 0) &&
    (source.validateFile?.(file) ?? true) &&
    file.numVideos() === (hasVideo ? 1 : 0) &&
    file.numImages() <= 16 &&
    file.numChildren() <= 64 &&
    audioOf(file) === 0
  );
}

/** One playback of an animation on a canvas of its own. */
export class PagPlayback {
  private readonly loading = new AbortController();
  private readonly beganAt = Date.now();
  private stage?: Stage;
  private releaseSlot?: () => void;
  private timer?: ReturnType<typeof setTimeout>;
  private file?: PAGFile;
  private view?: PAGView;
  /** The runtime is at work on something that can only be destroyed once it has handed it over. */
  private busy = false;
  private stopped = false;
  private isMounted = true;
  private reported = false;

  constructor(
    private readonly canvas: HTMLCanvasElement,
    private readonly options: PagPlaybackOptions,
  ) {
    const { loop, userInitiated } = options;
    this.stage = new Stage(canvas, () => this.follow(), true);
    const unseen = !this.stage.isPageShown || (this.stage.wantsLessMotion && !userInitiated);
    this.releaseSlot = this.isLate || (!loop && unseen) ? undefined : acquirePagSlot();
    if (this.releaseSlot) {
      this.stopAfter(Math.min(LONGEST, this.timeLeft));
      this.play().catch(this.stop);
    } else {
      // The owner hears of it once it has finished drawing, as of every other end.
      queueMicrotask(this.stop);
    }
  }

  unmount(): void {
    this.isMounted = false;
    this.stop();
  }

  private get timeLeft(): number {
    return Math.max(0, (this.options.deadline ?? Number.POSITIVE_INFINITY) - Date.now());
  }

  private get isLate(): boolean {
    return this.timeLeft === 0;
  }

  private get mayLoop(): boolean {
    return !this.isLate && this.stage?.isOpen === true;
  }

  private stopAfter(wait: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(this.stop, wait);
  }

  private async play(): Promise<void> {
    const { source, deadline, presentation, loop, previewMs } = this.options;
    const hasVideo = source.embeddedVideo === true && source.validateFile !== undefined;
    const [asset, pag] = await Promise.all([
      source.loadAsset(this.loading.signal),
      hasVideo ? ensurePagVideoDecoder() : loadPagRuntime(),
    ]);
    if (this.stopped) return;
    if (!asset) throw new Error('PAG asset unavailable');

    const file = await this.call(async () => {
      this.file = await pag.PAGFile.load(asset.bytes.buffer);
      return this.file;
    });
    if (!isWithinBudget(file, asset, source)) throw new Error('PAG decode budget');
    const most = presentation === 'fullscreen' ? 1024 : 512;
    const scale = Math.min(1, most / Math.max(asset.width, asset.height));
    this.canvas.width = Math.max(1, Math.round(asset.width * scale));
    this.canvas.height = Math.max(1, Math.round(asset.height * scale));
    const view = await this.call(async () => {
      this.view = await pag.PAGView.init(file, this.canvas, { useScale: false, firstFrame: !hasVideo });
      return this.view;
    });
    if (!view) throw new Error('PAG canvas unavailable');
    const isTooLate = deadline !== undefined && this.timeLeft < (source.minimumPlaybackMs ?? 0);
    if (isTooLate || this.isPreviewLate) throw new Error('PAG playback too late');

    view.setVideoEnabled(hasVideo);
    view.setCacheEnabled(false);
    view.setMaxFrameRate(30);
    view.setRepeatCount(loop ? 0 : 1);
    if (loop) {
      if (deadline === undefined) clearTimeout(this.timer);
      this.follow();
      return;
    }
    if (this.options.onFinished) view.addListener('onAnimationEnd', this.stop);
    this.options.onPlaying(true);
    await view.play();
    if (this.stopped) return;
    if (this.isPreviewLate) throw new Error('PAG playback too late');
    if (previewMs !== undefined) this.stopAfter(previewMs);
    this.options.onStarted?.();
  }

  private get isPreviewLate(): boolean {
    return this.options.previewMs !== undefined && Date.now() - this.beganAt >= LONGEST;
  }

  /** What was stopped meanwhile fails here, and so ends once its result can be destroyed. */
  private async call<T>(work: () => Promise<T>): Promise<T> {
    this.busy = true;
    const result = await work().finally(() => {
      this.busy = false;
    });
    if (this.stopped) throw new Error('PAG playback stopped');
    return result;
  }

  private follow(): void {
    const { loop, userInitiated, onPlaying } = this.options;
    if (this.stopped || !this.stage) return;
    if (!loop) {
      const { isPageShown, inView, wantsLessMotion } = this.stage;
      if (!isPageShown || !inView || (wantsLessMotion && !userInitiated)) this.stop();
    } else if (this.view && this.mayLoop !== this.view.isPlaying) {
      onPlaying(this.mayLoop);
      if (this.mayLoop) this.view.play().catch(this.stop);
      else this.view.pause();
    }
  }

  private readonly stop = () => {
    const { loop, previewMs, onPlaying } = this.options;
    if (!this.stopped) {
      this.stopped = true;
      clearTimeout(this.timer);
      this.loading.abort();
      this.stage?.leave();
      onPlaying(false);
    }
    if (this.busy) {
      if (previewMs !== undefined) this.report();
      return;
    }
    this.view?.removeListener('onAnimationEnd', this.stop);
    this.view?.destroy();
    this.view = undefined;
    this.file?.destroy();
    this.file = undefined;
    this.releaseSlot?.();
    this.releaseSlot = undefined;
    if (!loop) this.report();
  };

  private report(): void {
    if (this.reported || !this.isMounted) return;
    this.reported = true;
    this.options.onFinished?.();
  }
}
