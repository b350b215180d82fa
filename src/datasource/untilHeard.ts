export const AGAIN_AFTER_MS = 5000;

/** There was no answer, or none from somebody who had understood. A refusal stays one. */
export function wasUnheard(failure: unknown): boolean {
  const { status = 500 } = failure as { status?: number };
  return status >= 500;
}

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
