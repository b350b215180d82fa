/*
 * Runs tables of loosely typed input through the functions that turn what the service sends into
 * values for a call. Room records are merged into known facts, configurations and ICE servers are
 * checked, and a call result is decoded from its JSON. In the configuration and server tables a
 * text stands for the error that must be thrown. The functions are called directly, without a
 * session or a network.
 */
import { expect, test } from 'vitest';
import { RTCCallResultContent } from './messages';
import { checkConfig, iceServersOf, mergeRoom } from './replies';
import type { RTCCallConfig, RTCIceServer, RTCRoomRecord } from './wire';

const facts = {
  channelID: 'friend',
  channelType: 1,
  callType: 1,
  startedAt: 0,
  inviter: 'owner',
  participantUIDs: ['a'],
};

// An expectation names just the fields that its case is about. In the list with a status, 'me' is
// dropped as the reader and 'c' for its status 2, while 'd' counts as invited for want of one.
test.each<[string, object, object]>([
  ['nothing new', {}, { ...facts, participantUIDs: ['a', 'owner'] }],
  [
    'people with a status',
    {
      participants: [
        { uid: 'me', status: 1 },
        { uid: 'b', status: 0 },
        { uid: 'c', status: 2 },
        { uid: 'd' },
      ],
    },
    { participantUIDs: ['b', 'd'] },
  ],
  ['mere uids', { participants: ['b', 'me', 'b', ''] }, { participantUIDs: ['b', 'owner'] }],
  ['the own uid as chat', { channel_id: 'me', inviter: 'b' }, { channelID: 'friend', inviter: 'b' }],
  [
    'values that make no sense',
    { call_type: 7, started_at: -1, channel_type: 0 },
    { callType: 1, startedAt: 0, channelType: 1 },
  ],
  [
    'a call that has begun',
    { started_at: 12, call_type: 0, channel_id: 'g', channel_type: 2 },
    { startedAt: 12, callType: 0, channelID: 'g', channelType: 2 },
  ],
])('a record with %s', (_, record, expected) => {
  // The arrays must match in full, so an extra or doubled uid fails the case.
  expect(mergeRoom(facts, record as Partial<RTCRoomRecord>, 'me')).toMatchObject(expected);
});

const unusable = '音视频服务暂不可用，请稍后重试';
const badCount = '音视频人数配置不可用';
test.each<[string, object | undefined]>([
  ['', {}],
  ['', { room_max_count: 2 }],
  [unusable, undefined],
  [unusable, { enabled: 'true' }],
  [unusable, { protocol: '1.10' }],
  [unusable, { engine: 'other' }],
  [badCount, { room_max_count: 1 }],
  [badCount, { room_max_count: 2.5 }],
  [badCount, { room_max_count: undefined }],
])('reads "%s" with the configuration %j', (error, change) => {
  // An explicit undefined in the change overwrites the 6, which tests a missing count; an
  // undefined change passes on no configuration at all.
  const good = { enabled: true, engine: 'owt', protocol: '1.1', room_max_count: 6 };
  const check = () => checkConfig(change && ({ ...good, ...change } as RTCCallConfig));
  if (error) expect(check).toThrow(error);
  else expect(check()).toBeTruthy();
});

/**
 * The blanks around the credential must survive, although those around an address are trimmed.
 */
const login = { username: 'u', credential: ' c ' };
test.each<[unknown, RTCIceServer[] | string]>([
  [[{ urls: ' stun:a:3478 ' }], [{ urls: ['stun:a:3478'] }]],
  [[{ urls: ['turns:a', 'stun:b'], ...login }], [{ urls: ['turns:a', 'stun:b'], ...login }]],
  [[], '服务端未返回可用的ICE服务器'],
  [undefined, '服务端未返回可用的ICE服务器'],
  [[{ urls: 'http://a' }], 'ICE服务器地址无效'],
  [[{ urls: ['stun:a', 5] }], 'ICE服务器地址无效'],
  [[{ urls: 'stun:a b' }], 'ICE服务器地址无效'],
  [[{}], 'ICE服务器地址无效'],
  [[{ urls: 'turns:a', username: 'u', credential: ' ' }], 'TURN服务器缺少用户名或凭证'],
])('takes %j as ICE servers', (given, expected) => {
  const read = () => iceServersOf(given as RTCIceServer[]);
  if (typeof expected === 'string') expect(read).toThrow(expected);
  else expect(read()).toEqual(expected);
});

// Numbers may arrive as text: '1' counts as answered just like 1, whereas 2 doesn't. A room ID
// that is no text, such as 5, is dropped.
test.each([
  [{ is_answered: 1, room_id: 'r' }, true, 'r', '[语音通话]'],
  [{ is_answered: '1', call_type: '1' }, true, '', '[视频通话]'],
  [{ is_answered: 2, room_id: 5, call_type: 1 }, false, '', '[视频通话]'],
  [{ call_type: '0' }, false, '', '[语音通话]'],
])('reads the result %j', (payload, isAnswered, roomID, conversationDigest) => {
  const result = new RTCCallResultContent(9989);
  result.decodeJSON(payload);
  expect(result).toMatchObject({ isAnswered, roomID, conversationDigest });
});
