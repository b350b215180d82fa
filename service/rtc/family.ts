/*
 * Hooks calls into the service by handing routes, membership changes, timed jobs and conference
 * sockets on to the room functions or to `Conferences`. Jobs receive the id they were planned
 * with: a room's, except that `rtc.left` gets room and person joined by `|`. `conferencesOf` is
 * asked only when a job or connection comes, so `Conferences` must exist by then.
 */
import { ChannelTypePerson } from '../../src/im/wire.ts';
import { RTCCallType } from '../../src/rtc/wire.ts';
import type { Family } from '../Family.ts';
import type { Service } from '../Service.ts';
import { uidOf } from '../seed/people.ts';
import { channelKey } from '../store/channels.ts';
import { conferencesOf } from './Conferences.ts';
import { callResult, countUnanswered, countWindows, dropStrangers, giveUp, noteAlive } from './rooms.ts';
import { CONFERENCE_PATH, callRoutes } from './routes.ts';
import { callRows } from './rows.ts';

/** Audio and video calls. */
export const rtc: Family = {
  name: 'rtc',
  routes: [callRoutes],
  samples: addCalls,
  membersChanged: dropStrangers,
  due: {
    'rtc.absent': giveUp,
    'rtc.left': countWindows,
    'rtc.unanswered': (service, id) =>
      countUnanswered(service, id, (uid) => conferencesOf(service).has(id, uid)),
    'rtc.alive': noteAlive,
    'rtc.forget': ({ store }, id) => callRows(store).rooms.delete(id),
  },
  sockets: { [CONFERENCE_PATH]: (service, ...connection) => conferencesOf(service).accept(...connection) },
};

/** One call that was answered and one that wasn't. */
function addCalls({ store, chat, clock }: Service): void {
  const [me, friend] = [uidOf('知夏'), uidOf('南栖')];
  const channel = channelKey(me, friend, ChannelTypePerson);
  const last = store.messagesOf(channel).at(-1)?.at ?? 0;
  const now = clock.seconds();
  // A start of 0 makes `callResult` count it as unanswered; no end is needed.
  const missed = { id: 'sample-1', call_type: RTCCallType.Video, started_at: 0 };
  // Yields 206 seconds; once a start is set, the outcome `cancel` no longer shapes the text.
  const answered = { id: 'sample-2', call_type: RTCCallType.Audio, started_at: now - 206, ended_at: now };
  // Capped at `now`: if the last message is 100 seconds old, both calls land on `now`.
  const calls = [
    { from: me, payload: callResult(missed, 'timeout'), at: Math.min(now, last + 300) },
    { from: friend, payload: callResult(answered, 'cancel'), at: Math.min(now, last + 900) },
  ];
  for (const call of calls) chat.keep({ channel, ...call });
  // Must follow the loop, or the read mark would stop short of these calls.
  for (const uid of [me, friend]) store.changeSide(uid, channel, { read_seq: store.lastSeq(channel) });
}
