/**
 * What calls need of a conference client. Sessions know nothing else of it, so that another client, or one
 * made for a test, can take its place.
 */

export type TrackKind = 'audio' | 'video';

/** Where sound and picture come from, such as "mic" and "camera"; a kind that is missing isn't sent. */
export type StreamSource = Partial<Record<TrackKind, string>>;

export interface Codec {
  name: string;
  clockRate?: number;
  channelCount?: number;
}
export type Codecs = Partial<Record<TrackKind, Codec>>;

export interface LocalStream {
  mediaStream: MediaStream;
  source: StreamSource;
  attributes: Record<string, string>;
}

export interface RemoteStream {
  readonly id: string;
  /** The participant that publishes it. */
  readonly origin: string;
  readonly source: StreamSource;
  /** There once it is subscribed. A kind that its publisher has muted is missing. */
  mediaStream?: MediaStream;
  ended: boolean;
  onEnded?: () => void;
}

export interface Publication {
  stop(): Promise<void>;
  mute(kind: TrackKind): Promise<void>;
  unmute(kind: TrackKind): Promise<void>;
}

export interface Subscription {
  stop(): Promise<void>;
  onEnded?: () => void;
  /** The publisher has muted or unmuted sound or picture. */
  onMuteChanged?: () => void;
}

export interface Participant {
  readonly id: string;
  readonly userID: string;
  onLeft?: () => void;
}

export interface Conference {
  id: string;
  self: Participant;
  /** Everybody who is there, oneself included. */
  participants: Participant[];
  remoteStreams: RemoteStream[];
}

export interface ConferenceEvents {
  streamAdded(stream: RemoteStream): void;
  participantJoined(participant: Participant): void;
  disconnected(): void;
  messageReceived(text: string, participantID: string): void;
}

export interface ConferenceClient {
  join(token: string): Promise<Conference>;
  publish(stream: LocalStream, codecs: Codecs): Promise<Publication>;
  /** Resolves once sound and picture can flow. */
  subscribe(stream: RemoteStream, codecs: Codecs): Promise<Subscription>;
  send(text: string, participantID: string): Promise<void>;
  leave(): Promise<void>;
}
