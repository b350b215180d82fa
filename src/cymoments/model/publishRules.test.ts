/*
 * Holds the publishing rules to their limits, mostly with one input just past a limit and one
 * exactly on it. Refusals are told apart by code, so a case also fixes which rule speaks first
 * when an input breaks several. Accepted inputs are checked by the body that is built.
 */
import { expect, it, test } from 'vitest';
import {
  buildMomentCommentBody,
  buildMomentPublishBody,
  checkMomentMediaPath,
  type MomentPublishInput,
} from './publishRules';

/**
 * The folder a moment's file must lie in; it takes 20 of the 255 bytes a path may have.
 */
const path = (name: string) => `file/preview/moment/${name}`;
const images = (count: number) => Array.from({ length: count }, (_, index) => path(`${index}.jpg`));
const uids = (count: number) => Array.from({ length: count }, (_, index) => `u${index}`);
const place = (longitude: string, latitude: string) => ({ text: 'a', longitude, latitude });

// The two long texts hit different limits: 1501 emoji are within 2000 characters but take 6004
// bytes, while 2001 letters are few bytes but too many characters. Ten times "nowhere" shows that
// repeated pictures are counted and that the count is checked before the paths. The last longitude
// equals 1 and is a valid degree, so only the size of the whole body stops it.
it.each<[string, MomentPublishInput]>([
  ['MOMENTS_PRIVACY_TYPE_INVALID', { text: 'a', privacyType: 'friends' }],
  ['MOMENTS_CONTENT_REQUIRED', { text: ' \n', videoCoverPath: path('a.jpg') }],
  ['MOMENTS_TEXT_TOO_LONG', { text: '😀'.repeat(1501) }],
  ['MOMENTS_TEXT_TOO_LONG', { text: 'a'.repeat(2001) }],
  ['MOMENTS_TEXT_INVALID', { text: 'a\tb' }],
  ['MOMENTS_TOO_MANY_IMAGES', { imagePaths: Array(10).fill('nowhere') }],
  ['MOMENTS_MIXED_MEDIA', { imagePaths: images(1), videoPath: 'x' }],
  ['MOMENTS_VIDEO_COVER_REQUIRED', { videoPath: path('a.mp4') }],
  ['MOMENTS_VIDEO_COVER_REQUIRED', { text: 'a', videoCoverPath: path('a.jpg') }],
  ['MOMENTS_INVALID_MEDIA_PATH', { videoPath: path('a.mp4'), videoCoverPath: 'file/a.jpg' }],
  ['MOMENTS_PRIVACY_UIDS_TOO_LONG', { text: 'a', privacyType: 'internal', privacyUIDs: uids(101) }],
  ['MOMENTS_REMIND_UIDS_TOO_LONG', { text: 'a', remindUIDs: uids(501) }],
  ['MOMENTS_UID_INVALID', { text: 'a', remindUIDs: ['a.b'] }],
  ['MOMENTS_UID_INVALID', { text: 'a', remindUIDs: ['a'.repeat(41)] }],
  ['MOMENTS_PRIVACY_UIDS_REQUIRED', { text: 'a', privacyType: 'prohibit', privacyUIDs: [' '] }],
  ['MOMENTS_PRIVATE_REMIND_NOT_ALLOWED', { text: 'a', privacyType: 'private', remindUIDs: ['a'] }],
  [
    'MOMENTS_REMIND_OUTSIDE_VISIBLE_RANGE',
    { text: 'a', privacyType: 'internal', privacyUIDs: ['a'], remindUIDs: ['a', 'b'] },
  ],
  [
    'MOMENTS_REMIND_INSIDE_HIDDEN_RANGE',
    { text: 'a', privacyType: 'prohibit', privacyUIDs: ['a'], remindUIDs: ['a'] },
  ],
  ['MOMENTS_ADDRESS_INVALID', { text: 'a', address: '岛'.repeat(86) }],
  ['MOMENTS_ADDRESS_INVALID', { text: 'a', address: 'a\nb' }],
  ['MOMENTS_COORDINATES_INVALID', place('1', '')],
  ['MOMENTS_COORDINATES_INVALID', place('180.0001', '0')],
  ['MOMENTS_COORDINATES_INVALID', place('0', '1e2')],
  ['MOMENTS_COORDINATES_INVALID', place('0x10', '0')],
  ['MOMENTS_BODY_TOO_LARGE', place(`1.${'0'.repeat(66_000)}`, '0')],
])('case %#: %s', (code, input) => {
  expect(() => buildMomentPublishBody(input)).toThrow(expect.objectContaining({ code }));
});

// These sit on the limits: 1500 emoji are 6000 bytes, 85 times 岛 is 255. "1e2" passes as a
// longitude of 100, though as a latitude it is refused above.
it.each<MomentPublishInput>([
  { text: '😀'.repeat(1500) },
  { text: 'a\r\nb', address: '岛'.repeat(85) },
  place('180', '-90'),
  place('1e2', '.5'),
  { videoPath: path('a.mp4'), videoCoverPath: path('a.jpg') },
])('case %# may be published', (input) => {
  expect(buildMomentPublishBody(input)).toMatchObject({ privacy_type: 'public' });
});

test('a public moment carries no range, and an empty video no cover', () => {
  // No privacy type is given, so it counts as public and the chosen "b" is left out. The repeated
  // "c" is reminded once.
  const input = { text: ' a ', imagePaths: images(2), privacyUIDs: ['b'], remindUIDs: ['c', 'c'] };
  expect(buildMomentPublishBody(input)).toEqual({
    video_path: '',
    video_cover_path: '',
    text: 'a',
    imgs: images(2),
    privacy_type: 'public',
    privacy_uids: [],
    address: '',
    longitude: '',
    latitude: '',
    remind_uids: ['c'],
  });
});

// The folder in front is right each time, so the name alone causes the refusal. With 237 letters
// the path has 257 bytes, and an empty name leaves an empty last part.
it.each([
  'a//b.jpg',
  './b.jpg',
  '../b.jpg',
  'a%2e.jpg',
  'a:b.jpg',
  'a,b.jpg',
  'a\\b.jpg',
  'a?.jpg',
  'a\u0085.jpg',
  'a'.repeat(237),
  '',
])('%j is no file of a moment', (name) => {
  expect(() => checkMomentMediaPath(path(name))).toThrow();
});

test('a comment has up to 100 bytes', () => {
  // Gives back a function, so that the expectation makes the call and can catch what it throws.
  const build = (content: string) => () => buildMomentCommentBody({ content });
  expect(build('好'.repeat(34))).toThrow(expect.objectContaining({ code: 'MOMENTS_COMMENT_TOO_LONG' }));
  expect(build('  ')).toThrow(expect.objectContaining({ code: 'MOMENTS_COMMENT_REQUIRED' }));
  // 33 characters of three bytes make 99 and pass; 34 make 102. Absent reply fields go out as
  // empty texts.
  expect(build('好'.repeat(33))()).toMatchObject({ reply_comment_id: '', reply_uid: '', reply_name: '' });
});
