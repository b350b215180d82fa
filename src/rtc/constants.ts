/*
 * Keeps the time limits and texts that calls share, with small helpers that bound a wait, word the
 * request for microphone and camera, and let them go.
 */
import { withinTime } from '../im/withinTime';

export { RTCCallType } from './wire';

/** Longest waits, in milliseconds. */
export const CallLimit = {
  join: 25_000,
  publish: 30_000,
  subscribe: 30_000,
  release: 4_000,
  stateAfterDisconnect: 3_000,
  answer: 60_000,
} as const;

export const CALL_BUSY_TEXT = '当前已有音视频通话';
export const ANSWERED_ELSEWHERE_TEXT = '通话已在其他设备接听';

/** Another window of this account was faster: the call goes on there. */
export class AnsweredElsewhere extends Error {
  constructor() {
    super(ANSWERED_ELSEWHERE_TEXT);
  }
}

export function withCallTimeout<T>(operation: Promise<T>, milliseconds: number): Promise<T> {
  return withinTime(operation, milliseconds, new Error('音视频连接超时，请重试'));
}

/**
 * Without `video` the second constraint is `false`, so no camera is asked for. Size and 20 frames
 * are wishes; 30 frames is a ceiling.
 */
export function callMediaConstraints(video: boolean): MediaStreamConstraints {
  return {
    audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
    video: video && { width: { ideal: 640 }, height: { ideal: 480 }, frameRate: { ideal: 20, max: 30 } },
  };
}

export function stopMediaTracks(stream?: MediaStream): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}
