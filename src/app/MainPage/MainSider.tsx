import { useEffect, useLayoutEffect, useReducer, useState } from 'react';
import { CountBadge } from '../../base/Components/Form/CountBadge';
import { Icon, type IconName } from '../../base/Components/Look/Icon';
import { IconButton } from '../../base/Components/Look/IconButton';
import { Island } from '../../base/Components/Look/Island';
import { Mark } from '../../base/Components/Look/Mark';
import type { Menus } from '../../base/Service/Menus';
import { StorageService } from '../../base/Service/StorageService';
import { ZRApp } from '../../base/Service/ZRApp';
import { AccountMenu } from './AccountMenu';
import type { MainVM } from './MainVM';
import { isDataCenterMenu } from './menuOrder';
import { ProfileButton } from './ProfileButton';
import { VersionDialogs } from './VersionDialogs';
import '../navEntry.css';
import './mainSider.css';

const collapsedKey = 'zr-main-sidebar-collapsed';
const widthVariable = '--zr-app-sider-width';

const menuIcons: Record<string, IconName> = {
  chat: 'message',
  contacts: 'contacts',
  moments: 'moments',
  favorites: 'star',
  'hall-data-center': 'data',
  finance: 'finance',
  welfare: 'welfare',
  wallet: 'wallet',
  decoration: 'decoration',
};

function readCollapsed(): boolean {
  return StorageService.shared.getItem(collapsedKey) === '1';
}

function storeCollapsed(collapsed: boolean): void {
  try {
    StorageService.shared.setItem(collapsedKey, collapsed ? '1' : '0');
  } catch {
    // A full storage costs only the memory of the width.
  }
}

/** The sidebar: brand, menus, the user's own profile and the account menu. */
export function MainSider({ vm }: { vm: MainVM }) {
  const [collapsed, setCollapsed] = useState(readCollapsed);
  const [accountMenuVisible, setAccountMenuVisible] = useState(false);
  const [, redraw] = useReducer((count: number) => count + 1, 0);

  useLayoutEffect(() => {
    document.documentElement.style.setProperty(widthVariable, collapsed ? '112px' : '195px');
  }, [collapsed]);

  useEffect(() => {
    const navigate = (id: string) => {
      const menu = vm.menusList.find((one) => one.id === id);
      if (menu) vm.selectMenu(menu);
    };
    ZRApp.mittBus.on('main:navigate-menu', navigate);
    ZRApp.menus.setRefresh = redraw;
    return () => {
      ZRApp.mittBus.off('main:navigate-menu', navigate);
      ZRApp.menus.setRefresh = undefined;
      document.documentElement.style.removeProperty(widthVariable);
    };
  }, [vm]);

  const toggleCollapsed = () => {
    setCollapsed(!collapsed);
    setAccountMenuVisible(false);
    storeCollapsed(!collapsed);
  };

  const menus = vm.menusList;
  return (
    <div className={`zr-main-sider ${collapsed ? 'is-collapsed' : 'is-expanded'}`}>
      <div className="zr-main-sider-brand">
        {collapsed ? null : (
          <div className="zr-main-sider-brand-lockup" role="img" aria-label="Corvale">
            <Mark size={28} />
            <span>Corvale</span>
          </div>
        )}
        <IconButton
          small
          className="zr-main-sider-collapse"
          icon="collapse"
          label={collapsed ? '展开导航' : '收起导航'}
          onClick={toggleCollapsed}
        />
      </div>
      <nav className="zr-main-sider-menus">
        {menus.map((menu, index) => (
          <MenuEntry
            key={menu.id}
            menu={menu}
            selected={menu.id === vm.currentMenus?.id}
            collapsed={collapsed}
            apart={index > 0 && isDataCenterMenu(menu) && !isDataCenterMenu(menus[index - 1])}
            onClick={() => vm.selectMenu(menu)}
          />
        ))}
      </nav>
      <Island form="rail" className="zr-main-sider-island" />
      <ProfileButton vm={vm} onOpen={() => setAccountMenuVisible(false)} />
      <AccountMenu
        vm={vm}
        collapsed={collapsed}
        visible={accountMenuVisible}
        onVisibleChange={setAccountMenuVisible}
      />
      <VersionDialogs vm={vm} />
    </div>
  );
}

interface MenuEntryProps {
  menu: Menus;
  selected: boolean;
  collapsed: boolean;
  /** Begins a group of its own. */
  apart: boolean;
  onClick: () => void;
}

function MenuEntry({ menu, selected, collapsed, apart, onClick }: MenuEntryProps) {
  const icon = menuIcons[menu.id];
  return (
    <button
      type="button"
      className={`zr-nav-entry zr-main-sider-item${selected ? ' selected' : ''}${apart ? ' is-apart' : ''}`}
      title={menu.title}
      aria-current={selected ? 'page' : undefined}
      onClick={onClick}
    >
      {icon ? (
        <Icon
          name={icon}
          size={collapsed ? 22 : 20}
          selected={selected}
          className={`zr-figma-sidebar-icon is-${menu.id}`}
        />
      ) : (
        <span className="zr-main-sider-item-icon">{selected ? menu.selectedIcon : menu.icon}</span>
      )}
      <span className="zr-main-sider-item-title">{menu.id === 'chat' ? '消息' : menu.title}</span>
      <CountBadge count={menu.badge} className="zr-main-sider-item-badge" />
    </button>
  );
}
