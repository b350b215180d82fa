/** Asks the hall tools to act on several groups at once. */
export const HALL_BATCH_ACTION_EVENT = 'zr-hall:batch-action';
/** Asks the favourites to open a hit of the global search. */
export const FAVORITE_SEARCH_OPEN_EVENT = 'zr-favorite:open-search-result';

export interface HallBatchAction {
  action: 'batch-queue' | 'batch-away' | 'batch-report';
  targets: { groupNo: string; name: string; avatar: string }[];
}

export interface FavoriteSearchOpen {
  /** The record of the favourite that was clicked; absent for the whole list. */
  item?: unknown;
  keyword: string;
}

export function dispatchHallBatchAction(detail: HallBatchAction): void {
  window.dispatchEvent(new CustomEvent(HALL_BATCH_ACTION_EVENT, { detail }));
}

export function dispatchFavoriteSearchOpen(detail: FavoriteSearchOpen): void {
  window.dispatchEvent(new CustomEvent(FAVORITE_SEARCH_OPEN_EVENT, { detail }));
}
