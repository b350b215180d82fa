/*
 * Draws a row with a title and an icon at the right by filling a ListLine. Only with a click
 * handler does it become a button and get the arrow after the icon.
 */
import type { CSSProperties, ReactNode } from 'react';
import { Icon } from '../Look/Icon';
import { ListLine } from './ListLine';

export interface ListItemIconProps {
  title?: ReactNode;
  /** Drawn at the right. */
  icon?: ReactNode;
  style?: CSSProperties;
  onClick?: () => void;
}

export function ListItemIcon({ title, icon, style, onClick }: ListItemIconProps) {
  return (
    <ListLine style={style} onClick={onClick}>
      <span className="zr-list-item-title">{title}</span>
      <span className="zr-list-item-icon">{icon}</span>
      {onClick ? <Icon name="right" size={16} className="zr-list-item-arrow" /> : null}
    </ListLine>
  );
}
