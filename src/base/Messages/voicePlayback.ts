import { withinTime } from '../../im/withinTime';
import { type AMRClass, loadAMR } from '../Utils/loadAMR';

type Player = InstanceType<AMRClass>;

/** What the view of a voice hears of its playback. */
export interface VoiceEvents {
  onPlay(): void;
  /** Seconds, ten times a second. */
  onProgress(position: number, duration: number): void;
  /** It has ended, was stopped, or gave way to another. `duration` is 0 when it never began. */
  onEnd(duration: number): void;
}

/** A corrupt file can leave the decoder without an answer. */
const DECODE_LIMIT_MS = 15_000;

/** The one voice of the page that plays or is about to. */
let current: VoicePlayback | undefined;

/** One playing of one voice; the next one is a new object. */
export class VoicePlayback {
  private player?: Player;
  private timer?: ReturnType<typeof setInterval>;

  constructor(private readonly events: VoiceEvents) {}

  /** Takes the place of any other voice at once, and plays as soon as the bytes are there. */
  async start(bytes: Promise<Uint8Array> | Uint8Array): Promise<void> {
    current?.stop();
    current = this;
    try {
      const [AMR, data] = await Promise.all([loadAMR(), bytes]);
      if (current !== this) return;
      const player = new AMR();
      await decode(player, data);
      if (current === this) this.play(player);
    } catch (failure) {
      this.stop();
      throw failure;
    }
  }

  get isPlaying(): boolean {
    return !!this.player;
  }

  stop(): void {
    if (current !== this) return;
    current = undefined;
    clearInterval(this.timer);
    const { player } = this;
    this.player = undefined;
    player?.onEnded(null);
    player?.stop();
    this.events.onEnd(player?.getDuration() ?? 0);
  }

  private play(player: Player): void {
    this.player = player;
    player.onEnded(() => {
      console.log('播放结束');
      this.stop();
    });
    player.play();
    // An empty recording has ended already.
    if (current !== this) return;
    this.events.onPlay();
    this.timer = setInterval(
      () => this.events.onProgress(player.getCurrentPosition(), player.getDuration()),
      100,
    );
  }
}

async function decode(player: Player, data: Uint8Array): Promise<void> {
  // The player's typings ask for samples; it takes the bytes of a file, and may use them up.
  const file = data.slice().buffer as unknown as Float32Array;
  await withinTime(player.initWithArrayBuffer(file), DECODE_LIMIT_MS, new Error('语音无法解码'));
}
