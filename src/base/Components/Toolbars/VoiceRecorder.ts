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
  private recording?: Promise<Blob>;
  private cancelled = false;

  static isSupported(): boolean {
    return !!navigator.mediaDevices?.getUserMedia && typeof MediaRecorder === 'function';
  }

  /**
   * Asks for the microphone and begins. Rejects with the browser's error. Should the microphone go away later, there is
   * nothing more to record, and `onLost` is called.
   */
  async start(onLost: () => void): Promise<void> {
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
      this.recording = recordingOf(this.recorder);
      this.recorder.start();
    } catch (failure) {
      this.release();
      throw failure;
    }
    for (const track of stream.getTracks()) track.onended = onLost;
  }

  async finish(): Promise<VoiceRecording> {
    const { AMR, recorder, recording } = this;
    if (!AMR || !recorder || !recording) throw new Error('Nothing was recorded');
    recorder.stop();
    this.release();
    const recorded = await recording;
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

  private release(): void {
    for (const track of this.stream?.getTracks() ?? []) track.stop();
  }
}

/**
 * What the browser records, in its own format. It comes once, and before anybody stops it when the microphone goes away:
 * so this listens from the start.
 */
function recordingOf(recorder: MediaRecorder): Promise<Blob> {
  const recording = new Promise<Blob>((resolve, reject) => {
    recorder.ondataavailable = ({ data }) => resolve(data);
    recorder.onerror = () => reject(new Error('The recording failed'));
  });
  // Whoever cancels never asks for it.
  recording.catch(() => {});
  return recording;
}
