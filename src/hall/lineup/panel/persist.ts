import { HallApiError } from '../../core/api/HallApiError';

/** How often a write that somebody else was quicker than is sent again, and the longest wait before that. */
const MOST_REPEATS = 5;
const LONGEST_WAIT_MS = 500;

/** Told when nothing but another change of the list stood in the way. */
export const OVERTAKEN = '麦序刚刚有变化，请再试一次';

/** A write to the lineup that may have to be tried more than once. */
export interface Attempts<Answer> {
  /** Called for each attempt: it names the list as it is then. */
  send(): Promise<Answer>;
  /** Why the list as it is now no longer allows it; "" when it does. Without this there is one attempt only. */
  refusal?(): string;
  /** Whose place is taken, if anybody's. */
  putsOut?(): string | undefined;
  /** The list on screen isn't enough to judge by. */
  readFirst?: boolean;
}

export type Outcome<Answer> =
  { answer: Answer; refusal?: undefined } | { answer?: undefined; refusal: string };

/**
 * A write is based on one state of the list, and everybody presses in the second in which sign-up opens. Whoever was
 * beaten to it looks at the new list, and tries again if the press still makes sense there. `readAnew` resolves with
 * whether anybody still waits. Rejects with any failure that isn't such a conflict.
 */
export async function persist<Answer>(
  { send, refusal, putsOut, readFirst = false }: Attempts<Answer>,
  readAnew: () => Promise<boolean>,
): Promise<Outcome<Answer>> {
  let out: string | undefined;
  for (let repeats = 0; ; repeats += 1) {
    if (repeats || readFirst) {
      const reason = (await readAnew()) ? refusal?.() : OVERTAKEN;
      if (reason) return { refusal: reason };
    }
    const outNow = putsOut?.();
    if (!repeats) out = outNow;
    // Nobody agreed to take the place of somebody else than at first.
    else if (outNow && outNow !== out) return { refusal: OVERTAKEN };
    try {
      return { answer: await send() };
    } catch (failure) {
      if (!refusal || HallApiError.from(failure).status !== 409) throw failure;
      if (repeats === MOST_REPEATS) {
        await readAnew();
        return { refusal: OVERTAKEN };
      }
      await new Promise((resolve) => setTimeout(resolve, Math.random() * LONGEST_WAIT_MS));
    }
  }
}
