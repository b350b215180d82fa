import { requestIds } from '../../base/Utils/requestIds';

/** Names one attempt of a write. Whoever repeats the same write sends the same id, and it happens once. */
export const createHallRequestId = requestIds('web');
/** The same for reports and their pictures, which are counted apart. */
export const createReportRequestId = requestIds('web');

/** The id of a write that may have to be repeated, with the inputs that it stands for. */
export interface HallRequestAttempt {
  signature: string;
  requestId: string;
}

/** The attempt for these inputs: the given one when it is theirs, else a new one. */
export function attemptFor(attempt: HallRequestAttempt | undefined, signature: string): HallRequestAttempt {
  return attempt?.signature === signature ? attempt : { signature, requestId: createHallRequestId() };
}
