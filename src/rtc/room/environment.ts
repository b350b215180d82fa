import { PeerClient } from '../conference/peerClient';
import type { ConferenceClient, ConferenceEvents } from '../conference/port';

/** What a session needs of the page. Timers are always the global ones. */
export interface CallEnvironment {
  /** Absent where the browser can't hold calls. */
  createClient?: (configuration: RTCConfiguration, events: ConferenceEvents) => ConferenceClient;
  /** Absent where the browser gives no page any device, as outside of secure connections. */
  capture?: (constraints: MediaStreamConstraints) => Promise<MediaStream>;
  /** Calls back when the page is being closed; returns how to stop that. */
  watchPageExit(listener: () => void): () => void;
}

export const pageEnvironment: CallEnvironment = {
  get createClient() {
    if (typeof RTCPeerConnection === 'undefined') return undefined;
    return (configuration: RTCConfiguration, events: ConferenceEvents) =>
      new PeerClient(configuration, events);
  },
  get capture() {
    const devices = navigator.mediaDevices as MediaDevices | undefined;
    return devices && ((constraints: MediaStreamConstraints) => devices.getUserMedia(constraints));
  },
  watchPageExit(listener) {
    addEventListener('pagehide', listener);
    return () => removeEventListener('pagehide', listener);
  },
};

/** The text for why no device could be had; a failure of another kind stays as it is. */
export function captureFailure(error: unknown): unknown {
  const texts: Record<string, string> = {
    NotAllowedError: '未获得摄像头或麦克风权限',
    SecurityError: '未获得摄像头或麦克风权限',
    NotFoundError: '未找到可用的摄像头或麦克风',
    NotReadableError: '摄像头或麦克风正被其他应用占用',
    AbortError: '摄像头或麦克风正被其他应用占用',
  };
  const text = texts[(error as Error | undefined)?.name ?? ''];
  return text ? new Error(text) : error;
}
