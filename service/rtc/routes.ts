/*
 * Serves the HTTP side of audio and video calls: opening a room, looking at it, getting the token
 * for its conference, coming in, and the ways out. The handlers for one room look it up through
 * roomOf, which turns away whoever isn't part of the call, and leave the change itself to the
 * functions of rooms.ts. The Conferences object ties the two halves together: prejoin takes a
 * ticket from it, and it reports back who is to be hung up. Whatever isn't allowed is thrown as a
 * Refusal.
 */
import type { FastifyRequest } from 'fastify';
import { ChannelTypeGroup, ChannelTypePerson, type ChatRef } from '../../src/im/wire.ts';
import type { JoinToken } from '../../src/rtc/conference/wire.ts';
import {
  ParticipantStatus,
  type RefuseReason,
  type RTCCallConfig,
  type RTCPrejoinReply,
  type RTCRefusal,
  type RTCRoomRequest,
} from '../../src/rtc/wire.ts';
import { groupOf } from '../http/access.ts';
import { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import type { Routes } from '../http/server.ts';
import { Tries } from '../http/Tries.ts';
import { areFriends } from '../moments/visibility.ts';
import { channelKey } from '../store/channels.ts';
import type { Store } from '../store/Store.ts';
import { sessionOf } from '../store/sessions.ts';
import { Conferences } from './Conferences.ts';
import { cancel, endRoomsLeftOpen, enter, hangUp, openRoom, refuse, roomOf, roomView } from './rooms.ts';
import { callRows } from './rows.ts';

export const CONFERENCE_PATH = '/rtc';
/**
 * Includes the caller, who is filtered out of uids before the check: five others pass, six are
 * refused.
 */
const MOST_PEOPLE = 6;
const MOST_CALLS = 30;
const reasons: RefuseReason[] = ['reject', 'busy', 'timeout'];

type InRoom = { Params: { id: string } };

export const callRoutes: Routes = (api, service) => {
  const { store, clock } = service;
  const begun = new Tries(clock, MOST_CALLS, 10 * 60_000);
  // The conference hands over ids only, so the room is looked up afresh; without a row there is
  // nothing to hang up.
  const meetings = new Conferences(service, (id, uid) => {
    const room = callRows(store).rooms.get(id);
    if (room) hangUp(service, room, uid);
  });
  api.addHook('onClose', async () => meetings.stop());
  // Runs while the routes are being registered, so a room still open from an earlier run is ended
  // before anybody asks for it.
  endRoomsLeftOpen(service);

  api.get('/rtc/config', async (): Promise<RTCCallConfig> => {
    return { enabled: true, engine: 'owt', protocol: '1.1', room_max_count: MOST_PEOPLE };
  });

  api.post('/rtc/rooms', async ({ uid, body }) => {
    const fields = new Fields<RTCRoomRequest>(body);
    // The caller may be in their own list; left there, they would take up a place and be rung
    // themselves.
    const uids = fields.texts('uids').filter((other) => other !== uid);
    if (!uids.length || uids.length >= MOST_PEOPLE) throw new Refusal('邀请人数超出音视频房间限制');
    const channel = callChannel(store, uid, fields, uids);
    // Counted after the chat is checked, so a refused chat uses up none of the thirty, and before
    // the room is opened, so one call too many rings nobody.
    begun.count(uid);
    return roomView(uid, openRoom(service, uid, channel, uids, fields.flag('call_type')));
  });

  api.get<InRoom>('/rtc/rooms/:id', async ({ uid, params }) =>
    roomView(uid, roomOf(service, uid, params.id)),
  );

  api.post<InRoom>('/rtc/rooms/:id/prejoin', async (request): Promise<RTCPrejoinReply> => {
    const { uid, params, hostname, headers } = request;
    const room = roomOf(service, uid, params.id);
    // Whoever has refused or hung up stays in people with the status out, so being listed isn't
    // enough to get a token.
    const isOut = room.people.some((one) => one.uid === uid && one.status === ParticipantStatus.out);
    if (room.ended_at || isOut) throw new Refusal('通话已结束');
    // The ticket is tied to this login, and so a token fetched earlier is refused once the login
    // has ended.
    const login = sessionOf(store, headers.token)!.key;
    const token: JoinToken = {
      address: conferenceAddress(request),
      key: meetings.ticket(room.id, uid, login),
    };
    return {
      ...roomView(uid, room),
      token: Buffer.from(JSON.stringify(token)).toString('base64url'),
      ice_servers: [{ urls: `stun:${hostname}:3478` }],
    };
  });

  api.post<InRoom>('/rtc/rooms/:id/joined', async ({ uid, params }) =>
    roomView(uid, enter(service, roomOf(service, uid, params.id), uid)),
  );

  // A call that failed is ended twice, so each of these may come again.
  api.post<InRoom>('/rtc/rooms/:id/hangup', async ({ uid, params }) => {
    hangUp(service, roomOf(service, uid, params.id), uid);
    return {};
  });

  api.post<InRoom>('/rtc/rooms/:id/cancel', async ({ uid, params }) => {
    cancel(service, roomOf(service, uid, params.id), uid);
    return {};
  });

  api.post<InRoom>('/rtc/rooms/:id/refuse', async ({ uid, params, body }) => {
    // A body without a reason counts as "reject". The cast checks nothing, which is why the list
    // is asked next.
    const reason = new Fields<RTCRefusal>(body).text('reason', 'reject') as RefuseReason;
    if (!reasons.includes(reason)) throw new Refusal('请求参数不正确');
    refuse(service, roomOf(service, uid, params.id), uid, reason);
    return {};
  });
};

function conferenceAddress({ protocol, host }: FastifyRequest): string {
  return `${protocol === 'https' ? 'wss' : 'ws'}://${host}${CONFERENCE_PATH}`;
}

/** The chat of a call, if all of these may be called there. */
function callChannel(store: Store, uid: string, fields: Fields<ChatRef>, uids: string[]): string {
  const id = fields.text('channel_id');
  const type = fields.int('channel_type');
  if (type === ChannelTypeGroup) {
    groupOf(store, uid, id);
    if (uids.some((other) => !store.isMember(id, other))) throw new Refusal('只能邀请群成员');
  } else if (type === ChannelTypePerson) {
    // In a chat between two the channel id is the other person's uid, so exactly one person may be
    // asked, and it must be that one.
    if (uids.length !== 1 || uids[0] !== id || !areFriends(store, uid, id))
      throw new Refusal('你们还不是好友，或一方已将另一方加入黑名单，无法通话');
  } else throw new Refusal('该聊天不支持通话');
  return channelKey(uid, id, type);
}
