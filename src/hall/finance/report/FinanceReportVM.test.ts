/*
 * Runs the view model on a HallApiClient with a fake `get`, and checks that the chosen days,
 * comparison and cycles arrive in the request's parameters.
 */
import { expect, it, vi } from 'vitest';
import { HallApiClient } from '../../core/api/HallApiClient';
import type { HallHttpClient } from '../../core/api/HallRequests';
import { FinanceReportVM } from './FinanceReportVM';

it('asks for the cycles and days that were chosen', async () => {
  const asked: unknown[] = [];
  const get = async (path: string, { param }: { param: unknown }) => {
    if (path === 'hall/data-center/groups') return { items: [{ group_no: 'g1' }] };
    asked.push(param);
    // This promise stays pending, so no report arrives while the filters change.
    return new Promise(() => {});
  };
  const vm = new FinanceReportVM(new HallApiClient({ get } as unknown as HallHttpClient));
  vm.didMount();
  // Before the halls are known no hall is chosen, and a change would ask nothing.
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  vm.change({ startDate: '2026-03-01', endDate: '2026-03-08' });
  vm.change({ comparison: 'custom', compareStartDate: '2026-02-01', compareEndDate: '2026-02-08' });
  vm.toggleCycle('daily');
  vm.toggleCycle('monthly');
  // The cycles are joined in the order they were toggled.
  expect(asked.at(-1)).toMatchObject({
    ...{ group_nos: 'g1', start_date: '2026-03-01', end_date: '2026-03-08', cycles: 'daily,monthly' },
    ...{ comparison: 'custom', compare_start_date: '2026-02-01', compare_end_date: '2026-02-08' },
  });
  vm.didUnMount();
});
