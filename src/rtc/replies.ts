import { textOf } from '../base/Utils/jsonValues';
import {
  ParticipantStatus,
  type RTCCallConfig,
  RTCCallType,
  type RTCPrejoinReply,
  type RTCRoomRecord,
} from './wire';

/** What a session keeps of its room. */
export interface RoomFacts {
  channelID: string;
  channelType: number;
  callType: RTCCallType;
  startedAt: number;
  /** Who owns the room. */
  inviter: string;
  /** The others, inside or invited. */
  participantUIDs: string[];
}

const isCallType = (value: unknown) => value === RTCCallType.Audio || value === RTCCallType.Video;

/** The facts after a record has arrived. Records may lack any field, and what they lack stays. */
export function mergeRoom(facts: RoomFacts, record: Partial<RTCRoomRecord>, ownUID: string): RoomFacts {
  const { channel_id, channel_type, call_type, started_at, participants } = record;
  const next: RoomFacts = {
    // Nobody calls themselves: a record that says so was written for the other side.
    channelID: textOf(channel_id) === ownUID ? facts.channelID : textOf(channel_id) || facts.channelID,
    channelType: Number(channel_type) || facts.channelType,
    callType: isCallType(call_type) ? call_type! : facts.callType,
    startedAt: Number.isInteger(started_at) && started_at! >= 0 ? started_at! : facts.startedAt,
    inviter: ownerOf(record) || facts.inviter,
    participantUIDs: facts.participantUIDs,
  };
  const listed = Array.isArray(participants) ? participants : undefined;
  if (listed) {
    const uids = listed
      .filter((entry) => typeof entry === 'string' || takesPart(entry?.status))
      .map((entry) => (typeof entry === 'string' ? entry : textOf(entry.uid)));
    next.participantUIDs = othersOf(uids, ownUID);
  }
  if (!listed || listed.some((entry) => typeof entry === 'string')) {
    next.participantUIDs = othersOf([...next.participantUIDs, next.inviter], ownUID);
  }
  return next;
}

const takesPart = (status: number = ParticipantStatus.invited) =>
  status === ParticipantStatus.invited || status === ParticipantStatus.inside;

/** Each of them once, without the reader. */
export function othersOf(uids: string[], ownUID: string): string[] {
  return [...new Set(uids)].filter((uid) => uid && uid !== ownUID);
}

export function ownerOf({ owner, inviter }: Partial<RTCRoomRecord>): string {
  return textOf(owner) || textOf(inviter);
}

export function checkConfig(config: RTCCallConfig | undefined): RTCCallConfig {
  if (config?.enabled !== true || config.engine !== 'owt' || config.protocol !== '1.1') {
    throw new Error('音视频服务暂不可用，请稍后重试');
  }
  if (!Number.isInteger(config.room_max_count) || config.room_max_count < 2) {
    throw new Error('音视频人数配置不可用');
  }
  return config;
}

const isText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/** The servers in the browser's form, once each of them is known to be usable. */
export function iceServersOf(servers: RTCPrejoinReply['ice_servers'] | undefined): RTCIceServer[] {
  if (!Array.isArray(servers) || !servers.length) throw new Error('服务端未返回可用的ICE服务器');
  return servers.map((server) => {
    const given: unknown[] = [server?.urls ?? []].flat();
    const urls = given.map((url) => (typeof url === 'string' ? url.trim() : ''));
    if (!urls.length || !urls.every((url) => /^(stun|stuns|turn|turns):\S+$/.test(url))) {
      throw new Error('ICE服务器地址无效');
    }
    if (!urls.some((url) => url.startsWith('turn'))) return { urls };
    const { username, credential } = server;
    if (!isText(username) || !isText(credential)) throw new Error('TURN服务器缺少用户名或凭证');
    return { urls, username, credential };
  });
}
