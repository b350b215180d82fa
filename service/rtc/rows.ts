import type { RTCCallType } from '../../src/rtc/wire.ts';
import type { Connection } from '../im/Sockets.ts';
import { perStore } from '../store/perStore.ts';

export interface CallRoom {
  id: string;
  /** Key of the chat in which the call is held. */
  channel: string;
  call_type: RTCCallType;
  owner: string;
  /** All times in seconds. */
  created_at: number;
  /** 0 until somebody has answered. */
  started_at: number;
  /** When the call was last known to go on. */
  alive_at: number;
  ended_at?: number;
  people: { uid: string; status: number }[];
}

export const callRows = perStore((store) => ({
  rooms: store.table<CallRoom>('callRooms'),
  /** The windows in which a call has rung, by room and person. Not kept, since no call outlives the service. */
  windows: new Map<string, Connection[]>(),
}));
