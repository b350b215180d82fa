// @vitest-environment happy-dom
import { readFileSync } from 'node:fs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { layout, sprite } from '../testing/releases';
import { bubbleFrameScheduler } from './bubbleScheduler';
import { drawBubbleNineSlice, drawSpriteFrame } from './drawing';
import { createNewcomerPagSource, newcomerPagEffects, resolveNewcomerEffectId } from './newcomer';
import { isWithinBudget } from './PagPlayback';
import { loadOnce } from './pagRuntime';
import { spriteFrameAt } from './spriteFrames';

// Six frames at 6 a second make a round of 1000 ms. At 999 the frame is floor(5.994) = 5; at 1000
// an inline animation is over, while a bubble starts again with 6 % 6 = 0.
it.each([
  [0, 'inline', 0],
  [999, 'inline', 5],
  [1000, 'inline', undefined],
  [1000, 'bubble', 0],
  [-1, 'bubble', undefined],
  [Number.NaN, 'bubble', undefined],
] as const)('%i ms into six frames at 6 a second, %s', (elapsed, presentation, frame) => {
  expect(spriteFrameAt(sprite(), elapsed, presentation)).toBe(frame);
});

describe('drawing', () => {
  // A context that only notes its calls. Each cell has eight numbers, the source rectangle and
  // then the target; `turns` has the arguments of `translate` and `scale` in the order they came.
  // `density` is the scale that the drawing reads to round its edges.
  const record = (density = 1) => {
    const cells: number[][] = [];
    const turns: number[][] = [];
    const context = {
      save: vi.fn(),
      restore: vi.fn(),
      clearRect: vi.fn(),
      getTransform: () => ({ a: density, d: density }),
      translate: (...at: number[]) => turns.push(at),
      scale: (...by: number[]) => turns.push(by),
      drawImage: (_image: unknown, ...cell: number[]) => cells.push(cell),
    };
    return { context: context as never, cells, turns };
  };
  const image = {} as HTMLImageElement;

  it('keeps corners and stretches the rest, from the frame that is due', () => {
    const { context, cells, turns } = record();
    // Frame 4 in three columns is in column 1 of row 1, so with frames of 40 by 20 its source
    // begins at 40, 20. Cells come row by row, which makes index 4 the centre: 40 - 8 - 8 = 24
    // wide in the source and 100 - 4 - 4 = 92 on the canvas.
    drawBubbleNineSlice(context, image, layout(), 100, 50, 4, 3, true);
    expect(cells[0]).toEqual([40, 20, 8, 6, 0, 0, 4, 3]);
    expect(cells[4]).toEqual([48, 26, 24, 8, 4, 3, 92, 44]);
    expect(cells[8]).toEqual([72, 34, 8, 6, 96, 47, 4, 3]);
    expect(turns).toEqual([
      [100, 0],
      [-1, 1],
    ]);
  });

  it('shrinks the corners of a bubble that is too small for them, and leaves out what has no area', () => {
    const { context, cells } = record(2);
    // Borders of 4 on both sides need 8, but there are 4, so all are halved: corners become 2 by
    // 1.5. That leaves the middle column no width, and its three cells are skipped.
    drawBubbleNineSlice(context, image, layout(), 4, 50);
    expect(cells).toHaveLength(6);
    expect(cells[0]!.slice(4)).toEqual([0, 0, 2, 1.5]);
  });

  it('lets cells meet between two pixels of the screen, where no line shows', () => {
    const { context, cells } = record(1.5);
    // The upper border of 3 would end at 4.5 pixels of the screen. It is rounded to 5, which is
    // 3.33 in the units of the page.
    drawBubbleNineSlice(context, image, layout(), 100, 50);
    const edges = cells.flatMap(([, , , , x, y, width, height]) => [x!, y!, x! + width!, y! + height!]);
    for (const edge of edges) expect((edge * 1.5) % 1).toBeCloseTo(0);
  });

  it('fits a frame in whole where nothing is stretched', () => {
    const { context, cells } = record();
    // Frame 5 is in column 2 of row 1. The scale is the smaller of 100 / 40 and 100 / 20, so 2.5,
    // and the 50 in height that remain are split into 25 above and below.
    drawSpriteFrame(context, image, sprite(), 5, 100, 100);
    expect(cells).toEqual([[80, 20, 40, 20, 0, 25, 100, 50]]);
  });
});

describe('the scheduler of bubbles', () => {
  beforeEach(() => {
    vi.useFakeTimers();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  // The scheduler is one object for the whole page and outlives a test, so each test has to stop
  // what it added, or the next finds fewer places.
  it('lets twenty that are due at once all keep moving, eight in a frame', () => {
    const drawn = Array.from({ length: 20 }, () => 0);
    const order: number[] = [];
    const leave = drawn.map((_, index) =>
      bubbleFrameScheduler.add(10, () => {
        drawn[index]! += 1;
        order.push(index);
      }),
    );
    vi.advanceTimersToNextFrame();
    expect(order).toEqual([0, 1, 2, 3, 4, 5, 6, 7]);
    vi.advanceTimersToNextFrame();
    // Those drawn in the first frame went to the end, so the second begins with the ninth.
    expect(order[8]).toBe(8);
    vi.advanceTimersByTime(1000);
    // Twenty need three frames of eight, which fit well into a period of 100 ms, so nobody falls
    // behind for long.
    expect(Math.min(...drawn)).toBeGreaterThanOrEqual(9);
    for (const stop of leave) stop?.();
    // When the last one leaves, both the timeout and the requested frame have to be gone.
    expect(vi.getTimerCount()).toBe(0);
  });

  it('has places for 128, and takes back that of one that fails', () => {
    const add = (draw = () => {}) => bubbleFrameScheduler.add(1, draw);
    // The one that throws is added first, so that it is among the eight drawn in the first frame.
    const leave = [
      add(() => {
        throw new Error('broken');
      }),
    ];
    // Counts from 1, as the broken one already has a place.
    for (let count = 1; count < 128; count++) leave.push(add());
    expect(add()).toBeUndefined();
    vi.advanceTimersToNextFrame();
    const late = add();
    expect(late).toBeDefined();
    // This also stops the broken one a second time, which does nothing, as its entry was removed
    // when it threw.
    for (const stop of [...leave, late]) stop?.();
  });
});

describe('loadOnce', () => {
  beforeEach(() => {
    vi.useFakeTimers();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  // The first fetch fails and must be forgotten. The second brings a start that stays open until
  // the test ends it, after those who waited have been turned away.
  it('tries again after a failure, and keeps a start that came through late', async () => {
    let start: (result: string) => void = () => {};
    const fetch = vi
      .fn()
      .mockRejectedValueOnce(new Error('gone'))
      .mockResolvedValue(() => new Promise((resolve) => (start = resolve)));
    const load = loadOnce<string>({ name: 'It', fetch });
    await expect(load()).rejects.toThrow('gone');
    // The expectation is attached before the clock moves, so the rejection finds someone to handle
    // it.
    const late = expect(load()).rejects.toThrow('It timeout');
    await vi.advanceTimersByTimeAsync(10_000);
    await late;
    start('ready');
    // Moves no time, but lets the pending promise callbacks run, in which the late result replaces
    // the failed attempt.
    await vi.advanceTimersByTimeAsync(0);
    expect(await load()).toBe('ready');
    // The third call got its result without a fetch of its own.
    expect(fetch).toHaveBeenCalledTimes(2);
  });
});

describe('newcomer effects', () => {
  afterEach(() => {
    vi.unstubAllGlobals();
  });
  const live = () => new AbortController().signal;
  // The path is relative, so the tests have to run from the folder that holds `public`.
  const file = (id: string) =>
    new Uint8Array(readFileSync(`public/assets/hall/top-card/newcomer/${id}-fixed.pag`));
  const answer = (body: Uint8Array<ArrayBuffer>, headers?: HeadersInit) => {
    const fetch = vi.fn(async () => new Response(body, { headers }));
    vi.stubGlobal('fetch', fetch);
    return fetch;
  };

  it('has the files that are delivered, and asks for each once', async () => {
    for (const id of Object.keys(newcomerPagEffects)) {
      const fetch = answer(file(id));
      const source = createNewcomerPagSource(id);
      expect((await source.loadAsset(live()))?.width).toBe(1125);
      await source.loadAsset(live());
      // The second load is answered from the map of checked files.
      expect(fetch).toHaveBeenCalledTimes(1);
    }
  });

  it('refuses a file that differs, and keeps nothing of it', async () => {
    // The test before has filled that map, and `light-1` would come from it without a fetch. A
    // newly imported module starts with an empty one.
    vi.resetModules();
    const { createNewcomerPagSource: fresh } = await import('./newcomer');
    const load = () => fresh('light-1').loadAsset(live());
    const sound = file('light-1');
    // One byte too many, one too few and one changed bit in the right length each reach a
    // different check.
    answer(new Uint8Array([...sound, 0]));
    await expect(load()).rejects.toThrow('PAG asset size');
    answer(sound.slice(1));
    await expect(load()).rejects.toThrow('PAG asset integrity unavailable');
    answer(sound.map((byte, index) => (index === 99 ? byte ^ 1 : byte)));
    await expect(load()).rejects.toThrow('PAG asset integrity');
    answer(sound, { 'content-length': '5' });
    await expect(load()).rejects.toThrow('PAG asset unavailable');
    // The same wrong length passes here, because it counts encoded bytes; size and digest still
    // have to match.
    answer(sound, { 'content-length': '5', 'content-encoding': 'gzip' });
    expect(await load()).toBeDefined();
    expect(await fresh('toString').loadAsset(live())).toBeUndefined();
  });

  it.each([
    ['builtin_newcomer_light_2', '1', 'light-2'],
    ['builtin_newcomer_light_2', '2', undefined],
    ['toString', '1', undefined],
    [undefined, undefined, undefined],
  ])('skin %s in release %s has %s', (skin, version, effect) => {
    expect(resolveNewcomerEffectId(skin, version)).toBe(effect);
  });
});

// Each row changes one fact of an animation that passes, so a refusal is due to that fact alone.
it.each([
  [{}, true],
  [{ width: 601 }, false],
  [{ duration: 10_000_001 }, false],
  [{ duration: Number.NaN }, false],
  [{ frameRate: 61 }, false],
  [{ numTexts: 1 }, false],
  [{ numImages: 17 }, false],
  [{ numChildren: 65 }, false],
  [{ numVideos: 1 }, false],
  [{ audioBytes: new Uint8Array(1) }, false],
])('an animation with %o is within the budget: %s', (change, fits) => {
  const facts = {
    width: 600,
    height: 600,
    duration: 4_000_000,
    frameRate: 30,
    numTexts: 0,
    numVideos: 0,
    numImages: 16,
    numChildren: 64,
    audioBytes: null,
    ...change,
  };
  // A decoded file gives its facts through methods, so each value is wrapped in a function.
  const decoded = Object.fromEntries(Object.entries(facts).map(([name, value]) => [name, () => value]));
  const asset = { bytes: new Uint8Array(), width: 600, height: 600 };
  expect(isWithinBudget(decoded as never, asset, { loadAsset: async () => asset })).toBe(fits);
});
