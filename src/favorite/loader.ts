/*
 * Reads favourites and brings loosely shaped replies into one form. A page is asked for first, and
 * the full list only when the service turns out to have no pages.
 */
import type { CommonDataSourceAPI, FavoritesQuery } from '../base/Service/DataSource/DataSource';
import { flagOf, isRecord, recordOf, recordsOf, textOf } from '../base/Utils/jsonValues';
import type { FavoriteRecord } from './records';

export interface FavoriteList {
  items: FavoriteRecord[];
  /** Empty at the end. */
  nextCursor: string;
  hasMore: boolean;
}

/** One page of favourites. A service without pages gives all of them, whatever the question was. */
export async function loadFavorites(
  source: Pick<CommonDataSourceAPI, 'getFavorites' | 'getFavoritesAll'>,
  query: FavoritesQuery,
): Promise<FavoriteList> {
  try {
    const reply = await source.getFavorites(query);
    const { next_cursor, has_more } = recordOf(reply);
    return { items: itemsOf(reply), nextCursor: textOf(next_cursor), hasMore: flagOf(has_more) };
  } catch (failure) {
    // Just 404 and 405 mean that pages aren't offered. Other failures, such as a 500, go to the
    // caller instead of causing a second request.
    if (!isRecord(failure) || (failure.status !== 404 && failure.status !== 405)) throw failure;
  }
  return { items: await loadAllFavorites(source), nextCursor: '', hasMore: false };
}

export async function loadAllFavorites(
  source: Pick<CommonDataSourceAPI, 'getFavoritesAll'>,
): Promise<FavoriteRecord[]> {
  return itemsOf(await source.getFavoritesAll());
}

function itemsOf(reply: unknown): FavoriteRecord[] {
  // Takes a bare array as well as an object with items.
  return recordsOf(Array.isArray(reply) ? reply : recordOf(reply).items);
}
