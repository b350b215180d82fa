import type BenzAMRRecorder from 'benz-amr-recorder';

export type AMRClass = typeof BenzAMRRecorder;

/** The codec that records, encodes and plays AMR: half a megabyte, so it is loaded when first used. */
export async function loadAMR(): Promise<AMRClass> {
  return (await import('benz-amr-recorder')).default;
}
