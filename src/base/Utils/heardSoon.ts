import { withinTime } from '../../im/withinTime';

const PATIENCE_MS = 20_000;

/**
 * A line that swallows an answer doesn't say so, and nobody can do anything else while a dialog waits for it. For short
 * requests that may be sent again.
 */
export function heardSoon<Answer>(sent: Promise<Answer>): Promise<Answer> {
  return withinTime(sent, PATIENCE_MS, new Error('网络连接失败，请稍后重试'));
}
