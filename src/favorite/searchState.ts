import { Listeners } from '../im/Listeners';

export interface FavoriteSearch {
  category: string;
  keyword: string;
}

const initial: FavoriteSearch = { category: 'all', keyword: '' };
const listeners = new Listeners<[]>();
let current = initial;

/** What both panes of the favourites show: the left one sets it, the right one reads by it. */
export const favoriteSearchState = {
  get: (): FavoriteSearch => current,
  set(changes: Partial<FavoriteSearch>): void {
    current = { ...current, ...changes };
    listeners.tell();
  },
  reset(): void {
    favoriteSearchState.set(initial);
  },
  subscribe: (listener: () => void): (() => void) => listeners.add(listener),
};
