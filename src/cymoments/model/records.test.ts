/*
 * Pins down how replies of varying shape become moments, how lists of moments are merged, and
 * which friends may be reminded under each privacy type. The functions are called directly, with
 * plain values and no client.
 */
import { expect, it, test } from 'vitest';
import { filterRemindUIDsByPrivacy, type MomentPrivacyType } from './privacy';
import { type MomentRecord, mergeMomentsByNo, normalizeMoment, normalizeMomentList } from './records';

// Names in either spelling are read, and a null reply_uid gives way to replyUID. Likes without a
// uid and comments without an id are dropped, as is the bare "u3". Repeats vanish from uids but
// stay among pictures.
test('a moment is read whatever its reply looks like, and never with anything missing', () => {
  expect(
    normalizeMoment({
      data: {
        moment_no: 123,
        publisherName: ' 顾北 ',
        privacy_type: 'secret',
        privacy_uids: 'u1,u1, u2',
        imgs: 'a,b,,a',
        likes: [{ uid: 'u1' }, { name: 'x' }, 'u3'],
        comments: [{ id: 7, content: '好', reply_uid: null, replyUID: 'u2', created_at: 't' }, { sid: '' }],
      },
    }),
  ).toEqual({
    momentNo: '123',
    publisher: '',
    publisherName: '顾北',
    privacyType: 'public',
    privacyUIDs: ['u1', 'u2'],
    remindUIDs: [],
    text: '',
    imagePaths: ['a', 'b', 'a'],
    videoPath: '',
    videoCoverPath: '',
    createdAt: '',
    address: '',
    longitude: '',
    latitude: '',
    likes: [{ uid: 'u1', name: '' }],
    comments: [{ id: '7', uid: '', name: '', content: '好', replyUID: 'u2', replyName: '', createdAt: 't' }],
  });
  // Twelve pictures are cut to nine instead of being refused.
  expect(normalizeMoment({ imgs: Array(12).fill('a') }).imagePaths).toHaveLength(9);
});

it.each<[unknown, string[]]>([
  [[{ moment_no: 'a' }, {}, 'b'], ['a']],
  [{ data: { items: [{ momentNo: 'a' }] } }, ['a']],
  [{ result: [{ moment_no: 'a' }] }, ['a']],
  [{ items: null, list: [{ moment_no: 'a' }] }, ['a']],
  // A number that is there counts, even an empty one.
  [[{ moment_no: '', momentNo: 'a' }], []],
  [undefined, []],
])('the list %j has the moments %j', (reply, numbers) => {
  expect(normalizeMomentList(reply).map(({ momentNo }) => momentNo)).toEqual(numbers);
});

test('newer copies take the places of older ones', () => {
  // Only the fields this test needs; the cast covers the rest.
  const moment = (momentNo: string, text = '') => ({ momentNo, text }) as MomentRecord;
  const merged = mergeMomentsByNo(
    [moment('a'), moment('b')],
    [moment('c'), moment('a', 'new'), moment('c', 'newer')],
  );
  // "a" keeps its first place with the new text, and "c", which came twice, appears once in its
  // last copy.
  expect(merged).toEqual([moment('a', 'new'), moment('b'), moment('c', 'newer')]);
});

it.each<[MomentPrivacyType, string[]]>([
  ['public', ['a', 'b']],
  ['private', []],
  ['internal', ['a']],
  ['prohibit', ['b']],
])('a moment that is %s for or against a reminds %j', (type, reminded) => {
  // The range holds "a" alone, so "internal" leaves "a" and "prohibit" leaves "b".
  expect(filterRemindUIDsByPrivacy(type, ['a'], ['a', 'b'])).toEqual(reminded);
});
