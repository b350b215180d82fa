// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { GuildCertificationApplication } from '../../core/records/guild';
import { emitHallGroupChange } from '../../core/signals';
import type { CertificationRepository } from './CertificationFormVM';
import { CenterVM } from './GuildCertificationCenter';

test('the news of a review arrive, and leave a form open that was opened meanwhile', async () => {
  const refused = { application_id: 'a', status: 'REJECTED' } as GuildCertificationApplication;
  const approved = { application_id: 'b', status: 'APPROVED' } as GuildCertificationApplication;
  const getMyGuildCertifications = vi
    .fn<CertificationRepository['getMyGuildCertifications']>()
    .mockResolvedValueOnce({ items: [refused] })
    .mockResolvedValue({ items: [approved, refused] });
  const repository = { getMyGuilds: async () => ({ items: [] }), getMyGuildCertifications };
  const vm = new CenterVM(repository as unknown as CertificationRepository);
  vm.didMount();
  await vi.waitFor(() => expect(vm.loaded).toBe(true));
  emitHallGroupChange('g', ['guild']);
  vm.edit(refused);
  await vi.waitFor(() => expect(vm.applications).toHaveLength(2));
  expect(vm.editing).toBe(refused);
  vm.didUnMount();
});
