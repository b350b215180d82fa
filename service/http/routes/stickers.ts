/*
 * Serves the sticker sets: those a person has, the stickers in one, and the store where sets are
 * added. The sets come from the seed and are the same for everybody; stored is only who has which,
 * as one record per person and category.
 */
import { stickerSets } from '../../seed/stickers.ts';
import { Fields } from '../fields.ts';
import { Refusal } from '../Refusal.ts';
import type { Routes } from '../server.ts';

export const stickers: Routes = (api, { store, clock }) => {
  const has = (uid: string, category: string) => !!store.stickers.get(`${uid}|${category}`);

  api.get('/sticker/user/category', async ({ uid }) =>
    stickerSets
      .filter(({ category }) => has(uid, category))
      .map(({ category, cover }) => ({ category, cover })),
  );

  api.get('/sticker/user/sticker', async ({ query }) => {
    const category = new Fields(query).text('category');
    // An unknown category gives an empty list, not a refusal.
    const set = stickerSets.find((one) => one.category === category);
    return {
      list: (set?.stickers ?? []).map(({ path, placeholder }) => ({
        path,
        category,
        placeholder,
        format: 'lottie',
      })),
    };
  });

  api.get('/sticker/store', async ({ uid, query }) => {
    const fields = new Fields(query);
    const size = Math.max(1, fields.int('page_size', 100));
    // Page 2 with a size of 100 covers the sets from 100 to 199; a page past the end is empty.
    const start = (Math.max(1, fields.int('page_index', 1)) - 1) * size;
    return stickerSets.slice(start, start + size).map(({ category, cover, title, desc }) => ({
      category,
      cover,
      title,
      desc,
      status: has(uid, category) ? 1 : 0,
    }));
  });

  api.post<{ Params: { category: string } }>('/sticker/user/:category', async ({ uid, params }) => {
    const { category } = params;
    // Checked first, so that no record is written for a set that doesn't exist.
    if (!stickerSets.some((one) => one.category === category)) throw new Refusal('表情包不存在');
    store.stickers.put(`${uid}|${category}`, { at: clock.now() });
    return {};
  });
};
