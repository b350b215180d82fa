import type { StreamSource, TrackKind } from './port';

/** What conference clients and the service say to each other. */

/** How long a participant whose connection broke off still counts as present. */
export const RESUME_MS = 10_000;
/** Whoever says nothing for twice as long is gone. */
export const HEARTBEAT_MS = 4_000;
/** The service knows the participant no longer: there is nothing to come back to. */
export const CLOSED_UNKNOWN = 4404;

/** What a join token holds, as base64url of its JSON: joining gets nothing else. */
export interface JoinToken {
  address: string;
  key: string;
}

/** The first frame of each connection. */
export interface Hello {
  /** From the join token, or with `seen` from the answer to an earlier join. */
  key: string;
  /** Number of the last frame that has arrived here. */
  seen?: number;
}

export interface ParticipantRecord {
  id: string;
  user: string;
}

export interface StreamRecord {
  /** The publisher's id, ":" and its own number for the stream. */
  id: string;
  origin: string;
  source: StreamSource;
  muted: TrackKind[];
}

/** Two participants agree on the one connection that brings a stream from one to the other. */
export type PeerSignal =
  | { link: string; subscribe: string; kinds: TrackKind[] }
  | { link: string; description: RTCSessionDescriptionInit }
  | { link: string; candidate: RTCIceCandidateInit }
  | { link: string; stop: true };

export type ClientFrame =
  | { t: 'publish'; number: number; source: StreamSource }
  | { t: 'unpublish'; id: string }
  | { t: 'mute'; id: string; kind: TrackKind; muted: boolean }
  | { t: 'peer'; to: string; signal: PeerSignal }
  | { t: 'text'; to: string; text: string }
  | { t: 'leave' };

export type ServerFrame =
  | {
      t: 'joined';
      /** Lets the participant come back after a broken connection. */
      key: string;
      conference: string;
      self: string;
      participants: ParticipantRecord[];
      streams: StreamRecord[];
    }
  | { t: 'participant'; participant: ParticipantRecord }
  | { t: 'left'; id: string }
  | { t: 'stream'; stream: StreamRecord }
  | { t: 'ended'; id: string }
  | { t: 'muted'; id: string; kind: TrackKind; muted: boolean }
  | { t: 'peer'; from: string; signal: PeerSignal }
  | { t: 'text'; from: string; text: string };
