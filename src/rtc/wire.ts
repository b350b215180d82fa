import type { ChatRef, Payload } from '../im/wire';

/** What page and service both know of calls. */

export enum RTCCallType {
  Audio = 0,
  Video = 1,
}

export interface RTCCallConfig {
  enabled: boolean;
  engine: string;
  protocol: string;
  /** People in one room at most, the caller included. */
  room_max_count: number;
}

/** Where a member stands: invited, in the room, or no longer concerned. */
export const ParticipantStatus = { invited: 0, inside: 1, out: 2 } as const;

export interface RTCParticipant {
  uid: string;
  status?: number;
}

export interface RTCIceServer {
  urls: string | string[];
  username?: string;
  credential?: string;
}

export interface RTCRoomRecord {
  room_id: string;
  /** In a call between two: the other one, for whoever reads it. */
  channel_id: string;
  channel_type: number;
  call_type: RTCCallType;
  /** 0 until somebody has answered. */
  started_at?: number;
  owner?: string;
  inviter?: string;
  participants?: (string | RTCParticipant)[];
  /** Only of a room that has ended. */
  ended_at?: number;
}

/** The answer to whoever is about to join. */
export interface RTCPrejoinReply extends RTCRoomRecord {
  token: string;
  ice_servers: RTCIceServer[];
}

/** `uids` are without the caller. */
export interface RTCRoomRequest extends ChatRef {
  name: string;
  uids: string[];
  call_type: RTCCallType;
  invite_on: 1;
}

/** Refuses whoever enters a room in which another window of the same person has been faster. */
export const ANSWERED_ELSEWHERE_CODE = 'RTC_ANSWERED_ELSEWHERE';

export type RefuseReason = 'reject' | 'busy' | 'timeout';

export interface RTCRefusal {
  reason: RefuseReason;
}

/** Commands about rooms; their `param` is a room record, for all but the first with `participant`. */
export const RoomCommand = {
  invoke: 'room.invoke',
  joined: 'room.joined',
  refuse: 'room.refuse',
  cancel: 'room.cancel',
  hangup: 'room.hangup',
  ended: 'room.ended',
} as const;
export type RoomCommand = (typeof RoomCommand)[keyof typeof RoomCommand];

/** Its chat is named as for all commands. */
export interface RoomNews extends Omit<RTCRoomRecord, keyof ChatRef> {
  participant?: string;
  /** Of a room that has ended: how the call went, if no message will tell it. */
  result_text?: string;
}

declare module '../im/wire' {
  interface Commands extends Record<RoomCommand, RoomNews> {}
}

/** The message in which the service tells how a call ended. */
export interface CallResultPayload extends Payload {
  content: string;
  second: number;
  call_type: RTCCallType;
  is_answered: 0 | 1;
  room_id: string;
}
