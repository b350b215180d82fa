/*
 * Checks on a fake clock that late answers and half-typed keywords don't reach the list, and then,
 * without a service, how a row gets its value and its names. The fake service notes each request
 * as "type|keyword" and builds the record's ID from the same two, so a row tells which request
 * brought it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { HallApiClient } from '../../core/api/HallApiClient';
import type { ReportFeedItem, ReportSubmission } from '../../core/records/reports';
import { ReportRecordsVM } from './ReportRecordsVM';
import { reportValueText, submissionRow } from './rows';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('only the rows of the latest filter show, and typing waits for a pause', async () => {
  const asked: string[] = [];
  const repository = {
    getReportSubmissionFeed: async (
      _group: string,
      { statistic_type_id, keyword }: Record<string, string>,
    ) => {
      // Noted before the wait, so the length is 1 for the first request only.
      asked.push(`${statistic_type_id}|${keyword}`);
      // The first page takes longer than all others.
      await new Promise((resolve) => setTimeout(resolve, asked.length === 1 ? 2000 : 10));
      return { items: [{ record_id: `${statistic_type_id}${keyword}` }], next_cursor: 'n', has_more: true };
    },
  };
  const vm = new ReportRecordsVM('g', repository as unknown as HallApiClient);
  const shown = () => vm.feed.map(({ record_id }) => record_id);
  vm.show({ unready: '', isFeed: true, seesAll: true });
  // Chosen while the first page is still on its way: this answer takes 10 ms, the first one 2000.
  vm.chooseType('statistic:b');
  await vi.advanceTimersByTimeAsync(50);
  expect(shown()).toEqual(['b']);
  // The first answer comes in this stretch and must change nothing.
  await vi.advanceTimersByTimeAsync(3000);
  expect(shown()).toEqual(['b']);

  // Each keyword starts the 250 ms anew. After the loop 200 have passed since "xyz", so the list
  // is empty, nothing has been asked and the wait counts as loading.
  for (const keyword of ['x', 'xy', 'xyz']) {
    vm.search(keyword);
    await vi.advanceTimersByTimeAsync(200);
  }
  expect([shown(), vm.loading, vm.hasMore]).toEqual([[], true, false]);
  // The last 50 ms of the pause and the 10 of the answer fit in here.
  await vi.advanceTimersByTimeAsync(100);
  expect(asked).toEqual(['|', 'b|', 'b|xyz']);
  // The fake ignores the cursor, so the second page repeats the row; seeing it twice shows that
  // pages are appended.
  vm.loadMore();
  await vi.advanceTimersByTimeAsync(20);
  expect(shown()).toEqual(['bxyz', 'bxyz']);
});

it.each([
  [{ statistic_method: 'text', value: 'v', text_value: ' t ' }, 't'],
  [{ statistic_method: 'group_sum', value: ' ', raw_value: '6+2' }, '6+2'],
  [{ statistic_method: 'numeric_sum' }, '1'],
  [{ statistic_method: 'numeric_sum', value: 480.5 }, '480.5'],
  [{ statistic_method: 'text', value: 0, text_value: null }, '0'],
  [{ content: 'c' }, 'c'],
  [{}, undefined],
] as const)('%j says %s', (report, text) => {
  expect(reportValueText(report)).toBe(text);
});

it('a row names its members as well as it can', () => {
  const report = {
    member_uids: ['a', 'b', 'c'],
    member_profiles: [{ uid: 'a', display_name: '阿' }],
    status: 'new',
  };
  const names = { types: [], nameOf: (uid: string) => uid.toUpperCase() };
  const row = (changes: object) =>
    submissionRow(
      { record_id: 'r', sort_at: '2026-03-04T12:05:00Z' } as ReportFeedItem,
      { ...report, ...changes } as unknown as ReportSubmission,
      names,
      () => undefined,
    );
  // Only "a" has a profile, so the others go through `nameOf`. 12:05 UTC is 20:05 in Beijing, and
  // a status without a label stays as it is.
  expect(row({})).toMatchObject({
    name: '阿等3人',
    memberNames: ['阿', 'B', 'C'],
    typeID: 'legacy:unknown',
    typeName: '报备统计',
    time: '2026-03-04 20:05',
    status: 'new',
  });
  expect(row({ member_uids: [] }).name).toBe('成员资料暂不可用');
});
