import { MessageStatus } from '../../../im/Message';
import { isUnsent, isWrittenAfter } from '../../../im/mergeConversation';
import { OrderFactor } from '../../Service/Const';
import type { MessageWrap } from '../../Service/Model';

/**
 * Sorts rows: those that the service has numbered, with what wasn't sent between them, then what is on its way, then
 * who is typing. Client sequences start at the current time in microseconds, far above any number of the service.
 */
function orderOf(row: MessageWrap, rows: MessageWrap[]): number {
  if (row.messageSeq > 0) return row.messageSeq * OrderFactor;
  if (!isFailed(row)) return row.clientSeq || Number.MAX_SAFE_INTEGER;
  // What others had written before may have come later.
  const before = rows.filter(({ message }) => !isUnsent(message) && isWrittenAfter(row.message, message));
  return Math.max(row.message.writtenAfter, ...before.map(({ messageSeq }) => messageSeq)) * OrderFactor + 1;
}

export const isFailed = ({ status }: MessageWrap) => status === MessageStatus.Fail;

/** All lists as one, in order and without repeats. Earlier lists win, but never over the service's copy. */
export function mergeRows(...lists: MessageWrap[][]): MessageWrap[] {
  const byNo = new Map<string, MessageWrap>();
  for (const row of lists.flat()) {
    const key = row.clientMsgNo || row.messageID;
    const known = byNo.get(key);
    if (!known || (known.messageSeq === 0 && row.messageSeq > 0)) byNo.set(key, row);
  }
  const rows = [...byNo.values()];
  for (const row of rows) row.order = orderOf(row, rows);
  return rows.sort((one, other) => one.order - other.order || one.clientSeq - other.clientSeq);
}

/** The rows with one more, which is nearly always the newest. */
export function addRow(rows: MessageWrap[], row: MessageWrap): MessageWrap[] {
  // With none that failed, all others are numbered and lower, so none of them can be the same message.
  const isNewest = row.messageSeq > 0 && (rows.at(-1)?.messageSeq ?? 0) < row.messageSeq;
  if (!isNewest || rows.some(({ messageSeq }) => messageSeq === 0)) return mergeRows(rows, [row]);
  row.order = row.messageSeq * OrderFactor;
  return [...rows, row];
}
