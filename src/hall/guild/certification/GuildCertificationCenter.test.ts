// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { GuildCertificationApplication } from '../../core/records/guild';
import { emitHallGroupChange } from '../../core/signals';
import type { CertificationRepository } from './CertificationFormVM';
import { CenterVM } from './GuildCertificationCenter';

/**
 * Only the two fields that the view model reads in these tests are given; the cast stands in for
 * the rest of the record.
 */
const application = (application_id: string, status: string) =>
  ({ application_id, status }) as GuildCertificationApplication;

/** The centre of somebody whose applications are `before`, and `after` once a review has ended. */
async function openCenter(
  before: GuildCertificationApplication[],
  after: GuildCertificationApplication[],
): Promise<CenterVM> {
  // The first read, started by didMount, gets `before`; each later one gets `after`. An answer
  // that holds `after` therefore proves that the refresh has come through.
  const getMyGuildCertifications = vi
    .fn<CertificationRepository['getMyGuildCertifications']>()
    .mockResolvedValueOnce({ items: before })
    .mockResolvedValue({ items: after });
  const repository = { getMyGuilds: async () => ({ items: [] }), getMyGuildCertifications };
  const vm = new CenterVM(repository as unknown as CertificationRepository);
  vm.didMount();
  await vi.waitFor(() => expect(vm.loaded).toBe(true));
  return vm;
}

test('the news of a review arrive, and leave a form open that was opened meanwhile', async () => {
  const refused = application('a', 'REJECTED');
  const vm = await openCenter([refused], [application('b', 'APPROVED'), refused]);
  // The signal starts the refresh at once, but its answer arrives later, so the edit on the next
  // line falls in between. Had the answer gone through `take`, it would have set `editing` to
  // undefined, as the list is not empty.
  emitHallGroupChange('g', ['guild']);
  vm.edit(refused);
  await vi.waitFor(() => expect(vm.applications).toHaveLength(2));
  expect(vm.editing).toBe(refused);
  vm.didUnMount();
});

test('an application that is being read tells the outcome of its review', async () => {
  const pending = application('a', 'PENDING');
  const vm = await openCenter([pending], [application('a', 'APPROVED')]);
  // The details hold the old record under id "a". The refresh finds the same id with its new
  // status and puts that record in its place.
  vm.show({ kind: 'certification', application: pending });
  emitHallGroupChange('g', ['guild']);
  await vi.waitFor(() => expect(vm.details?.application?.status).toBe('APPROVED'));
  vm.didUnMount();
});
