import { CountBadge } from '../Form/CountBadge';
import { Icon, type IconName } from '../Look/Icon';
import './categoryRow.css';

interface CategoryRowProps {
  icon: IconName;
  label: string;
  selected: boolean;
  /** How many are unread. */
  badge?: number;
  onClick: () => void;
}

/** One of the parts into which a page is divided, in the column beside it. */
export function CategoryRow({ icon, label, selected, badge = 0, onClick }: CategoryRowProps) {
  return (
    <button
      type="button"
      className={selected ? 'zr-category is-selected' : 'zr-category'}
      aria-current={selected ? 'page' : undefined}
      onClick={onClick}
    >
      <Icon name={icon} size={22} selected={selected} />
      <span className="zr-category-label">{label}</span>
      {badge > 0 && (
        <span role="img" aria-label={`${badge}条未读`}>
          <CountBadge count={badge} />
        </span>
      )}
    </button>
  );
}
