import { wasUnheard } from '../base/Utils/Failure';

export const AGAIN_AFTER_MS = 5000;

/** Repeats a report until the service has heard it. */
export async function untilHeard(report: () => Promise<unknown>): Promise<unknown> {
  for (;;) {
    try {
      return await report();
    } catch (failure) {
      if (!wasUnheard(failure)) throw failure;
    }
    await new Promise((resolve) => setTimeout(resolve, AGAIN_AFTER_MS));
  }
}
