import { Fields } from '../fields.ts';
import type { Routes } from '../server.ts';
import { personView } from '../views.ts';

/** A user's friends and whom they have blacklisted, as pages keep them up to date. */
export const contacts: Routes = (api, service) => {
  const { store } = service;

  /**
   * What has changed since a version, in ascending order, since pages go on from the last one. Whoever is no
   * contact any more comes once again, but not in a sync from the start.
   */
  api.get('/friend/sync', async ({ uid, query }) => {
    const fields = new Fields(query);
    const since = fields.int('version', 0);
    const keyword = fields.text('keyword', '').trim().toLowerCase();
    return [...store.relationsOf(uid)]
      .filter(({ friend, black, is_deleted }) => friend || black || (since && is_deleted))
      .filter(({ version }) => version > since)
      .sort((a, b) => a.version - b.version)
      .map(({ other, friend, black, version }) => ({
        ...personView(service, uid, other)!,
        vercode: friend ? store.users.get(other)!.vercode : '',
        is_deleted: friend || black ? 0 : 1,
        version,
      }))
      .filter(({ name, remark }) => !keyword || `${name}\n${remark}`.toLowerCase().includes(keyword));
  });
};
