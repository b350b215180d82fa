import { Dropdown } from 'antd';
import { useRef, useState } from 'react';
import { Icon } from '../../base/Components/Look/Icon';
import { ZRApp } from '../../base/Service/ZRApp';

/** The button with the ways to start something new. */
export function AddMenu() {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const entries = ZRApp.shared.chatMenus();
  const enabled = entries.some(({ onClick }) => onClick);
  const items = entries.map(({ title, icon, onClick }) => ({
    key: title,
    label: title,
    icon,
    disabled: !onClick,
    onClick,
  }));
  const change = (next: boolean) => {
    setOpen(next);
    // The menu takes the focus with it.
    if (!next && document.activeElement?.closest('[role="menu"]')) button.current?.focus();
  };
  return (
    <Dropdown
      menu={{ items }}
      open={open && enabled}
      onOpenChange={change}
      autoFocus
      trigger={['click']}
      placement="bottomRight"
      disabled={!enabled}
    >
      <button
        ref={button}
        type="button"
        className="zr-pane-button"
        aria-label="新建会话"
        aria-haspopup="menu"
        aria-expanded={open && enabled}
        title={enabled ? '新建会话' : '新建会话入口尚未就绪'}
        disabled={!enabled}
      >
        <Icon name="plus" />
      </button>
    </Dropdown>
  );
}
