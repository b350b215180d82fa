import { randomUUID } from 'node:crypto';
import { MessageContentTypeConst } from '../../src/base/Service/Const.ts';
import { ChannelTypePerson, Reason } from '../../src/im/wire.ts';
import { callTime } from '../../src/rtc/callTime.ts';
import {
  ANSWERED_ELSEWHERE_CODE,
  type CallResultPayload,
  ParticipantStatus,
  type RefuseReason,
  RoomCommand,
  type RoomNews,
  type RTCCallType,
  type RTCRoomRecord,
} from '../../src/rtc/wire.ts';
import { Refusal } from '../http/Refusal.ts';
import type { Service } from '../Service.ts';
import { channelID, channelType, groupKey } from '../store/channels.ts';
import { conferencesOf } from './Conferences.ts';
import { type CallRoom, callRows } from './rows.ts';

/** A little more than pages let it ring, since theirs is the first word. */
const UNANSWERED_MS = 70_000;
const MINUTE_MS = 60_000;
/** Pages go into the conference as soon as they know of their room. */
const ABSENT_MS = 15_000;
/** By then the connection of a window that was closed is gone. */
const CLOSED_MS = 2_000;
const KEPT_MS = 86_400_000;
/** Who gives up after so long hasn't changed their mind: nobody came. */
const RUNG_LONG_SECONDS = 55;

const { invited, inside, out } = ParticipantStatus;

type Outcome = RefuseReason | 'cancel';
const outcomes: Record<Outcome, string> = {
  reject: '已拒绝',
  busy: '忙线中',
  timeout: '无人接听',
  cancel: '已取消',
};

const betweenTwo = ({ channel }: CallRoom) => channelType(channel) === ChannelTypePerson;
const statusOf = ({ people }: CallRoom, uid: string) => people.find((one) => one.uid === uid)?.status;

/** A room that this person was called to, or has called others to. */
export function roomOf({ store }: Service, uid: string, id: string): CallRoom {
  const room = callRows(store).rooms.get(id);
  if (!room || statusOf(room, uid) === undefined) throw new Refusal('通话不存在', 404);
  return room;
}

export function roomView(viewer: string, room: CallRoom): RTCRoomRecord {
  return {
    ...facts(room),
    channel_id: channelID(viewer, room.channel),
    channel_type: channelType(room.channel),
  };
}

/** Without the chat, whose id depends on the reader. */
function facts({ id, call_type, owner, started_at, ended_at, people }: CallRoom) {
  return {
    room_id: id,
    call_type,
    owner,
    inviter: owner,
    started_at,
    participants: people,
    ...(ended_at && { ended_at }),
  };
}

export function openRoom(
  service: Service,
  owner: string,
  channel: string,
  uids: string[],
  call_type: RTCCallType,
): CallRoom {
  const { store, clock, schedule, sockets } = service;
  const { rooms, windows } = callRows(store);
  // Whoever calls anew holds no earlier call, even if their page doesn't know of it.
  for (const room of [...rooms.values()]) if (room.owner === owner) giveUp(service, room.id);
  const now = clock.seconds();
  const id = `room-${randomUUID()}`;
  const people = [owner, ...uids].map((uid) => ({ uid, status: invited }));
  const times = { created_at: now, started_at: 0, alive_at: now };
  const room = rooms.put(id, { id, channel, call_type, owner, ...times, people });
  for (const uid of uids) windows.set(placeOf(id, uid), sockets.connectionsOf(uid));
  schedule.plan(clock.now() + ABSENT_MS, 'rtc.absent', id);
  schedule.plan(clock.now() + UNANSWERED_MS, 'rtc.unanswered', id);
  schedule.plan(clock.now() + MINUTE_MS, 'rtc.alive', id);
  // Whoever has blocked the caller doesn't hear it ring, and seems not to answer.
  const rung = uids.filter((uid) => !store.relation(uid, owner)?.black);
  tell(service, room, RoomCommand.invoke, {}, rung);
  return room;
}

/** Without its owner, who may never have learnt of it, nobody holds the call that rings at the others'. */
export function giveUp(service: Service, id: string): void {
  const room = callRows(service.store).rooms.get(id);
  if (!room || statusOf(room, room.owner) !== invited) return;
  if (!conferencesOf(service).has(id, room.owner)) hangUp(service, room, room.owner);
}

export function enter(service: Service, room: CallRoom, uid: string): CallRoom {
  if (room.ended_at) throw new Refusal('通话已结束');
  if (statusOf(room, uid) === out) throw new Refusal('你已离开该通话');
  // Asked again by the same page, it's only the answer that got lost.
  if (statusOf(room, uid) === inside && conferencesOf(service).pagesOf(room.id, uid) > 1) {
    throw new Refusal('通话已在其他设备接听', 409, { code: ANSWERED_ELSEWHERE_CODE });
  }
  const next = setStatus(service, room, uid, inside);
  // A callee that still rings would take the caller's coming for an answer of its own.
  if (uid !== room.owner) tell(service, next, RoomCommand.joined, { participant: uid });
  return next;
}

export function refuse(service: Service, room: CallRoom, uid: string, reason: RefuseReason): void {
  if (room.ended_at || statusOf(room, uid) !== invited) return;
  const next = setStatus(service, room, uid, out);
  tell(service, next, RoomCommand.refuse, { participant: uid });
  if (betweenTwo(room) || isDeserted(next)) end(service, next, reason);
}

export function cancel(service: Service, room: CallRoom, uid: string): void {
  if (uid !== room.owner) throw new Refusal('只有发起人可以取消通话', 403);
  if (room.ended_at) return;
  if (room.started_at) throw new Refusal('通话已经开始', 409);
  tell(service, room, RoomCommand.cancel, { participant: uid });
  end(service, room, 'cancel');
}

/** Also of somebody who has vanished. */
export function hangUp(service: Service, room: CallRoom, uid: string): void {
  if (room.ended_at || statusOf(room, uid) === out) return;
  if (uid === room.owner && !room.started_at) cancel(service, room, uid);
  else if (statusOf(room, uid) === invited) leaveRinging(service, room, uid);
  else {
    const next = setStatus(service, room, uid, out);
    tell(service, next, RoomCommand.hangup, { participant: uid });
    if (betweenTwo(room) || isDeserted(next)) end(service, next, 'cancel');
  }
}

const placeOf = (id: string, uid: string) => `${id}|${uid}`;

/** A page hangs up when it's closed, too. Then it goes on ringing in the other windows of that person. */
function leaveRinging(service: Service, room: CallRoom, uid: string): void {
  const { store, clock, schedule } = service;
  const place = placeOf(room.id, uid);
  if ((callRows(store).windows.get(place)?.length ?? 0) < 2) refuse(service, room, uid, 'reject');
  else schedule.plan(clock.now() + CLOSED_MS, 'rtc.left', place);
}

/** Tells a closed window from somebody who has hung up in one that is still there. */
export function countWindows(service: Service, place: string): void {
  const { rooms, windows } = callRows(service.store);
  const [id = '', uid = ''] = place.split('|');
  const room = rooms.get(id);
  const before = windows.get(place) ?? [];
  const open = service.sockets.connectionsOf(uid).filter((window) => before.includes(window));
  if (open.length && open.length < before.length) windows.set(place, open);
  else if (room) refuse(service, room, uid, 'reject');
}

/** Whoever hasn't come by now, nor is just coming in, doesn't come any more. */
export function countUnanswered(service: Service, id: string, isComing: (uid: string) => boolean): void {
  const { rooms } = callRows(service.store);
  for (const { uid, status } of rooms.get(id)?.people ?? []) {
    if (status === invited && !isComing(uid)) refuse(service, rooms.get(id)!, uid, 'timeout');
  }
}

export function noteAlive({ store, clock, schedule }: Service, id: string): void {
  const { rooms } = callRows(store);
  const room = rooms.get(id);
  if (!room || room.ended_at) return;
  rooms.patch(id, { alive_at: clock.seconds() });
  schedule.plan(clock.now() + MINUTE_MS, 'rtc.alive', id);
}

/** No call outlives the service: whoever took part has lost the others. */
export function endRoomsLeftOpen(service: Service): void {
  for (const room of [...callRows(service.store).rooms.values()]) {
    if (!room.ended_at) end(service, room, 'cancel', Math.min(service.clock.seconds(), room.alive_at + 60));
  }
}

/** Whoever doesn't belong to a group any more is out of its calls, too. */
export function dropStrangers(service: Service, groupNo: string): void {
  const { store } = service;
  const { rooms } = callRows(store);
  const calls = [...rooms.values()].filter(
    ({ channel, ended_at }) => channel === groupKey(groupNo) && !ended_at,
  );
  for (const { id, owner, people } of calls) {
    for (const { uid, status } of people) {
      if (store.isMember(groupNo, uid)) continue;
      if (status === invited && uid !== owner) refuse(service, rooms.get(id)!, uid, 'reject');
      else hangUp(service, rooms.get(id)!, uid);
    }
  }
}

function end(service: Service, room: CallRoom, outcome: Outcome, at = service.clock.seconds()): void {
  const { store, clock, schedule, chat } = service;
  const ended = callRows(store).rooms.patch(room.id, { ended_at: at });
  for (const kind of ['rtc.absent', 'rtc.unanswered', 'rtc.alive']) schedule.drop(kind, room.id);
  for (const { uid } of room.people) callRows(store).windows.delete(placeOf(room.id, uid));
  schedule.plan(clock.now() + KEPT_MS, 'rtc.forget', room.id);
  const rungLong = outcome === 'cancel' && at - room.created_at >= RUNG_LONG_SECONDS;
  const payload = callResult(ended, rungLong ? 'timeout' : outcome);
  const isSaid = betweenTwo(room) || mayWrite(service, room);
  tell(service, ended, RoomCommand.ended, isSaid ? {} : { result_text: payload.content });
  conferencesOf(service).close(room.id);
  const red_dot = payload.is_answered ? 0 : 1;
  if (isSaid) chat.post({ channel: room.channel, from: room.owner, payload, red_dot });
}

/** Where only managers may write, nobody else leaves a line by calling. */
function mayWrite({ chat }: Service, { owner, channel }: CallRoom): boolean {
  return chat.mayWrite(owner, channelID(owner, channel), channelType(channel)) === Reason.success;
}

export function callResult(
  { id, call_type, started_at, ended_at }: Pick<CallRoom, 'id' | 'call_type' | 'started_at' | 'ended_at'>,
  outcome: Outcome,
): CallResultPayload {
  const second = started_at ? Math.max(0, ended_at! - started_at) : 0;
  return {
    type: MessageContentTypeConst.rtcResult,
    content: started_at ? `通话时长 ${callTime(second)}` : outcomes[outcome],
    second,
    call_type,
    is_answered: started_at ? 1 : 0,
    room_id: id,
  };
}

/** Whoever is left has nobody to talk to, nor will any two meet without the one who has called them. */
function isDeserted(room: CallRoom): boolean {
  const left = room.people.filter(({ status }) => status !== out);
  const isEmpty = left.every(({ status }) => status !== inside);
  return left.length < 2 || (isEmpty && statusOf(room, room.owner) === out);
}

function setStatus(service: Service, room: CallRoom, uid: string, status: number): CallRoom {
  const { store, clock } = service;
  const people = room.people.map((one) => (one.uid === uid ? { uid, status } : one));
  const together = people.filter((one) => one.status === inside).length > 1;
  const started_at = room.started_at || (together ? clock.seconds() : 0);
  const next = callRows(store).rooms.patch(room.id, { people, started_at });
  if (status === out) conferencesOf(service).close(room.id, uid);
  return next;
}

/** Only those who are there hear it: what is told of a call is worth nothing later. */
function tell(
  { events }: Service,
  room: CallRoom,
  cmd: RoomCommand,
  about: Pick<RoomNews, 'participant' | 'result_text'>,
  uids = room.people.map(({ uid }) => uid),
): void {
  events.live({ uids }, { channel: room.channel, cmd, param: { ...facts(room), ...about } });
}
