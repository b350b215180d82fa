/*
 * Pins down the helpers that decide how message rows look, as tables of input and expected result.
 * Sizes, margins, bars, texts and colours are computed from plain values, so no test needs a
 * screen or shares state with another. Several rows hold input that a sender could supply broken,
 * such as impossible sizes, bad Base64 or half a character, and fix the fallback for it.
 */
import { describe, expect, it } from 'vitest';
import type { LocationContent } from './Contents/LocationContent';
import { clockText, dateRowText, formatSecond, lengthText } from './clockTexts';
import { mapAddress } from './mapAddress';
import { boxSize, fitSize } from './mediaSize';
import { runSpacing } from './runSpacing';
import { senderColour } from './senderColour';
import { decodeWaveform, resampleWaveform, waveformBars } from './waveform';

describe('size of pictures', () => {
  // The picture shrinks by one factor for both sides: 100 by 400 must fit 250, the factor is
  // 0.625, and 62.5 by 250 is left. Smaller pictures aren't enlarged, and a zero, negative or
  // infinite side gives 0 by 0.
  it.each([
    [1000, 500, 250, 125],
    [100, 400, 62.5, 250],
    [300, 300, 250, 250],
    [200, 100, 200, 100],
    [0, 0, 0, 0],
    [-5, 100, 0, 0],
    [1e308, 1, 250, 250e-308],
    [Infinity, 10, 0, 0],
  ])('%d by %d becomes %d by %d', (width, height, fitWidth, fitHeight) => {
    const size = fitSize(width, height, 250, 250);
    // Compared with a tolerance, since scaling yields fractions; the tiny height of the 1e308 row
    // passes as practically zero.
    expect(size.width).toBeCloseTo(fitWidth);
    expect(size.height).toBeCloseTo(fitHeight);
  });

  it('keeps a box for a picture of unknown size', () => {
    expect(boxSize(0, 0, 250)).toEqual({ width: 150, height: 150 });
  });
});

describe('spacing of runs', () => {
  // The senders of the row above, of the row itself and of the row below; "-" is no row, "" a date row, "x" a message
  // that was taken back.
  it.each([
    ['- a -', { top: 0, right: 0, bottom: 20, left: 20 }],
    ['- a a', { top: 0, right: 0, bottom: 20, left: 20 }],
    [' a a', { top: 0, right: 0, bottom: 0, left: 20 }],
    ['b a a', { top: 0, right: 0, bottom: 0, left: 20 }],
    ['a a a', { top: 5, right: 0, bottom: 0, left: 20 }],
    ['a a -', { top: 5, right: 0, bottom: 0, left: 20 }],
    ['a a b', { top: 5, right: 0, bottom: 20, left: 20 }],
    ['a a ', { top: 5, right: 0, bottom: 20, left: 20 }],
    ['me me me', { top: 5, right: 10, bottom: 0, left: 0 }],
    ['a a ax', { top: 5, right: 0, bottom: 20, left: 20 }],
    ['ax a -', { top: 0, right: 0, bottom: 0, left: 20 }],
    ['a me me', { top: 0, right: 10, bottom: 0, left: 0 }],
  ])('"%s"', (senders, spacing) => {
    // Splitting at single spaces turns a leading or trailing space into an empty sender, which is
    // the date row: " a a" gives "", "a", "a".
    const [before, fromUID, after] = senders.split(' ');
    // The "x" is cut off the uid and becomes the flag, so "ax" is still sender "a", with a message
    // taken back.
    const neighbour = (uid: string) =>
      uid === '-' ? undefined : { fromUID: uid.replace('x', ''), revoke: uid.endsWith('x') };
    const row = {
      fromUID,
      send: fromUID === 'me',
      preMessage: neighbour(before),
      nextMessage: neighbour(after),
    };
    expect(runSpacing(row)).toEqual(spacing);
  });
});

describe('waveform', () => {
  it('repeats few samples and leaves out some of many', () => {
    // With 10 samples for 50 bars each is drawn once and repeated four times, which makes runs of
    // five.
    const few = Array.from({ length: 10 }, (_, i) => i);
    expect(resampleWaveform(few, 50)).toEqual(few.flatMap((value) => Array(5).fill(value)));
    // With 100 samples for 50 bars each adds half a bar to what is due. The first one reaches a
    // whole bar at once, so the even positions stay.
    const many = Array.from({ length: 100 }, (_, i) => i);
    expect(resampleWaveform(many, 50)).toEqual(many.filter((value) => value % 2 === 0));
    expect(resampleWaveform(few, 10)).toEqual(few);
  });

  it.each([
    ['silence', [0, 0], 50, 2],
    ['nothing', [], 0, undefined],
    ['sound', [0, 255], 50, 23],
  ])('draws %s', (_name, samples, count, highest) => {
    // A width of 200 at one bar per 4 px makes 50 bars. Two samples fill 25 bars each, so the last
    // bar shows the second sample; silence keeps the least height of 2.
    const bars = waveformBars(samples, 200, 23);
    expect(bars).toHaveLength(count);
    expect(bars.at(-1)?.height).toBe(highest);
    expect(bars.every((bar, i) => bar.x === i * 4 && bar.width === 2 && bar.height >= 2)).toBe(true);
  });

  it('reads Base64, and nothing from a broken text', () => {
    expect([...decodeWaveform('AQL/')]).toEqual([1, 2, 255]);
    // A percent sign is no Base64 character, so atob throws and the empty array comes back.
    expect(decodeWaveform('%%')).toHaveLength(0);
  });
});

describe('times', () => {
  // Built from local date parts, so the expected texts hold in whatever time zone the tests run.
  // Months count from 0, which makes 2 March.
  const at = (...parts: [number, number, number, number, number]) => new Date(...parts).getTime() / 1000;
  const now = new Date(2025, 2, 5, 12, 0);

  // The same day shows the time alone, another day of the year adds month and day, and another
  // year adds the year too.
  it.each([
    [at(2025, 2, 5, 9, 5), '09:05'],
    [at(2025, 2, 3, 9, 5), '03月03日 09:05'],
    [at(2025, 1, 5, 9, 5), '02月05日 09:05'],
    [at(2024, 2, 5, 23, 59), '2024年03月05日 23:59'],
  ])('date row %#', (seconds, text) => expect(dateRowText(seconds, now)).toBe(text));

  it('writes lengths', () => {
    expect(clockText(at(2025, 2, 5, 0, 7))).toBe('00:07');
    // Fractions round up here, 65.2 to 66 seconds, whereas lengthText below drops them, 6.9 to 6.
    // Negative lengths and NaN read as zero.
    expect([4.2, 5, 65.2, 0, -3, Number.NaN].map(formatSecond)).toEqual([
      '00:05',
      '00:05',
      '01:06',
      '00:00',
      '00:00',
      '00:00',
    ]);
    expect([65, 6.9].map(lengthText)).toEqual(['01:05', '00:06']);
  });
});

it('encodes a place for the map page, whatever its name holds', () => {
  // The title ends in half a surrogate pair, on which encodeURIComponent would throw; the address
  // must hold the replacement character instead.
  const place = { lng: 113.25, lat: 23.1, title: 'A&B 店\ud800', address: '1=2' } as LocationContent;
  expect(mapAddress('https://map.example.com', place)).toBe(
    'https://map.example.com/tools/showmap/?1_800_460_113.25_23.1&=A%26B%20%E5%BA%97%EF%BF%BD&=1%3D2&=&=&=',
  );
});

it("gives a name one of the senders' colours, always the same", () => {
  // The hash modulo the 50 colours picks the entry: "" gives 0, "a" gives 97 and so entry 47, "ab"
  // gives 31 * 97 + 98 = 3105 and so entry 5.
  expect(senderColour('')).toBe('#8C8DFF');
  expect(senderColour('a')).toBe('#3E9CCB');
  expect(senderColour('ab')).toBe('#8F7AC5');
  // The hash of so long a name overflows to Infinity, whose remainder would be NaN and pick no
  // colour.
  expect(senderColour('长'.repeat(10_000))).toMatch(/^#/);
});
