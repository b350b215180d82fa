/*
 * Answers how one user sees one chat: chatOf runs first and its result is dropped, then the view
 * is built, and a missing view is refused.
 */
import { chatOf } from '../access.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';
import { channelView } from '../views.ts';

export const channels: Routes = (api, service) => {
  api.get<{ Params: { id: string; type: string } }>('/channels/:id/:type', async ({ uid, params }) => {
    const type = Number(params.type);
    chatOf(service.store, uid, params.id, type);
    const view = channelView(service, uid, params.id, type);
    if (!view) throw new Refusal('找不到该聊天');
    return view;
  });
};
