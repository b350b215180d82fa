/*
 * Runs VoicePlayback with a fake player and a fake clock, and compares the events it reports, in
 * order. Each voice writes its events under its own name into one shared list, so the list also
 * shows which voice gave way to which. The tests steer the player through two shared variables,
 * one for the outcome of decoding and one for a recording without sound.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { VoicePlayback } from './voicePlayback';

const players: FakePlayer[] = [];
/**
 * Returned by each player as the result of its decoding; a test replaces it before it starts a
 * voice.
 */
let decoding: Promise<void>;
let isEmpty = false;

class FakePlayer {
  playing = false;
  ended: (() => void) | null = null;
  constructor() {
    players.push(this);
  }
  initWithArrayBuffer = () => decoding;
  play = () => {
    this.playing = true;
    if (isEmpty) this.ended?.();
  };
  stop = () => {
    this.playing = false;
    this.ended?.();
  };
  onEnded = (ended: (() => void) | null) => {
    this.ended = ended;
  };
  getCurrentPosition = () => 1;
  getDuration = () => 4;
}

// Vitest moves this call above the imports. That works because the class is looked up only when
// loadAMR is called.
vi.mock('../Utils/loadAMR', () => ({ loadAMR: async () => FakePlayer }));

const heard: string[] = [];
const voice = (name: string) =>
  new VoicePlayback({
    onPlay: () => heard.push(`${name} plays`),
    onProgress: (position, duration) => heard.push(`${name} ${position}/${duration}`),
    onEnd: (duration) => heard.push(`${name} ends ${duration}`),
  });

function download() {
  // The promise runs its function at once, so both are set before download returns.
  let arrive!: (bytes: Uint8Array) => void;
  let fail!: (reason: Error) => void;
  const bytes = new Promise<Uint8Array>((resolve, reject) => {
    arrive = resolve;
    fail = reject;
  });
  return { bytes, arrive: () => arrive(new Uint8Array(3)), fail: () => fail(new Error('offline')) };
}

beforeEach(() => {
  vi.useFakeTimers();
  players.length = 0;
  heard.length = 0;
  decoding = Promise.resolve();
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
});

it('plays one voice at a time and resets it at its end', async () => {
  const first = voice('a');
  const second = voice('b');
  await first.start(new Uint8Array(3));
  // One tick of the 100 ms timer, hence exactly one progress line for "a".
  await vi.advanceTimersByTimeAsync(100);
  await second.start(new Uint8Array(3));
  expect(players.map((player) => player.playing)).toEqual([false, true]);
  players[1].stop();
  // A timer left running would add five more progress lines in this time.
  await vi.advanceTimersByTimeAsync(500);
  expect(heard).toEqual(['a plays', 'a 1/4', 'a ends 4', 'b plays', 'b ends 4']);
  expect([first.isPlaying, second.isPlaying]).toEqual([false, false]);
});

it('never plays a voice that arrives after another was asked for, or after its row has gone', async () => {
  const late = download();
  const gone = download();
  const slow = voice('slow').start(late.bytes);
  // Starting this voice ends "slow" at once, with length 0 since it had no player yet.
  await voice('new').start(new Uint8Array(3));
  late.arrive();
  await slow;
  const leaving = voice('leaving');
  const left = leaving.start(gone.bytes);
  leaving.stop();
  gone.arrive();
  await left;
  expect(heard).toEqual(['slow ends 0', 'new plays', 'new ends 4', 'leaving ends 0']);
});

it('gives a voice up that cannot be loaded or decoded', async () => {
  const broken = download();
  const failed = voice('a').start(broken.bytes);
  broken.fail();
  await expect(failed).rejects.toThrow('offline');
  decoding = new Promise(() => {});
  // The expectation is attached before the clock moves; otherwise the rejection would come while
  // nobody handles it.
  const corrupt = expect(voice('b').start(new Uint8Array(3))).rejects.toThrow();
  // Beyond the 15 seconds that decoding may take.
  await vi.advanceTimersByTimeAsync(20_000);
  await corrupt;
  expect(heard).toEqual(['a ends 0', 'b ends 0']);
});

it('is done at once with an empty recording', async () => {
  // The player now reports its end from within play, so neither a start nor any progress may be
  // heard.
  isEmpty = true;
  await voice('a').start(new Uint8Array(3));
  isEmpty = false;
  await vi.advanceTimersByTimeAsync(500);
  expect(heard).toEqual(['a ends 4']);
});
