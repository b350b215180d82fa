/*
 * Draws one contacts header item as a button whose icon, title, count and click handler all come
 * from that item; the arrow at the end is the same for each.
 */
import { CountBadge } from '../../base/Components/Form/CountBadge';
import { Icon } from '../../base/Components/Look/Icon';
import type { ContactsHeaderItem } from '../../base/Service/contributions';

/** The way to one of the contacts' own pages. */
export function CategoryButton({ title, icon, badge, onClick }: ContactsHeaderItem) {
  return (
    <button type="button" className="zr-contacts-category" onClick={onClick}>
      <span className="zr-contacts-category-icon">{icon}</span>
      <span className="zr-contacts-category-title">{title}</span>
      <CountBadge count={badge} />
      <Icon name="right" size={16} className="zr-contacts-category-arrow" />
    </button>
  );
}
