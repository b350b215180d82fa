/** Something that was measured, and how high it may be. */
export interface Figure {
  name: string;
  value: number;
  limit: number;
  /** Such as "ms"; what is only counted has none. */
  unit?: string;
  /** What the number is made of. */
  note?: string;
}

/** Prints the figures below one another; false when one of them is over its limit. */
export function report(title: string, figures: Figure[]): boolean {
  const width = Math.max(...figures.map(({ name }) => name.length));
  console.log(`\n${title}`);
  for (const { name, value, limit, unit, note } of figures) {
    const [found, most] = [value, limit].map((number) => `${short(number)}${unit ? ` ${unit}` : ''}`);
    const verdict = value > limit ? 'OVER' : 'ok  ';
    console.log(
      `  ${verdict} ${name.padEnd(width)} ${found!.padStart(8)}   at most ${most}${note ? ` (${note})` : ''}`,
    );
  }
  return figures.every(({ value, limit }) => value <= limit);
}

export function short(value: number): string {
  return Number.isInteger(value) ? String(value) : value.toFixed(Math.abs(value) < 10 ? 2 : 0);
}

export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  const middle = (sorted.length - 1) / 2;
  return (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2;
}
