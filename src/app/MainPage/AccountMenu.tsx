/*
 * Draws the sidebar's menu button and, while `visible` is set, the menu beside it. The parent owns
 * that state: the button, a dismissal and each choice only report the wish through
 * `onVisibleChange`. The entries then act on the view model, the application object or the login.
 */
import { useRef } from 'react';
import { moveInMenu } from '../../base/Components/ContextMenus/moveInMenu';
import { Layer } from '../../base/Components/Layer/Layer';
import { Icon } from '../../base/Components/Look/Icon';
import { useModel } from '../../base/Service/useModel';
import { ZRApp } from '../../base/Service/ZRApp';
import { logOut } from '../logOut';
import { besideSider } from './besideSider';
import type { MainVM } from './MainVM';

interface AccountMenuProps {
  vm: MainVM;
  collapsed: boolean;
  /**
   * The menu has no state of its own for this; if the parent ignores `onVisibleChange`, it stays
   * as it is.
   */
  visible: boolean;
  onVisibleChange: (visible: boolean) => void;
}

/** Versions, notifications, settings and the way out. */
export function AccountMenu({ vm, collapsed, visible, onVisibleChange }: AccountMenuProps) {
  // The layer is placed by this button, so the ref sits on it in both widths of the sidebar.
  const trigger = useRef<HTMLButtonElement>(null);
  // The application object stores the opposite, whether notifications are closed, so it is turned
  // round here for the label and the check mark.
  const notificationsOn = !useModel(ZRApp.shared, ({ notificationIsClose }) => notificationIsClose);

  // Makes a click handler that asks for the menu to close before it runs the action, so whatever
  // the action opens doesn't have to deal with the menu.
  const choose = (action: () => void) => () => {
    onVisibleChange(false);
    action();
  };
  const toggleNotifications = () => {
    // Looks like a plain copy but is the toggle, as the two have opposite senses: when
    // notifications are on, this sets closed to true.
    ZRApp.shared.notificationIsClose = notificationsOn;
  };

  return (
    <>
      <button
        ref={trigger}
        type="button"
        className="zr-main-sider-account-trigger"
        aria-label="打开账号菜单"
        aria-haspopup="menu"
        aria-expanded={visible}
        onClick={() => onVisibleChange(!visible)}
      >
        <Icon name="menu" size={20} />
        {collapsed ? null : <span>菜单</span>}
      </button>
      {visible ? (
        <Layer
          anchor={trigger}
          place={besideSider}
          role="menu"
          label="账号菜单"
          className="zr-main-sider-account-menu"
          focus="first"
          holdTab
          onDismiss={() => onVisibleChange(false)}
          onKeyDown={(event) => {
            // Only a key that `moveInMenu` made use of loses its usual effect in the browser; the
            // others keep theirs.
            if (moveInMenu(event.key, event.currentTarget)) event.preventDefault();
          }}
        >
          <button type="button" role="menuitem" onClick={choose(() => vm.checkVersion())}>
            检查版本 v{ZRApp.config.appVersion}
            {vm.hasNewVersion ? (
              <span className="zr-main-sider-account-dot" role="img" aria-label="发现新版本" />
            ) : null}
          </button>
          <button
            type="button"
            role="menuitemcheckbox"
            aria-checked={notificationsOn}
            onClick={choose(toggleNotifications)}
          >
            {notificationsOn ? '关闭桌面通知' : '打开桌面通知'}
          </button>
          <button
            type="button"
            role="menuitem"
            onClick={choose(() => {
              // Just sets the flag on the view model; the settings themselves are not drawn here.
              vm.settingSelected = true;
            })}
          >
            设置
          </button>
          <button type="button" role="menuitem" className="is-danger" onClick={choose(() => logOut())}>
            退出登录
          </button>
        </Layer>
      ) : null}
    </>
  );
}
