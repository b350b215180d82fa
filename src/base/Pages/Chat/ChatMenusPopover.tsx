import { type KeyboardEvent, type RefObject, useState } from 'react';
import { moveInMenu } from '../../Components/ContextMenus/moveInMenu';
import { beside } from '../../Components/Layer/beside';
import { Layer } from '../../Components/Layer/Layer';
import { ZRApp } from '../../Service/ZRApp';
import './chatMenus.css';

interface ChatMenusPopoverProps {
  /** The button that opens it. */
  anchor: RefObject<HTMLButtonElement | null>;
  onClose: () => void;
}

const place = beside({ side: 'bottom', align: 'end', gap: 4 });

/** Ways to start a new chat. */
export function ChatMenusPopover({ anchor, onClose }: ChatMenusPopoverProps) {
  const [entries] = useState(() => ZRApp.shared.chatMenus());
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
      className="zr-chat-menus"
      focus="first"
      onDismiss={onClose}
      onKeyDown={pressed}
    >
      {entries.map(({ title, icon, onClick }) => (
        <button
          key={title}
          type="button"
          role="menuitem"
          className="zr-chat-menus-item"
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
