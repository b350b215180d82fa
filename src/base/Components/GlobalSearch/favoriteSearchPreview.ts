import type { CommonDataSourceAPI } from '../../Service/DataSource/DataSource';
import type { FavoriteHit } from './searchHits';

export interface FavoritePreview {
  items: FavoriteHit[];
  hasMore: boolean;
}

/** The first favourites that match. The search doesn't fail with them: then there are none. */
export async function loadGlobalFavoriteSearchPreview(
  source: Pick<CommonDataSourceAPI, 'getFavorites'>,
  keyword: string,
  limit = 3,
): Promise<FavoritePreview> {
  try {
    // One more than is shown tells whether there are more.
    const reply = await source.getFavorites({ keyword: keyword.trim() || undefined, limit: limit + 1 });
    const { items, has_more } = reply as { items?: unknown; has_more?: boolean };
    const found: FavoriteHit[] = Array.isArray(items) ? items : [];
    return { items: found.slice(0, limit), hasMore: !!has_more || found.length > limit };
  } catch {
    return { items: [], hasMore: false };
  }
}
