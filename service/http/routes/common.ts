import type { Routes } from '../server.ts';

/** Seconds within which a sender may take a message back. */
export const REVOKE_SECONDS = 120;

export const common: Routes = (api) => {
  api.get('/common/appconfig', { config: { open: true } }, async () => ({ revoke_second: REVOKE_SECONDS }));
  // The page that this service delivers is always the newest one.
  api.get('/common/appversion/web/:version', async () => ({ app_version: '', update_desc: '' }));
};
