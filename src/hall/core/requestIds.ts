const COUNTER_LIMIT = 2 ** 24;

function requestIds(): () => string {
  let counter = 0;
  return () => {
    counter = (counter + 1) % COUNTER_LIMIT;
    const time = Date.now().toString(36);
    const random = Math.random().toString(36).slice(2, 12).padEnd(10, '0');
    return `web-${time}-${counter.toString(36).padStart(5, '0')}-${random}`;
  };
}

/** Names one attempt of a write. Whoever repeats the same write sends the same id, and it happens once. */
export const createHallRequestId = requestIds();
/** The same for reports and their pictures, which are counted apart. */
export const createReportRequestId = requestIds();

/** The id of a write that may have to be repeated, with the inputs that it stands for. */
export interface HallRequestAttempt {
  signature: string;
  requestId: string;
}

/** The attempt for these inputs: the given one when it is theirs, else a new one. */
export function attemptFor(attempt: HallRequestAttempt | undefined, signature: string): HallRequestAttempt {
  return attempt?.signature === signature ? attempt : { signature, requestId: createHallRequestId() };
}
