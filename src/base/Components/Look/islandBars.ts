export interface Peak {
  /** Place of the peak from the left, 0 to 1. */
  at: number;
  /** Height, 0 to 1. */
  height: number;
  /** How far its slopes reach, as a share of the width. */
  reach: number;
}

/** Fixed scatter, so that an island keeps its outline from one drawing to the next. */
function scatter(index: number): number {
  const value = Math.sin((index + 1) * 12.9898) * 43758.5453;
  return value - Math.floor(value);
}

/**
 * Heights (0 to 1) of the bars of an island: soft peaks, each bar up to 16 % shorter by chance.
 */
export function islandBars(count: number, peaks: Peak[]): number[] {
  return Array.from({ length: count }, (_, index) => {
    const at = count > 1 ? index / (count - 1) : 0.5;
    const outline = Math.max(
      ...peaks.map((peak) => peak.height * Math.exp(-(((at - peak.at) / peak.reach) ** 2))),
    );
    return outline * (1 - 0.16 * scatter(index));
  });
}
