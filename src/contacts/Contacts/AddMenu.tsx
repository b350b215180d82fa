/*
 * Draws a plus button that opens the chat's menus in a popover anchored to it; the open state
 * lives here and the popover asks to be closed through `onClose`.
 */
import { useRef, useState } from 'react';
import { Icon } from '../../base/Components/Look/Icon';
import { ChatMenusPopover } from '../../base/Pages/Chat/ChatMenusPopover';
import { ZRApp } from '../../base/Service/ZRApp';

/** The button with the ways to start something new. */
export function AddMenu() {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  // Menus without `onClick` don't count. If none has one, the button is disabled and no popover
  // appears, even while `open` is true.
  const enabled = ZRApp.shared.chatMenus().some(({ onClick }) => onClick);
  return (
    <>
      <button
        ref={button}
        type="button"
        className="zr-pane-button"
        aria-label="新建会话"
        aria-haspopup="menu"
        aria-expanded={open && enabled}
        title={enabled ? '新建会话' : '新建会话入口尚未就绪'}
        disabled={!enabled}
        onClick={() => setOpen(!open)}
      >
        <Icon name="plus" />
      </button>
      {open && enabled && <ChatMenusPopover anchor={button} onClose={() => setOpen(false)} />}
    </>
  );
}
