interface Edges {
  top: number;
  bottom: number;
}

/** Rows end between pixels: a row of which less than this shows is out of sight. */
const TOLERANCE = 1;

/** The rows in sight, from the first up to but without `end`. Rows lie one under the other. */
export function rowsInSight(
  count: number,
  edges: (index: number) => Edges,
  view: Edges,
): { first: number; end: number } {
  const first = firstIndex(count, (index) => edges(index).bottom - view.top > TOLERANCE);
  const end = firstIndex(count, (index) => view.bottom - edges(index).top <= TOLERANCE);
  return { first, end: Math.max(first, end) };
}

/** The first index for which this holds, as it does for all after it. */
function firstIndex(count: number, holds: (index: number) => boolean): number {
  let low = 0;
  let high = count;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (holds(middle)) high = middle;
    else low = middle + 1;
  }
  return low;
}
