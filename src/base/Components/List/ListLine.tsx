import type { CSSProperties, ReactNode } from 'react';
import './list.css';

interface ListLineProps {
  className?: string;
  style?: CSSProperties;
  tooltip?: string;
  onClick?: () => void;
  children: ReactNode;
}

/** The line that all rows of settings-like pages share: the whole of it can be pressed. */
export function ListLine({ className, style, tooltip, onClick, children }: ListLineProps) {
  const classes = `zr-list-item zr-list-item-ripple${className ? ` ${className}` : ''}`;
  if (!onClick) {
    return (
      <div className={classes} style={style} title={tooltip}>
        {children}
      </div>
    );
  }
  return (
    <button type="button" className={classes} style={style} title={tooltip} onClick={() => onClick()}>
      {children}
    </button>
  );
}
