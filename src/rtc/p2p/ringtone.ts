/*
 * Plays the looping ring and the sound of hanging up. Each audio element is made when it is first
 * played and then kept; starting and stopping both rewind it, and failures end as warnings in the
 * console.
 */
import { assetURL } from '../../base/Utils/assetURL';

const VOLUME = 0.5;

/** The sounds around a call. None of their troubles reaches the user. */
export class RingtonePlayer {
  static readonly shared = new RingtonePlayer();

  private ringtone?: HTMLAudioElement;
  private hangupSound?: HTMLAudioElement;

  /** Rings from the beginning until it is stopped. */
  playRingtone(): void {
    this.ringtone ??= sound('/audio/receive.mp3', true);
    play(this.ringtone);
  }

  stopRingtone(): void {
    stop(this.ringtone);
  }

  playHangup(): void {
    this.hangupSound ??= sound('/audio/hangup.wav', false);
    play(this.hangupSound);
  }

  stopHangup(): void {
    stop(this.hangupSound);
  }
}

function sound(path: string, loop: boolean): HTMLAudioElement {
  const audio = new Audio(assetURL(path));
  audio.volume = VOLUME;
  audio.loop = loop;
  audio.addEventListener('error', () => console.warn('铃声文件加载失败:', audio.error?.message ?? ''));
  return audio;
}

function play(audio: HTMLAudioElement): void {
  // This catches what is thrown at once; a browser that refuses to play says so through the
  // promise, which needs its own catch.
  try {
    audio.currentTime = 0;
    audio.play().catch((error: Error) => {
      // Stopped before it had started.
      if (error.name !== 'AbortError') console.warn('播放铃声失败，可能需要用户交互:', error.message);
    });
  } catch (error) {
    console.warn('播放铃声时发生错误:', (error as Error).message);
  }
}

function stop(audio?: HTMLAudioElement): void {
  // Stopping a sound that was never played is normal, as its element doesn't exist yet.
  if (!audio) return;
  audio.pause();
  audio.currentTime = 0;
}
