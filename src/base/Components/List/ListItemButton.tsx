/*
 * Draws a row that consists of its title alone, on top of ListLine, which makes it a real button
 * only when a click handler is given. The warn type merely adds a class.
 */
import type { CSSProperties, ReactNode } from 'react';
import { ListLine } from './ListLine';

export enum ListItemButtonType {
  default = 0,
  warn = 1,
}

export interface ListItemButtonProps {
  title?: ReactNode;
  type?: ListItemButtonType;
  className?: string;
  style?: CSSProperties;
  onClick?: () => void;
}

/** A row that is an action of its own. */
export function ListItemButton({ title, type, className, style, onClick }: ListItemButtonProps) {
  // Brings its own leading space, so that the joined class names stay apart.
  const warn = type === ListItemButtonType.warn ? ' zr-list-item-button-warn' : '';
  return (
    <ListLine
      className={`zr-list-item-button${warn}${className ? ` ${className}` : ''}`}
      style={style}
      onClick={onClick}
    >
      {title}
    </ListLine>
  );
}
