/*
 * Checks what HostSettingsVM does when a save is refused with 409 because the schedule no longer
 * exists. Evening is open in the form, the reread brings only morning, and the view has to return
 * to the list.
 */
import { expect, it, vi } from 'vitest';
import type { HallApiClient } from '../core/api/HallApiClient';
import { HallApiError } from '../core/api/HallApiError';
import type { HallGearSchedule } from '../core/records/reports';
import type { HallGroupSettings } from '../core/records/settings';
import { HostSettingsVM } from './HostSettingsVM';

// A refused save reports through one of these two, so no other toast is needed.
vi.mock('../../base/Components/Look/toast', () => ({ toast: { warning: vi.fn(), error: vi.fn() } }));

it('whoever was changing a schedule that is gone finds the list, not another schedule in the form', async () => {
  const schedule = (schedule_id: string, hour: number) =>
    ({
      ...{ schedule_id, gear_type: 'normal', version: '1', host_uids: ['h'], fixed_member_uids: [] },
      ...{ start_minute: hour * 60, end_minute: (hour + 1) * 60 },
    }) as unknown as HallGearSchedule;
  const [morning, evening] = [schedule('morning', 8), schedule('evening', 20)];
  const repository = {
    updateGearSchedule: vi.fn().mockRejectedValue(new HallApiError(409, 'X', '已被删除')),
    getGearSchedules: async () => ({ items: [morning] }),
  };
  const vm = new HostSettingsVM('g', repository as unknown as HallApiClient, () => {});
  vm.schedules = [morning, evening];
  // Just enough rules for the form to pass its checks; otherwise `update` would send nothing.
  vm.settings = {
    queue: { publish_insert: {}, repair_queue: { queue_size: 3 }, other: {} },
  } as unknown as HallGroupSettings;
  vm.open(evening);
  await vm.update();
  // Shows that the form got through its checks and that a 409 isn't sent again.
  expect(repository.updateGearSchedule).toHaveBeenCalledOnce();
  expect(vm.view).toBe('list');
});
