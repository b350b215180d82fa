/*
 * Draws the search input and keeps no text of its own, so typed letters stay only when the parent
 * passes the new keyword back.
 */
import { Icon } from '../../base/Components/Look/Icon';

interface FavoriteSearchFieldProps {
  keyword: string;
  onChange: (keyword: string) => void;
}

export function FavoriteSearchField({ keyword, onChange }: FavoriteSearchFieldProps) {
  return (
    <label className="zr-search">
      <Icon name="search" size={18} />
      <input
        type="text"
        placeholder="搜索收藏"
        aria-label="搜索收藏"
        value={keyword}
        onChange={(event) => onChange(event.target.value)}
      />
    </label>
  );
}
