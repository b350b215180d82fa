/*
 * Serves two reads of a running hall; `hallMember` goes first in both and its result is dropped,
 * so only a throw from it keeps a caller from the view.
 */
import type { Routes } from '../../http/server.ts';
import { hallMember } from '../access.ts';
import { contextView, overviewView } from '../views.ts';

type WithNo = { Params: { no: string } };

/** What pages read of a running hall, again and again. */
export const runtimeRoutes: Routes = (api, service) => {
  const { store } = service;

  api.get<WithNo>('/hall/groups/:no/overview', async ({ uid, params: { no } }) => {
    hallMember(store, uid, no);
    return overviewView(service, uid, no);
  });

  api.get<WithNo>('/hall/groups/:no/runtime-context', async ({ uid, params: { no } }) => {
    hallMember(store, uid, no);
    return contextView(service, uid, no);
  });
};
