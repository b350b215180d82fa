// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { Contacts } from '../base/Service/DataSource/DataSource';
import { hasUnsent } from '../base/Service/unsent';
import { ZRApp } from '../base/Service/ZRApp';
import { PAGE_SIZE, sharedMomentsRepository } from './api/MomentsRepository';
import { normalizeMoment } from './model/records';
import { TimelineVM } from './TimelineVM';

// With `spy` the real functions keep running, and a single answer of `hasUnsent` can still be
// replaced below.
vi.mock('../base/Service/unsent', { spy: true });

test('whatever is deleted, no other moment is passed over', async () => {
  const all = Array.from({ length: 70 }, (_, index) => ({
    ...normalizeMoment({}),
    momentNo: String(index),
  }));
  // Pages are cut from what is left at the time of the request, so a deletion moves all later
  // moments up.
  vi.spyOn(sharedMomentsRepository, 'list').mockImplementation(async ({ pageIndex }) => {
    const end = pageIndex * PAGE_SIZE;
    return { items: all.slice(end - PAGE_SIZE, end), pageIndex, hasMore: end <= all.length };
  });
  const vm = new TimelineVM('friend');
  // Deletes on both sides, since `vm.remove` changes only the list that is shown.
  const remove = (momentNo: string) => {
    all.splice(
      all.findIndex((one) => one.momentNo === momentNo),
      1,
    );
    vm.remove(momentNo);
  };
  await vm.load();
  // The list is now shorter than the pages read so far, which makes `loadMore` read the last page
  // again before the next one.
  remove('3');
  remove('7');
  await vm.loadMore();
  remove('30');
  while (vm.timeline.hasMore) await vm.loadMore();
  expect(vm.items.map(({ momentNo }) => momentNo)).toEqual(all.map(({ momentNo }) => momentNo));

  // Far down a comment is being written.
  vi.mocked(hasUnsent).mockReturnValueOnce(true);
  await vm.load();
  expect(vm.items).toHaveLength(all.length);
  // The one mocked answer is used up, so this load replaces the older pages with the first.
  await vm.retry();
  expect(vm.items).toHaveLength(PAGE_SIZE);
});

test('with a friendship the moments of the other one go', async () => {
  const items = ['me', 'friend', 'former'].map((publisher) => ({
    ...normalizeMoment({}),
    momentNo: publisher,
    publisher,
  }));
  vi.spyOn(sharedMomentsRepository, 'list').mockResolvedValue({ items, pageIndex: 1, hasMore: false });
  const vm = new TimelineVM('');
  vm.didMount();
  await vi.waitFor(() => expect(vm.items).toHaveLength(3));
  const contact = (uid: string, follow: number) => Object.assign(new Contacts(), { uid, follow });
  // 'me' is no contact at all and stays: only contacts who aren't friends are removed.
  ZRApp.dataSource.contactsList = [contact('friend', 1), contact('former', 0)];
  ZRApp.dataSource.notifyContactsChange();
  expect(vm.items.map(({ publisher }) => publisher)).toEqual(['me', 'friend']);
  // Stops listening to the shared contacts and channels.
  vm.didUnMount();
});
