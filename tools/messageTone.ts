/**
 * Makes the tone of a new message: two short, soft notes, the second a fifth higher. Run
 * `npx tsx tools/messageTone.ts`; needs lame. The file is checked in.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';

const RATE = 44_100;
const SECONDS = 0.5;
const LOUDNESS = 0.28;
const NOTES = [
  { start: 0.02, length: 0.17, pitch: 587.33, volume: 0.8 },
  { start: 0.13, length: 0.32, pitch: 880, volume: 1 },
];

/** Rises at once but without a click, then fades out roundly. */
function swell(time: number, length: number): number {
  if (time < 0 || time > length) return 0;
  const rise = Math.min(time / 0.012, 1);
  return Math.sin((rise * Math.PI) / 2) ** 2 * Math.cos(((time / length) * Math.PI) / 2) ** 2;
}

const samples = Buffer.alloc(Math.round(RATE * SECONDS) * 2);
for (let at = 0; at < samples.length / 2; at++) {
  const time = at / RATE;
  let value = 0;
  for (const { start, length, pitch, volume } of NOTES) {
    const phase = 2 * Math.PI * pitch * (time - start);
    // A trace of the octave keeps the notes from sounding like a test signal.
    value += volume * swell(time - start, length) * (Math.sin(phase) + 0.12 * Math.sin(2 * phase));
  }
  samples.writeInt16LE(Math.round(value * LOUDNESS * 32_767), at * 2);
}

const folder = join(import.meta.dirname, '../public/assets');
mkdirSync(folder, { recursive: true });
const raw = ['-r', '-s', '44.1', '--bitwidth', '16', '--signed', '--little-endian', '-m', 'm'];
execFileSync('lame', ['--quiet', ...raw, '-b', '64', '-', join(folder, 'msg-tip.mp3')], { input: samples });
