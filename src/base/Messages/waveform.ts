const BAR_WIDTH = 2;
const BAR_STEP = 4;
const MIN_BAR_HEIGHT = 2;

/** The samples of a voice message: one byte each, in Base64. A broken text gives none. */
export function decodeWaveform(base64: string): Uint8Array {
  if (!base64) return new Uint8Array();
  try {
    return Uint8Array.from(atob(base64), (char) => char.charCodeAt(0));
  } catch {
    return new Uint8Array();
  }
}

/** Repeats or leaves out samples until there is one for each bar. */
export function resampleWaveform(samples: ArrayLike<number>, slots: number): number[] {
  const count = samples.length;
  const bars: number[] = [];
  if (count < slots) {
    const step = (slots - count) / count;
    let due = 0;
    for (let i = 0; i < count; i++) {
      due += step;
      bars.push(samples[i]);
      for (; due >= 1; due--) bars.push(samples[i]);
    }
  } else {
    const keep = slots / count;
    let due = keep;
    for (let i = 0; i < count; i++) {
      due += keep;
      if (due < 1) continue;
      bars.push(samples[i]);
      due--;
    }
  }
  return bars;
}

export interface Bar {
  x: number;
  width: number;
  height: number;
}

export function waveformBars(samples: ArrayLike<number>, width: number, height: number): Bar[] {
  const values = resampleWaveform(samples, width / BAR_STEP);
  const loudest = values.reduce((max, value) => Math.max(max, value), 0);
  return values.map((value, i) => ({
    x: i * BAR_STEP,
    width: BAR_WIDTH,
    height: loudest > 0 ? Math.max(MIN_BAR_HEIGHT, (value * height) / loudest) : MIN_BAR_HEIGHT,
  }));
}
