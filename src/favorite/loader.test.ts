/*
 * Checks how loadFavorites brings replies into one shape, and when it falls back to the full list.
 */
import { expect, test, vi } from 'vitest';
import { loadFavorites } from './loader';

test('a service without pages gives its whole list; other failures reach the caller', async () => {
  // A number as cursor becomes text, 1 becomes true, and the null in the full list is dropped.
  const source = {
    getFavorites: vi.fn().mockResolvedValueOnce({ items: [{ no: '1' }], next_cursor: 50, has_more: 1 }),
    getFavoritesAll: vi.fn(async () => [{ no: '2' }, null]),
  };
  const load = () => loadFavorites(source, { limit: 50 });
  expect(await load()).toEqual({ items: [{ no: '1' }], nextCursor: '50', hasMore: true });
  source.getFavorites.mockRejectedValueOnce({ status: 405 });
  expect(await load()).toEqual({ items: [{ no: '2' }], nextCursor: '', hasMore: false });
  source.getFavorites.mockRejectedValueOnce({ status: 500 });
  await expect(load()).rejects.toEqual({ status: 500 });
});
