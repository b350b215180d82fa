import { useState } from 'react';
import type { ChatMenus } from '../../Service/EndpointCommon';
import { ZRApp } from '../../Service/ZRApp';

/** Ways to start a new chat. */
export function ChatMenusPopover({ onItem }: { onItem: (entry: ChatMenus) => void }) {
  const [entries] = useState(() => ZRApp.shared.chatMenus());
  return (
    <div className="zr-chat-menus" role="menu">
      {entries.map((entry) => (
        <button
          key={entry.title}
          type="button"
          role="menuitem"
          className="zr-chat-menus-item"
          onClick={() => {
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
