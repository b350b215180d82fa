import { withinTime } from '../../im/withinTime';
import { HallApiError, hallStatusMessage } from './api/HallApiError';
import { HallErrorCode } from './records/common';

const PATIENCE_MS = 15_000;

/**
 * A line that swallows what is sent doesn't say so, and a browser waits for its answer for ever. After a while there is
 * none: the result rejects as any request without an answer does. For short requests that may be sent again.
 */
export function answeredInTime<Answer>(sent: Promise<Answer>): Promise<Answer> {
  return withinTime(
    sent,
    PATIENCE_MS,
    new HallApiError(0, HallErrorCode.requestFailed, hallStatusMessage(0)),
  );
}
