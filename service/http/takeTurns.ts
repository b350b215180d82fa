const PORTION_MS = 20;

let began = 0;
/** By person: whoever asks for much waits behind themselves, and for others only once each. */
const waiting = new Map<string, (() => void)[]>();

/** Called again and again by work that takes long, and waited for: after 20 ms everybody else has their turn. */
export function takeTurns(uid: string): Promise<void> | undefined {
  return performance.now() - began < PORTION_MS ? undefined : nextTurn(uid);
}

export function nextTurn(uid: string): Promise<void> {
  if (!waiting.size) setImmediate(giveTurn);
  const own = waiting.get(uid) ?? [];
  waiting.set(uid, own);
  return new Promise((resolve) => own.push(resolve));
}

function giveTurn(): void {
  const [uid, own] = waiting.entries().next().value!;
  const turn = own.shift()!;
  // Whoever has had theirs stands last.
  waiting.delete(uid);
  if (own.length) waiting.set(uid, own);
  if (waiting.size) setImmediate(giveTurn);
  began = performance.now();
  turn();
}
