import type { ReactNode } from 'react';
import { assetURL } from '../../Utils/assetURL';
import { CountBadge } from './CountBadge';
import './form.css';

export interface IconListItemProps {
  /** An image address, or a drawing. */
  icon?: ReactNode;
  title?: ReactNode;
  backgroudColor?: string;
  /** A count shown when above 0. */
  badge?: number;
  onClick?: () => void;
}

/** A header row of the contacts list. */
export function IconListItem({ icon, title, backgroudColor, badge, onClick }: IconListItemProps) {
  return (
    <button type="button" className="zr-iconlistitem" onClick={() => onClick?.()}>
      <span className="zr-iconlistitem-icon" style={{ backgroundColor: backgroudColor }}>
        {typeof icon === 'string' ? <img src={assetURL(icon)} alt="" /> : icon}
      </span>
      <span className="zr-iconlistitem-title">{title}</span>
      <CountBadge count={badge} />
    </button>
  );
}
