/*
 * Runs the view model against a stub client that records each request and never answers, so the
 * outcome rests on the requests alone.
 */
import { expect, it } from 'vitest';
import { HallApiClient } from '../../core/api/HallApiClient';
import type { HallHttpClient } from '../../core/api/HallRequests';
import type { DataCenterGroup } from '../../core/records/dataCenter';
import { DataCenterVM } from './DataCenterVM';

it('asks for the hosts, days and names that were chosen, in the table as in the sums above it', () => {
  const asked: [path: string, param: unknown][] = [];
  const get = (path: string, { param }: { param: unknown }) => {
    asked.push([path, param]);
    return new Promise(() => {});
  };
  const client = new HallApiClient({ get } as unknown as HallHttpClient);
  const vm = new DataCenterVM({ group_no: 'g1' } as DataCenterGroup, 'all', client);
  const days = { startDate: '2026-03-01', endDate: '2026-03-02', startTime: '00:00', endTime: '23:59' };
  vm.applyRange({ ...days, preset: 'custom' });
  vm.type('小满');
  vm.applySearch();
  vm.applyHosts(['u1', 'u2']);
  const chosen = { host_uids: 'u1,u2', keyword: '小满', scope: 'all' };
  // Beijing is eight hours ahead of UTC, so 00:00 on 1 March is 16:00 on 28 February. The last
  // minute counts in full: 23:59 on 2 March ends at 16:00 UTC.
  const range = { start_at: '2026-02-28T16:00:00.000Z', end_at: '2026-03-02T16:00:00.000Z' };
  // Each apply asks for the table first, then for the sums; typing asks for nothing.
  expect(asked.slice(-2)).toEqual([
    ['hall/data-center/groups/g1/daily-details', expect.objectContaining({ ...chosen, ...range })],
    ['hall/data-center/groups/g1/summaries', expect.objectContaining({ ...chosen, ...range })],
  ]);
});
