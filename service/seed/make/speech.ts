/*
 * Synthesises a humming voice sample by sample and returns it as a WAV file together with a coarse
 * waveform for display. A sawtooth at the wanted pitch runs through two resonators, whose
 * frequencies change with the syllable, and a loudness curve shapes each syllable. The raw sound
 * is kept as floating point until its peak is known, because both the 16-bit samples and the
 * waveform bars are scaled by that peak. No randomness is involved, so equal arguments give equal
 * sound.
 */
import { wavOf } from './wav.ts';

const RATE = 8_000;

/** Something that sounds like a person humming a sentence: pulses of the voice through the resonances of vowels. */
export function speech(seconds: number, pitch: number): { wav: Buffer; waveform: string } {
  const vowels = [
    [730, 1090],
    [530, 1840],
    [390, 1990],
    [570, 840],
    [440, 1020],
  ];
  const length = seconds * RATE;
  const sound = new Float64Array(length);
  // The last two outputs of both resonators, two slots for each; they carry over from one syllable
  // to the next.
  const memory = [0, 0, 0, 0];
  let phase = 0;
  for (let index = 0; index < length; index += 1) {
    const time = index / RATE;
    const syllable = Math.floor(time / 0.24);
    const inside = (time % 0.24) / 0.24;
    const pause = syllable % 9 === 8;
    // The sine is zero at both ends of a syllable, so the change of vowel falls into silence and
    // doesn't click.
    const loud = pause ? 0 : Math.sin(Math.PI * inside) ** 0.6 * (0.6 + 0.4 * Math.sin(syllable * 2.3) ** 2);
    // The phase is summed up rather than computed from the time, so a changing pitch bends the
    // wave without a jump.
    phase += (pitch * (1 + 0.12 * Math.sin(time * 2.1) + 0.04 * Math.sin(syllable * 5))) / RATE;
    const pulse = 1 - 2 * (phase % 1);
    let sum = 0;
    // Steps of three through five vowels give the order 0, 3, 1, 4, 2 before it repeats.
    for (const [number, frequency] of vowels[(syllable * 3) % vowels.length]!.entries()) {
      const decay = Math.exp((-Math.PI * 110) / RATE);
      const [one, two] = [memory[number * 2]!, memory[number * 2 + 1]!];
      // A two-pole resonator: it rings at `frequency`, and a decay of about 0.958, below 1, keeps
      // it from growing without end.
      const next =
        pulse * 0.1 + 2 * decay * Math.cos((2 * Math.PI * frequency) / RATE) * one - decay ** 2 * two;
      memory[number * 2] = next;
      memory[number * 2 + 1] = one;
      sum += next;
    }
    sound[index] = sum * loud;
  }
  const peak = sound.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
  const samples = Buffer.alloc(length * 2);
  // The loudest sample becomes 22,000, well within the 16-bit limit of 32,767.
  for (const [index, value] of sound.entries())
    samples.writeInt16LE(Math.round((value / peak) * 22_000), index * 2);
  return { wav: wavOf(samples, RATE), waveform: waveformOf(sound, peak) };
}

/** One byte a sample, as voice messages carry it. */
function waveformOf(sound: Float64Array, peak: number): string {
  // Two seconds are 16,000 samples, so a bar covers 400 of them; a remainder after the fortieth
  // bar is left out.
  const step = Math.floor(sound.length / 40);
  const bars = Array.from({ length: 40 }, (_, bar) => {
    let most = 0;
    for (const value of sound.subarray(bar * step, (bar + 1) * step)) most = Math.max(most, Math.abs(value));
    return Math.round((most / peak) * 255);
  });
  return Buffer.from(bars).toString('base64');
}
