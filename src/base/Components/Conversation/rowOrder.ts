import { type Message, MessageStatus } from '../../../im/Message';
import { OrderFactor } from '../../Service/Const';
import type { MessageWrap } from '../../Service/Model';

/**
 * Sorts rows: those that the service has numbered, with what it refused between them, then what is on its way, then
 * who is typing. Client sequences start at the current time in microseconds, far above any number of the service.
 */
export function orderOf({ message }: { message: Message }): number {
  const { messageSeq, clientSeq, status, refusedAfter } = message;
  if (messageSeq > 0) return messageSeq * OrderFactor;
  if (status === MessageStatus.Fail && refusedAfter > 0) return refusedAfter * OrderFactor + 1;
  return clientSeq || Number.MAX_SAFE_INTEGER;
}

/** All lists as one, in order and without repeats. Earlier lists win, but never over the service's copy. */
export function mergeRows(...lists: MessageWrap[][]): MessageWrap[] {
  const rows = new Map<string, MessageWrap>();
  for (const row of lists.flat()) {
    const key = row.clientMsgNo || row.messageID;
    const known = rows.get(key);
    if (known && (known.messageSeq > 0 || row.messageSeq === 0)) continue;
    rows.set(key, row);
    row.order = orderOf(row);
  }
  return [...rows.values()].sort((one, other) => one.order - other.order || one.clientSeq - other.clientSeq);
}

/** The rows with one more, which is nearly always the newest. */
export function addRow(rows: MessageWrap[], row: MessageWrap): MessageWrap[] {
  row.order = orderOf(row);
  // Then all others are lower, and numbered or refused, so none of them can be the same message.
  const isNewest = row.messageSeq > 0 && (rows.at(-1)?.order ?? 0) < row.order;
  return isNewest ? [...rows, row] : mergeRows(rows, [row]);
}
