/** Asks the favourites to open a hit of the global search. */
export const FAVORITE_SEARCH_OPEN_EVENT = 'zr-favorite:open-search-result';

export interface FavoriteSearchOpen {
  /** The record of the favourite that was clicked; absent for the whole list. */
  item?: unknown;
  keyword: string;
}

export function dispatchFavoriteSearchOpen(detail: FavoriteSearchOpen): void {
  window.dispatchEvent(new CustomEvent(FAVORITE_SEARCH_OPEN_EVENT, { detail }));
}
