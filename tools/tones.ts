/**
 * Makes the sounds of the page: that of a new message, that of a call, and that of its end. Run
 * `npx tsx tools/tones.ts`; needs lame. The files are checked in.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { wavOf } from '../service/seed/make/wav.ts';

interface Note {
  start: number;
  length: number;
  pitch: number;
  volume: number;
}

interface Tone {
  file: string;
  seconds: number;
  loudness: number;
  notes: Note[];
}

const [D5, E5, A5, B5] = [587.33, 659.26, 880, 987.77];

/** Four notes that climb, twice, and a rest: it's heard over and over. */
const ring = [0, 0.72].flatMap((start) =>
  [D5, A5, E5, B5].map((pitch, index) => ({
    start: start + 0.02 + index * 0.13,
    length: index === 3 ? 0.5 : 0.26,
    pitch,
    volume: 0.7 + index * 0.1,
  })),
);

const tones: Tone[] = [
  {
    file: 'assets/msg-tip.mp3',
    seconds: 0.5,
    loudness: 0.28,
    notes: [
      { start: 0.02, length: 0.17, pitch: D5, volume: 0.8 },
      { start: 0.13, length: 0.32, pitch: A5, volume: 1 },
    ],
  },
  { file: 'audio/receive.mp3', seconds: 2.9, loudness: 0.3, notes: ring },
  {
    file: 'audio/hangup.wav',
    seconds: 0.42,
    loudness: 0.28,
    notes: [
      { start: 0.01, length: 0.16, pitch: A5 / 2, volume: 0.9 },
      { start: 0.14, length: 0.26, pitch: D5 / 2, volume: 1 },
    ],
  },
];

/** Rises at once but without a click, then fades out roundly. */
function swell(time: number, length: number): number {
  if (time < 0 || time > length) return 0;
  const rise = Math.min(time / 0.012, 1);
  return Math.sin((rise * Math.PI) / 2) ** 2 * Math.cos(((time / length) * Math.PI) / 2) ** 2;
}

function draw({ seconds, loudness, notes }: Tone, rate: number): Buffer {
  const samples = Buffer.alloc(Math.round(rate * seconds) * 2);
  for (let at = 0; at < samples.length / 2; at++) {
    const time = at / rate;
    let value = 0;
    for (const { start, length, pitch, volume } of notes) {
      const phase = 2 * Math.PI * pitch * (time - start);
      // A trace of the octave keeps the notes from sounding like a test signal.
      value += volume * swell(time - start, length) * (Math.sin(phase) + 0.12 * Math.sin(2 * phase));
    }
    samples.writeInt16LE(Math.round(value * loudness * 32_767), at * 2);
  }
  return samples;
}

for (const tone of tones) {
  const place = join(import.meta.dirname, '../public', tone.file);
  mkdirSync(dirname(place), { recursive: true });
  if (place.endsWith('.wav')) {
    writeFileSync(place, wavOf(draw(tone, 16_000), 16_000));
  } else {
    const raw = ['-r', '-s', '44.1', '--bitwidth', '16', '--signed', '--little-endian', '-m', 'm'];
    execFileSync('lame', ['--quiet', ...raw, '-b', '64', '-', place], { input: draw(tone, 44_100) });
  }
}
