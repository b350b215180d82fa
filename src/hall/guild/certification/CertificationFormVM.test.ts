/*
 * Plays what happens to a form whose draft has changed on the service since it was opened.
 * saveAfter makes the first save fail with a 409 and lets the form look up the present draft. The
 * tests then check the two ways on: saving again with the new version, or telling the host to
 * reload.
 */
import { expect, test, vi } from 'vitest';
import { HallApiError } from '../../core/api/HallApiError';
import type { GuildCertificationApplication } from '../../core/records/guild';
import { CertificationFormVM, type CertificationRepository } from './CertificationFormVM';

/**
 * The logo is there already, so saving needs no upload.
 */
const draft = (version: string, status = 'UNSUBMITTED') =>
  ({
    ...{ application_id: 'a', version, status, guild_name: '潮汐社' },
    ...{ platform_guild_id: 'cx_1', logo_asset_id: 'logo' },
  }) as GuildCertificationApplication;

/** A form whose draft has changed since: at its first press the service has `now`. */
async function saveAfter(now: GuildCertificationApplication) {
  const conflict = HallApiError.from({ status: 409, msg: '认证资料已更新' });
  const save = vi.fn<CertificationRepository['saveGuildCertificationDraft']>();
  // Only the first save meets the conflict; later ones succeed with version 3.
  save.mockRejectedValueOnce(conflict).mockResolvedValue(draft('3'));
  const repository = {
    saveGuildCertificationDraft: save,
    getMyGuildCertifications: async () => ({ items: [now] }),
  };
  const host = { reload: vi.fn(), onCancel: vi.fn() };
  const vm = new CertificationFormVM(
    draft('1'),
    repository as unknown as CertificationRepository,
    () => host,
  );
  // Differs from the draft's name, so the test can tell whether the typed text outlives the
  // catching up.
  vm.type({ guildName: '潮汐声音社' });
  await vm.save('continue');
  return { vm, save, host };
}

test('a draft that was saved elsewhere is saved at the next press, with what is typed here', async () => {
  const { vm, save } = await saveAfter(draft('2'));
  // Catching up doesn't save by itself: the error stays until the user presses again.
  expect(vm.error).not.toBe('');
  await vm.save('continue');
  expect(vm.error).toBe('');
  expect(save).toHaveBeenLastCalledWith(
    expect.objectContaining({ base_version: '2', guild_name: '潮汐声音社' }),
  );
});

// PENDING is no longer the status the form was opened with, so its version isn't taken over and
// the host reads again.
test('a draft that was handed in elsewhere makes way for its review', async () => {
  const { host } = await saveAfter(draft('2', 'PENDING'));
  expect(host.reload).toHaveBeenCalledOnce();
});
