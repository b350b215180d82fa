import type { ReactNode } from 'react';
import { ListLine } from './ListLine';

export interface ListItemMuliteLineProps {
  title?: ReactNode;
  subTitle?: string;
  onClick?: () => void;
}

/** A row whose value may be long and stands below the title. */
export function ListItemMuliteLine({ title, subTitle, onClick }: ListItemMuliteLineProps) {
  return (
    <ListLine className={subTitle ? 'zr-list-item-muliteline' : undefined} onClick={onClick}>
      <span className="zr-list-item-title">{title}</span>
      <span className="zr-list-item-subtitle">{subTitle || '未设置'}</span>
    </ListLine>
  );
}
