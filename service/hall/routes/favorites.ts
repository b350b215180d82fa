/*
 * Keeps each user's favorite hall groups in the store, under a key of user and group. The list
 * leaves out groups the user is no longer in, but their entries stay and show again after a
 * return.
 */
import { groupOf } from '../../http/access.ts';
import type { Routes } from '../../http/server.ts';

type WithNo = { Params: { no: string } };

/** The hall groups that users act on together. */
export const favoriteRoutes: Routes = (api, { store, clock }) => {
  const hallView = (groupNo: string, at: number) => ({
    group_no: groupNo,
    name: store.groups.get(groupNo)?.name ?? '',
    avatar: `groups/${encodeURIComponent(groupNo)}/avatar`,
    favorited_at: new Date(at).toISOString(),
  });

  api.get('/hall/favorite-groups', async ({ uid }) => ({
    items: [...store.hallFavorites.values()]
      .filter((one) => one.uid === uid && store.member(one.group_no, uid))
      .sort((a, b) => b.at - a.at)
      .map((one) => hallView(one.group_no, one.at)),
  }));

  api.put<WithNo>('/hall/favorite-groups/:no', async ({ uid, params }) => {
    groupOf(store, uid, params.no);
    const at = clock.now();
    // Adding a favorite again replaces its entry, and the new time moves it to the front.
    store.hallFavorites.put(`${uid}|${params.no}`, { uid, group_no: params.no, at });
    return hallView(params.no, at);
  });

  api.delete<WithNo>('/hall/favorite-groups/:no', async ({ uid, params }) => {
    store.hallFavorites.delete(`${uid}|${params.no}`);
    return {};
  });
};
