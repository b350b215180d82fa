import { type RefObject, useState } from 'react';
import { ButtonMenu } from '../../Components/ContextMenus/ButtonMenu';
import { ZRApp } from '../../Service/ZRApp';
import './chatMenus.css';

interface ChatMenusPopoverProps {
  /** The button that opens it. */
  anchor: RefObject<HTMLButtonElement | null>;
  onClose: () => void;
}

/** Ways to start a new chat. */
export function ChatMenusPopover(props: ChatMenusPopoverProps) {
  const [entries] = useState(() => ZRApp.shared.chatMenus());
  return <ButtonMenu {...props} entries={entries} className="zr-chat-menus" />;
}
