import { withinTime } from '../../../im/withinTime';
import { type AMRClass, loadAMR } from '../../Utils/loadAMR';

/** A worker that fails never answers, and the dialog can't be closed while it waits. */
const ENCODE_LIMIT_MS = 60_000;
/** Samples a second in an AMR file. */
const AMR_RATE = 8000;

export interface VoiceRecording {
  /** An AMR file. */
  data: Blob;
  /** Exact length in seconds. */
  duration: number;
}

/** Records one voice. It holds the microphone from `start` to `finish` or `cancel`, and not a moment longer. */
export class VoiceRecorder {
  private AMR?: AMRClass;
  private stream?: MediaStream;
  private recorder?: MediaRecorder;
  private cancelled = false;

  static isSupported(): boolean {
    return !!navigator.mediaDevices?.getUserMedia && typeof MediaRecorder === 'function';
  }

  /** Asks for the microphone and begins. Rejects with the browser's error. */
  async start(): Promise<void> {
    // Without the encoder nobody should speak for a minute.
    this.AMR = await loadAMR();
    const stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } });
    this.stream = stream;
    if (this.cancelled) {
      this.release();
      return;
    }
    try {
      this.recorder = new MediaRecorder(stream);
      this.recorder.start();
    } catch (failure) {
      this.release();
      throw failure;
    }
  }

  async finish(): Promise<VoiceRecording> {
    const { AMR, recorder } = this;
    if (!AMR || !recorder) throw new Error('Nothing was recorded');
    const recorded = await this.stop(recorder);
    const decoder = new OfflineAudioContext(1, 1, AMR_RATE);
    const audio = await decoder.decodeAudioData(await recorded.arrayBuffer());
    const encoding = new AMR().encodeAMRAsync(audio.getChannelData(0), AMR_RATE);
    const samples = await withinTime(encoding, ENCODE_LIMIT_MS, new Error('The encoder does not answer'));
    return { data: AMR.rawAMRData2Blob(samples), duration: audio.duration };
  }

  cancel(): void {
    this.cancelled = true;
    this.release();
  }

  /** Gives what the browser recorded, in its own format. */
  private stop(recorder: MediaRecorder): Promise<Blob> {
    return new Promise((resolve, reject) => {
      recorder.ondataavailable = ({ data }) => resolve(data);
      recorder.onerror = () => reject(new Error('The recording failed'));
      recorder.stop();
      this.release();
    });
  }

  private release(): void {
    for (const track of this.stream?.getTracks() ?? []) track.stop();
  }
}
