/*
 * Builds the record list from the first page in the tasks answer and then joins later pages to it.
 * Each step returns a new value and leaves the old one untouched, so a refused page loses nothing.
 */
import type { HallMyTasks, HallTaskProgressPage, HallTaskProgressRecord } from '../../core/records/runtime';

/** Records that were read page by page. A page that leads nowhere, or back, is refused. */
export interface RecordPages {
  records: HallTaskProgressRecord[];
  cursor: string;
  hasMore: boolean;
  seen: string[];
}

export function firstPage(tasks: HallMyTasks): RecordPages {
  return {
    records: tasks.progress_records ?? [],
    cursor: tasks.progress_records_next_cursor ?? '',
    hasMore: !!tasks.progress_records_has_more,
    seen: [],
  };
}

export function withPage(pages: RecordPages, page: HallTaskProgressPage, groupNo: string): RecordPages {
  const { items, next_cursor = '', has_more = false } = page;
  // The cursor just used counts as seen, so a page that points to itself is refused as well.
  const seen = [...pages.seen, pages.cursor];
  // A last page may be empty; one that promises more needs items and a new cursor, or loading
  // would go in circles.
  const leadsOn = !has_more || (items.length > 0 && !!next_cursor && !seen.includes(next_cursor));
  if (page.group_no !== groupNo || !leadsOn) {
    throw new Error('记录分页异常，请重试或重新打开我的任务');
  }
  // Records already listed are skipped, as pages can overlap when the list shifts between reads.
  const known = new Set(pages.records.map(({ progress_id }) => progress_id));
  return {
    records: [...pages.records, ...items.filter(({ progress_id }) => !known.has(progress_id))],
    cursor: next_cursor,
    hasMore: has_more,
    seen,
  };
}
