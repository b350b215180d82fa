/*
 * Draws one found favourite as a button with a star, a title and a source line, both texts being
 * derived from the hit by helpers.
 */
import { Icon } from '../Look/Icon';
import { type FavoriteHit, favoriteSearchTitle, favoriteSource } from './searchHits';

interface FavoriteItemProps {
  item: FavoriteHit;
  onClick: () => void;
}

/**
 * Takes no keyword, unlike the row of a channel, so its texts depend on the hit alone.
 */
export function FavoriteItem({ item, onClick }: FavoriteItemProps) {
  return (
    <button type="button" className="zr-globalsearch-item" onClick={onClick}>
      <span className="zr-globalsearch-icon">
        <Icon name="star" />
      </span>
      <span className="zr-globalsearch-item-text">
        <span className="zr-globalsearch-item-name">{favoriteSearchTitle(item)}</span>
        <span className="zr-globalsearch-item-digest">{favoriteSource(item)}</span>
      </span>
    </button>
  );
}
