/*
 * Pins down how a leave is picked from the overview and how its deadline is timed and worded.
 * Partial records go through the resolver, and fixed clock readings are passed in, so results
 * don't hang on when the tests run.
 */
import { expect, it } from 'vitest';
import type { HallRuntimeOverview } from '../records/runtime';
import { awayRemainingSeconds, chineseOrdinal, overdueCheckDelay, resolveActiveAway } from './away';

const leave = {
  status: 'active',
  source: 'away',
  resource_id: 'l',
  uid: 'u',
  leave_ordinal: 2,
  version: '1',
};
const away = { away_id: 'a', status: 'overdue' };
const report = { status: 'active', report_id: 'r', report_no: '7', reported_at: '', version: '3' };

// The order of precedence is active_leave, active_away, active_report; a closed leave falls
// through to the next, while a report counts only when active, not overdue.
it.each([
  [{ active_leave: leave, active_away: away }, 'away l active'],
  [{ active_leave: { ...leave, source: 'legacy_report' } }, 'legacy-report l active'],
  [{ active_leave: { ...leave, status: 'returned' }, active_away: away }, 'away a overdue'],
  [{ active_report: report }, 'legacy-report r active'],
  [{ active_report: { ...report, status: 'overdue' } }, undefined],
  [null, undefined],
])('case %#: a leave is found in whichever form it is told', (overview, expected) => {
  const found = resolveActiveAway(overview as unknown as HallRuntimeOverview);
  expect(found && `${found.source} ${found.session.away_id} ${found.session.status}`).toBe(expected);
});

const at = (seconds: number) => new Date(seconds * 1000).toISOString();

it('time runs by the service’s clock, whatever the local one shows', () => {
  const received = 5_000_000;
  expect(awayRemainingSeconds(at(160), at(100), received, received)).toBe(60);
  // 500 ms are left, and rounding up shows 1, so 0 appears only once the deadline is reached.
  expect(awayRemainingSeconds(at(160), at(100), received, received + 59_500)).toBe(1);
  expect(awayRemainingSeconds(at(160), at(100), received, received + 61_000)).toBe(0);
  expect(awayRemainingSeconds(at(160), at(100), null, received)).toBe(60);
  // An empty deadline parses to NaN, which ends as 0.
  expect(awayRemainingSeconds('', at(100), received)).toBe(0);
});

it('asks right after the deadline, but not again and again when the answer is slow to change', () => {
  expect(overdueCheckDelay(at(160), at(100), 1000, 1000)).toBe(60_250);
  // 98 s have passed locally, so the wait is negative and clamped to 0.
  expect(overdueCheckDelay(at(160), at(100), 1000, 99_000)).toBe(0);
  expect(overdueCheckDelay(at(160), at(160), 1000, 1000)).toBe(1000);
  // Thirty days exceed what a 32-bit timer delay holds, hence the cap.
  expect(overdueCheckDelay(at(30 * 86_400), at(0), 1000, 1000)).toBe(2_147_000_000);
  expect(overdueCheckDelay('soon', at(0), 1000)).toBeUndefined();
});

it('counts leaves in words', () => {
  expect([0, -3, Number.NaN, 1, 10, 15, 20, 21, 99, 120].map(chineseOrdinal).join(' ')).toBe(
    '一 一 一 一 十 十五 二十 二十一 九十九 120',
  );
});
