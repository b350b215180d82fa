import { answeredInTime } from './answeredInTime';
import { HallApiError } from './api/HallApiError';
import { createHallRequestId } from './requestIds';

/** The waits before a write that got no answer is sent again. */
const PAUSES_MS = [500, 2000];

/**
 * Sends a write, and the very same one again under its id while nobody says what became of it: the service carries it
 * out once. So nobody hears that something has failed which was done, only because the line broke for a moment.
 */
export async function untilAnswered<Answer>(
  send: (requestId: string) => Promise<Answer>,
  requestId = createHallRequestId(),
): Promise<Answer> {
  for (const pause of PAUSES_MS) {
    try {
      return await answeredInTime(send(requestId));
    } catch (failure) {
      const { isUnanswered, status } = HallApiError.from(failure);
      if (!isUnanswered && status < 500) throw failure;
    }
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
  return answeredInTime(send(requestId));
}
