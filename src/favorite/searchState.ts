import { Listeners } from '../im/Listeners';

export interface FavoriteSearch {
  category: string;
  keyword: string;
}

const initial: FavoriteSearch = { category: 'all', keyword: '' };
const listeners = new Listeners<[]>();
let current = initial;
let followers = 0;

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
  /** For the right pane. Returns the way to stop. */
  follow(listener: () => void): () => void {
    followers += 1;
    const stop = listeners.add(listener);
    return () => {
      followers -= 1;
      stop();
    };
  },
  /** The right pane shows what is set here: not after its way back, nor while something else stands there. */
  isFollowed: (): boolean => followers > 0,
};
