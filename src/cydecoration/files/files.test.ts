// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { bubbleRelease, stillRelease } from '../testing/releases';
import { DecorationAssetCache } from './assetCache';
import { readAssetBody } from './fetchAsset';
import { pictureSize, verifyStillImageStructure } from './stillImage';

const text = (letters: string) => [...letters].map((letter) => letter.charCodeAt(0));
/**
 * Four bytes, highest first: 30,000 is 0x7530 and becomes 0, 0, 0x75, 0x30.
 */
const big = (value: number) => [value >>> 24, (value >>> 16) & 255, (value >>> 8) & 255, value & 255];
/**
 * A PNG chunk: length, type, payload, and four zeros where the checksum belongs. The code under
 * test steps over checksums without computing them, so zeros will do.
 */
const chunk = (type: string, ...payload: number[]) => [
  ...big(payload.length),
  ...text(type),
  ...payload,
  ...[0, 0, 0, 0],
];
const head = chunk('IHDR', ...new Array(13).fill(0));
const png = (...chunks: number[][]) => new Uint8Array([0x89, ...text('PNG\r\n\x1a\n'), ...chunks.flat()]);
/**
 * A WebP chunk has its length lowest byte first, and an odd payload gets a padding byte that the
 * length leaves out: three bytes of payload give a length of 3 but take up 12 bytes with the head.
 */
const part = (type: string, ...payload: number[]) => [
  ...text(type),
  ...big(payload.length).reverse(),
  ...payload,
  ...(payload.length % 2 ? [0] : []),
];
const webp = (...parts: number[][]) => {
  // The length in the file's head counts everything after its first eight bytes, the letters WEBP
  // included.
  const body = [...text('WEBP'), ...parts.flat()];
  return new Uint8Array([...text('RIFF'), ...big(body.length).reverse(), ...body]);
};
/**
 * Ten bytes of payload, as the check demands; the bit of value 2 in the first marks an animation.
 */
const extended = (flags: number) => part('VP8X', flags, ...new Array(9).fill(0));

// Each broken file is long enough to reach the rule it is meant for. The one without an end has 8
// + 25 + 20 = 53 bytes, above the minimum of 45; the cut-off chunk has 13 bytes left, enough to be
// read, but claims 999.
it.each([
  ['a picture', 'image/png', png(head, chunk('IDAT', 1), chunk('IEND')), true],
  ['frames', 'image/png', png(head, chunk('acTL', 1), chunk('IDAT', 1), chunk('IEND')), false],
  ['bytes after the end', 'image/png', png(head, chunk('IDAT', 1), chunk('IEND'), [0]), false],
  ['no picture', 'image/png', png(head, chunk('tEXt', 1), chunk('IEND')), false],
  ['no end', 'image/png', png(head, chunk('IDAT', 1, 2, 3, 4, 5, 6, 7, 8)), false],
  ['a chunk that is cut off', 'image/png', png(head, [...big(999), ...text('IDAT'), 0, 0, 0, 0, 0]), false],
  ['a picture', 'image/webp', webp(extended(0), part('VP8L', 1, 2, 3)), true],
  ['the flag of an animation', 'image/webp', webp(extended(2), part('VP8L', 1)), false],
  ['frames', 'image/webp', webp(part('VP8 ', 1), part('ANMF', 1)), false],
  ['no picture', 'image/webp', webp(extended(0)), false],
])('a file with %s as %s', (_name, type, bytes, sound) => {
  expect(verifyStillImageStructure(bytes, type)).toBe(sound);
});

// The extended WebP head stores each side less one, lowest byte first: 0x752f is 29,999 and 0x4e1f
// is 19,999. Neither file holds any image data, so the answer can come from the head alone.
it.each([
  ['image/png', png(chunk('IHDR', ...big(30_000), ...big(20_000), 8, 2, 0, 0, 0))],
  ['image/webp with extras', webp(part('VP8X', 0, 0, 0, 0, 0x2f, 0x75, 0, 0x1f, 0x4e, 0))],
])('the size that a file of type %s claims', (_type, bytes) => {
  expect(pictureSize(bytes)).toEqual({ width: 30_000, height: 20_000 });
});

describe('readAssetBody', () => {
  const read = (type: string, headers: Record<string, string> = {}, size = 3) =>
    readAssetBody(
      new Response(new Uint8Array(size), { headers: { 'content-type': type, ...headers } }),
      'image/png',
      new AbortController().signal,
    );

  it('takes the declared type, whatever stands behind it', async () => {
    expect((await read('IMAGE/PNG; charset=x'))?.size).toBe(3);
    expect(await read('image/jpeg')).toBeUndefined();
  });

  it('takes no more than the budget, announced or not', async () => {
    // One byte more than 10 MiB. Here the body has only three bytes, so the announced length alone
    // decides; the next call announces nothing and is caught while reading.
    expect(await read('image/png', { 'content-length': '10485761' })).toBeUndefined();
    expect(await read('image/png', {}, 10_485_761)).toBeUndefined();
  });

  it('ends with its signal', async () => {
    const controller = new AbortController();
    const cancel = vi.fn();
    // This stream never delivers anything, so without the abort the read would wait forever.
    const body = new ReadableStream({ cancel });
    const reading = readAssetBody(
      new Response(body, { headers: { 'content-type': 'image/png' } }),
      'image/png',
      controller.signal,
    );
    controller.abort();
    expect(await reading).toBeUndefined();
    expect(cancel).toHaveBeenCalledWith('decoration asset request aborted');
  });
});

describe('the cache of files', () => {
  const live = () => new AbortController().signal;
  // The id is part of the cache's key, so each id stands for a file of its own.
  const releaseOf = (id: string) => ({ ...stillRelease(), release_id: id });
  let downloads: { id: string; signal: AbortSignal; end: (url?: string) => void }[];
  let revoked: string[];
  let cache: DecorationAssetCache;

  beforeEach(() => {
    // The clock is faked before the cache is built, because the constructor picks up `Date.now` at
    // that moment.
    vi.useFakeTimers({ now: 1_000_000 });
    downloads = [];
    revoked = [];
    vi.spyOn(URL, 'revokeObjectURL').mockImplementation((url) => revoked.push(String(url)));
    cache = new DecorationAssetCache({
      origin: () => 'https://corvale.example',
      download: ({ release_id: id }, _slot, signal) =>
        new Promise((end) => {
          // A download stays open until the test ends it; ended without an address, it counts as
          // failed.
          downloads.push({ id, signal, end });
        }),
    });
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it('loads a file once for all, and drops it with the last of them', async () => {
    const both = [1, 2].map(() => cache.acquire(releaseOf('a'), 'primary', live()));
    downloads[0]!.end('blob:a');
    const [first, second] = await Promise.all(both);
    expect([downloads.length, first!.url, second!.url]).toEqual([1, 'blob:a', 'blob:a']);
    first!.release();
    // A second release through the same handle must not use up the other consumer's reference.
    first!.release();
    expect(revoked).toEqual([]);
    second!.release();
    expect(revoked).toEqual(['blob:a']);
  });

  it('keeps the latest still pictures of bubbles, but no frames', async () => {
    const hold = async (id: string, slot: 'primary' | 'cover' = 'primary') => {
      const answer = cache.acquire({ ...bubbleRelease(), release_id: id }, slot, live());
      // Taken off the list, so a later call can't end the same download twice.
      downloads.pop()?.end(`blob:${id}`);
      return (await answer).release;
    };
    (await hold('shop', 'cover'))();
    expect(revoked).toEqual(['blob:shop']);
    // Of 33 files let go of, 32 may stay, so the last one pushes out number 0.
    for (let id = 0; id < 33; id++) (await hold(`${id}`))();
    expect(revoked).toEqual(['blob:shop', 'blob:0']);
    // Number 1 is held again and no longer idle. That leaves 31 idle files; 34 makes it 32, and 35
    // pushes out number 2, now the oldest.
    expect(cache.acquireReady({ ...bubbleRelease(), release_id: '1' }, 'primary')?.url).toBe('blob:1');
    (await hold('34'))();
    (await hold('35'))();
    expect(revoked).toEqual(['blob:shop', 'blob:0', 'blob:2']);
  });

  it('runs two at once, keeps eight waiting and sends the next away', async () => {
    const gone = new AbortController();
    // Two of these nine run and seven wait; the next one takes the eighth and last waiting place.
    for (let id = 0; id < 9; id++) cache.acquire(releaseOf(`${id}`), 'primary', live());
    const last = cache.acquire(releaseOf('last'), 'primary', gone.signal);
    expect(await cache.acquire(releaseOf('eleventh'), 'primary', live())).toMatchObject({
      retryAt: 1_001_000,
    });
    // Leaving frees the place at once, so the eleventh can now queue, and `last` never starts
    // downloading.
    gone.abort();
    expect((await last).url).toBeUndefined();
    cache.acquire(releaseOf('eleventh'), 'primary', live());
    for (let id = 0; id < 10; id++) {
      downloads[id]!.end(`blob:${id}`);
      // Lets the cache start the next in line, whose entry the following round needs.
      await vi.advanceTimersByTimeAsync(0);
    }
    expect(downloads.map(({ id }) => id).slice(-2)).toEqual(['8', 'eleventh']);
  });

  it('gives a download up once nobody waits, without counting it as a failure', async () => {
    const gone = new AbortController();
    const waiting = cache.acquire(releaseOf('a'), 'primary', gone.signal);
    gone.abort();
    expect(await waiting).toMatchObject({ retryAt: undefined });
    expect(downloads[0]!.signal.aborted).toBe(true);
    // Had the abort counted as a failure, this call would be put off and no second download would
    // start.
    cache.acquire(releaseOf('a'), 'primary', live());
    expect(downloads).toHaveLength(2);
  });

  it('waits longer after each failure, and forgets them after a success or five minutes', async () => {
    // Gives the time left until the next try, or undefined after a success. Handing the file back
    // makes the next call download again.
    const ask = async (url?: string) => {
      const answer = cache.acquire(releaseOf('a'), 'primary', live());
      downloads.pop()?.end(url);
      const { retryAt, release } = await answer;
      release();
      return retryAt && retryAt - Date.now();
    };
    expect(await ask()).toBe(5000);
    vi.advanceTimersByTime(2000);
    // Still blocked, so nothing is downloaded and the first wait just runs down: 5000 − 2000.
    expect(await ask()).toBe(3000);
    // The second, third and fourth failure; the wait stays at its longest from the third on.
    for (const wait of [15_000, 30_000, 30_000]) {
      vi.advanceTimersByTime(30_000);
      expect(await ask()).toBe(wait);
    }
    vi.advanceTimersByTime(30_000);
    expect(await ask('blob:a')).toBeUndefined();
    expect(await ask()).toBe(5000);
    // At exactly five minutes the failure is forgotten; otherwise the next wait would be 15,000.
    vi.advanceTimersByTime(300_000);
    expect(await ask()).toBe(5000);
  });

  it('lets go of a download after 15 seconds', async () => {
    const answer = cache.acquire(releaseOf('a'), 'primary', live());
    await vi.advanceTimersByTimeAsync(15_000);
    // Running out of time counts as a failure: 1,000,000 + 15,000 + the first wait of 5000.
    expect(await answer).toMatchObject({ retryAt: 1_020_000 });
  });
});
