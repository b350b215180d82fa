import type { KeyboardEvent, ReactNode, RefObject } from 'react';
import { beside } from '../Layer/beside';
import { Layer } from '../Layer/Layer';
import { moveInMenu } from './moveInMenu';
import './contextMenus.css';

interface ButtonMenuEntry {
  title: string;
  icon?: ReactNode;
  /** Without it the entry is disabled. */
  onClick?: () => void;
}

interface ButtonMenuProps {
  /** The button that opens it. */
  anchor: RefObject<HTMLButtonElement | null>;
  entries: ButtonMenuEntry[];
  /** Of the menu; its entries have the same with "-item". */
  className?: string;
  onClose: () => void;
}

const place = beside({ side: 'bottom', align: 'end', gap: 4 });

/** A menu below a button. */
export function ButtonMenu({ anchor, entries, className = 'zr-contextmenus', onClose }: ButtonMenuProps) {
  const pressed = (event: KeyboardEvent) => {
    if (event.key === 'Tab') onClose();
    else if (!moveInMenu(event.key, event.currentTarget)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <Layer
      anchor={anchor}
      place={place}
      role="menu"
      className={className}
      focus="first"
      onDismiss={onClose}
      onKeyDown={pressed}
    >
      {entries.map(({ title, icon, onClick }) => (
        <button
          key={title}
          type="button"
          role="menuitem"
          className={`${className}-item`}
          disabled={!onClick}
          onClick={() => {
            // First, so that a dialog opened here gives the focus back to what is still there.
            anchor.current?.focus();
            onClick?.();
            onClose();
          }}
        >
          {icon}
          {title}
        </button>
      ))}
    </Layer>
  );
}
