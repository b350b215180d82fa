import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { moveInMenu } from '../../Components/ContextMenus/moveInMenu';
import type { ChatMenus } from '../../Service/EndpointCommon';
import { ZRApp } from '../../Service/ZRApp';

interface ChatMenusPopoverProps {
  /** After an entry was clicked. */
  onItem: (entry: ChatMenus) => void;
  /** The keyboard leaves the menu. */
  onLeave: () => void;
}

/** Ways to start a new chat. The focus comes here and goes back to where it was. */
export function ChatMenusPopover({ onItem, onLeave }: ChatMenusPopoverProps) {
  const [entries] = useState(() => ZRApp.shared.chatMenus());
  const [opener] = useState(() => document.activeElement as HTMLElement | null);
  const menu = useRef<HTMLDivElement>(null);
  useEffect(() => menu.current?.querySelector('button')?.focus({ preventScroll: true }), []);

  const pressed = (event: KeyboardEvent) => {
    if (event.key === 'Escape' || event.key === 'Tab') {
      opener?.focus();
      onLeave();
    } else if (!moveInMenu(event.key, menu.current)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <div ref={menu} className="zr-chat-menus" role="menu" tabIndex={-1} onKeyDown={pressed}>
      {entries.map((entry) => (
        <button
          key={entry.title}
          type="button"
          role="menuitem"
          className="zr-chat-menus-item"
          onClick={() => {
            // First, so that a dialog opened here gives it back to what is still there.
            opener?.focus();
            entry.onClick?.();
            onItem(entry);
          }}
        >
          {entry.icon}
          {entry.title}
        </button>
      ))}
    </div>
  );
}
