/*
 * Checks that FactRecordsVM gets back to a filled list, both from an hour being corrected and
 * after a history read was refused with 404.
 */
import { expect, it } from 'vitest';
import { HallApiError } from '../../core/api/HallApiError';
import type { DataCenterRecord } from '../../core/records/dataCenter';
import { FactRecordsVM, type FactRepository } from './FactRecordsVM';

it('leads back from an hour and from a refused history to the list', async () => {
  const fact = { record_id: '1', numeric_value: '1' } as DataCenterRecord;
  const repository = {
    getDataCenterRecords: async () => ({ items: [fact], next_cursor: '' }),
    getDataCenterRecordHistory: () => Promise.reject(new HallApiError(404, '', '已删除')),
  } as unknown as FactRepository;
  const vm = new FactRecordsVM(repository, 'g', {});
  vm.correctHour('slot');
  // Taken off the object on purpose: views pass back as a bare callback, so it has to work without
  // its receiver.
  const { back } = vm;
  await back();
  expect([vm.settledSlot, vm.facts.items]).toEqual(['', [fact]]);

  vm.open(fact, 'history');
  await expect.poll(() => vm.error).toBe('已删除');
  await vm.load();
  expect([vm.error, vm.facts.items]).toEqual(['', [fact]]);
});
