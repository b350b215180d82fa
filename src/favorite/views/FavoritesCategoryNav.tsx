/*
 * Shows the search field and the categories, reads the current choice from the shared search state
 * and writes each change back to it.
 */
import { useSyncExternalStore } from 'react';
import { CategoryRow } from '../../base/Components/List/CategoryRow';
import { FAVORITE_CATEGORIES } from '../records';
import { type FavoriteSearch, favoriteSearchState } from '../searchState';
import { FavoriteSearchField } from './FavoriteSearchField';

/** The left pane of the favourites: what to show. `onShow` brings the right pane. */
export function FavoritesCategoryNav({ onShow }: { onShow: () => void }) {
  const change = (changes: Partial<FavoriteSearch>) => {
    favoriteSearchState.set(changes);
    // Comes after the change, so a right pane opened by onShow already finds the new choice. With
    // a follower present, telling the listeners is enough.
    if (!favoriteSearchState.isFollowed()) onShow();
  };
  const { category, keyword } = useSyncExternalStore(favoriteSearchState.subscribe, favoriteSearchState.get);
  return (
    <nav aria-label="收藏分类">
      <div className="zr-pane-bar">
        <FavoriteSearchField keyword={keyword} onChange={(keyword) => change({ keyword })} />
      </div>
      {FAVORITE_CATEGORIES.map(({ id, label, icon }) => (
        <CategoryRow
          key={id}
          icon={icon}
          label={label}
          selected={id === category}
          onClick={() => change({ category: id })}
        />
      ))}
    </nav>
  );
}
