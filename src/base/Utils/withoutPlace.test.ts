/*
 * Checks that the place is blanked in a photo and that every other byte, the length and the file's
 * own data stay. `photoWithPlace` supplies a photo and its expected result, and `cleaned` sends
 * the photo through `withoutPlace` as a file. The cases go from whole photos over damaged tables
 * to ones cut short.
 */
import { expect, test } from 'vitest';
import { EXIF, PLACE, photoWithPlace } from '../../../service/testing/photoWithPlace';
import { withoutPlace } from './withoutPlace';

const cleaned = async (photo: Buffer) => {
  const file = new File([new Uint8Array(photo)], 'IMG 1.jpg', { type: 'image/jpeg', lastModified: 5 });
  const sent = await withoutPlace(file);
  expect([sent.name, sent.type, sent.lastModified]).toEqual(['IMG 1.jpg', 'image/jpeg', 5]);
  return Buffer.from(await sent.arrayBuffer());
};

test.each([
  ['first', false],
  ['last', true],
])('with the high byte %s, the place is gone from each picture and all else stays', async (_, isLittle) => {
  const { photo, without } = photoWithPlace(isLittle);
  expect((await cleaned(Buffer.concat([photo, photo]))).equals(Buffer.concat([without, without]))).toBe(true);
});

test.each<[name: string, at: number, value: number]>([
  ['a table of the place that is the main one', 30, 8],
  ['a table beyond the end', 30, 0xffffffff],
  ['a main table beyond the end', 4, 0xffffffff],
  ['more entries than there is room for', PLACE, 0xffff0001],
  ['a value longer than the file', 56, 0xffffffff],
  ['a value beyond the end', 60, 0xfffffff0],
])('%s costs nothing but the place', async (_, at, value) => {
  const { photo, without } = photoWithPlace();
  photo.writeUInt32BE(value, EXIF + at);
  const sent = await cleaned(photo);
  const [place, end] = [EXIF + PLACE, EXIF + 92];
  // The damage itself has to survive, so it is copied into the expected photo. From the table of
  // the place to the end of the section any result will do; a change anywhere else fails.
  photo.copy(without, EXIF, EXIF, place);
  sent.copy(without, place, place, end);
  expect(sent.equals(without)).toBe(true);
});

test('a photo that ends in the middle is sent so', async () => {
  const { photo } = photoWithPlace();
  for (const end of [2, 4, EXIF, EXIF + 9, EXIF + PLACE + 7]) {
    expect(await cleaned(photo.subarray(0, end))).toHaveLength(end);
  }
});
