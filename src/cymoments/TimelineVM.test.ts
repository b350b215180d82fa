// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { PAGE_SIZE, sharedMomentsRepository } from './api/MomentsRepository';
import { normalizeMoment } from './model/records';
import { TimelineVM } from './TimelineVM';

test('whatever is deleted, no other moment is passed over', async () => {
  const all = Array.from({ length: 70 }, (_, index) => ({
    ...normalizeMoment({}),
    momentNo: String(index),
  }));
  vi.spyOn(sharedMomentsRepository, 'list').mockImplementation(async ({ pageIndex }) => {
    const end = pageIndex * PAGE_SIZE;
    return { items: all.slice(end - PAGE_SIZE, end), pageIndex, hasMore: end <= all.length };
  });
  const vm = new TimelineVM('friend');
  const remove = (momentNo: string) => {
    all.splice(
      all.findIndex((one) => one.momentNo === momentNo),
      1,
    );
    vm.remove(momentNo);
  };
  await vm.load();
  remove('3');
  remove('7');
  await vm.loadMore();
  remove('30');
  while (vm.timeline.hasMore) await vm.loadMore();
  expect(vm.items.map(({ momentNo }) => momentNo)).toEqual(all.map(({ momentNo }) => momentNo));
});
