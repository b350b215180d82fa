const PORTION_MS = 20;

let began = 0;
let next: Promise<void> | undefined;

/**
 * Called again and again by work that takes long, and waited for: after 20 ms everybody else has their turn.
 * All such work shares these 20 ms, so that several searches hold nobody up for longer than one.
 */
export function takeTurns(): Promise<void> | undefined {
  if (performance.now() - began < PORTION_MS) return undefined;
  next ??= new Promise((resolve) => {
    setImmediate(() => {
      began = performance.now();
      next = undefined;
      resolve();
    });
  });
  return next;
}

/** For a piece of work of which many may wait at once: only some come at a time. */
export async function inTurn<T>(work: () => T): Promise<T> {
  for (let turn = takeTurns(); turn; turn = takeTurns()) await turn;
  return work();
}
