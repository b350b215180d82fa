import type { CSSProperties, ReactNode } from 'react';
import { Icon } from '../Look/Icon';
import { ListLine } from './ListLine';

export interface ListItemProps {
  title?: ReactNode;
  subTitle?: string;
  style?: CSSProperties;
  onClick?: () => void;
}

/** A row with its value at the right. Without a value it shows that it leads somewhere. */
export function ListItem({ title, subTitle, style, onClick }: ListItemProps) {
  return (
    <ListLine style={style} tooltip={subTitle} onClick={onClick}>
      <span className="zr-list-item-title">{title}</span>
      {subTitle ? <span className="zr-list-item-subtitle">{subTitle}</span> : null}
      {!subTitle && onClick ? <Icon name="right" size={16} className="zr-list-item-arrow" /> : null}
    </ListLine>
  );
}
