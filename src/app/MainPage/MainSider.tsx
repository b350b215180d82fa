/*
 * Draws the sidebar and keeps its collapsed state in step in three places: React state, storage
 * and a width variable on the document's root element. The menu entries live in a component of
 * their own that registers its redraw with ZRApp.menus, so a new count doesn't redraw the brand,
 * the profile or the account menu. Selections go to MainVM, whether they come from a click or from
 * the 'main:navigate-menu' event.
 */
import { memo, type ReactNode, useCallback, useEffect, useLayoutEffect, useState } from 'react';
import { CountBadge } from '../../base/Components/Form/CountBadge';
import { Icon, type IconName } from '../../base/Components/Look/Icon';
import { IconButton } from '../../base/Components/Look/IconButton';
import { Island } from '../../base/Components/Look/Island';
import { lateView } from '../../base/Components/Look/lateView';
import { Mark } from '../../base/Components/Look/Mark';
import { ZRApp } from '../../base/Service/ZRApp';
import { StorageService } from '../../base/Utils/StorageService';
import { useRedraw } from '../../base/Utils/useRedraw';
import { AccountMenu } from './AccountMenu';
import type { MainVM } from './MainVM';
import { ProfileButton } from './ProfileButton';
import '../navEntry.css';
import './mainSider.css';

/**
 * Fetched by a dynamic import, apart from the sidebar's own code. MainSider renders it only once
 * vm.lastVersionInfo is set.
 */
const VersionDialogs = lateView(
  () => import('./VersionDialogs').then(({ VersionDialogs }) => VersionDialogs),
  null,
);

const collapsedKey = 'zr-main-sidebar-collapsed';
const widthVariable = '--zr-app-sider-width';

/**
 * Menu ids whose icon is drawn from here. A menu with another id shows the icon it brings itself.
 */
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

/**
 * Only '1' counts as collapsed, so a sidebar with nothing stored yet starts expanded.
 */
function readCollapsed(): boolean {
  return StorageService.shared.getItem(collapsedKey) === '1';
}

function storeCollapsed(collapsed: boolean): void {
  StorageService.shared.keep(collapsedKey, collapsed ? '1' : '0');
}

/** The sidebar: brand, menus, the user's own profile and the account menu. */
export function MainSider({ vm }: { vm: MainVM }) {
  const [collapsed, setCollapsed] = useState(readCollapsed);
  const [accountMenuVisible, setAccountMenuVisible] = useState(false);

  // A layout effect runs before the browser paints, so the page isn't shown first with the old
  // width.
  useLayoutEffect(() => {
    document.documentElement.style.setProperty(widthVariable, collapsed ? '112px' : '195px');
  }, [collapsed]);

  // Kept apart from the effect above: with its empty dependency list the variable is removed at
  // unmount only, not at each toggle.
  useEffect(() => () => void document.documentElement.style.removeProperty(widthVariable), []);

  const toggleCollapsed = () => {
    setCollapsed(!collapsed);
    setAccountMenuVisible(false);
    storeCollapsed(!collapsed);
  };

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
          iconSize={18}
          label={collapsed ? '展开导航' : '收起导航'}
          onClick={toggleCollapsed}
        />
      </div>
      <MenuEntries vm={vm} collapsed={collapsed} />
      <Island form="rail" className="zr-main-sider-island" />
      <ProfileButton vm={vm} onOpen={() => setAccountMenuVisible(false)} />
      <AccountMenu
        vm={vm}
        collapsed={collapsed}
        visible={accountMenuVisible}
        onVisibleChange={setAccountMenuVisible}
      />
      {vm.lastVersionInfo ? (
        <VersionDialogs vm={vm} open={vm.showNewVersion || vm.showAppVersion} onClose={vm.closeVersions} />
      ) : null}
    </div>
  );
}

/** Listed anew with each message, for the counts; only an entry that has changed is drawn. */
function MenuEntries({ vm, collapsed }: { vm: MainVM; collapsed: boolean }) {
  const redraw = useRedraw();
  // Stays the same function as long as vm does. A new one at each draw would defeat the memo of
  // MenuEntry and make the effect below subscribe again.
  const select = useCallback(
    (id: string) => {
      // Looked up at the moment of the call; an id from the bus that matches no menu is ignored.
      const menu = vm.menusList.find((one) => one.id === id);
      if (menu) vm.selectMenu(menu);
    },
    [vm],
  );
  useEffect(() => {
    ZRApp.mittBus.on('main:navigate-menu', select);
    // There is one slot for this callback. The cleanup empties it, so that a refresh after unmount
    // doesn't reach this component.
    ZRApp.menus.setRefresh = redraw;
    return () => {
      ZRApp.mittBus.off('main:navigate-menu', select);
      ZRApp.menus.setRefresh = undefined;
    };
  }, [select, redraw]);

  const menus = vm.menusList;
  return (
    <nav className="zr-main-sider-menus">
      {menus.map((menu, index) => {
        const selected = menu.id === vm.currentMenus?.id;
        // The entry gets plain fields instead of the menu object, so that memo can compare them by
        // value. apart marks the start of a run of wide menus, except at the top: isWide values of
        // false, true, true set only the second entry apart.
        return (
          <MenuEntry
            key={menu.id}
            id={menu.id}
            title={menu.title}
            badge={menu.badge}
            ownIcon={menu.id in menuIcons ? undefined : selected ? menu.selectedIcon : menu.icon}
            selected={selected}
            collapsed={collapsed}
            apart={index > 0 && menu.isWide && !menus[index - 1]?.isWide}
            onSelect={select}
          />
        );
      })}
    </nav>
  );
}

interface MenuEntryProps {
  id: string;
  title: string;
  badge?: number;
  /** For a menu without an icon here. */
  ownIcon: ReactNode;
  selected: boolean;
  collapsed: boolean;
  /** Begins a group of its own. */
  apart: boolean;
  onSelect: (id: string) => void;
}

/**
 * Redrawn only when a prop differs. ownIcon is undefined for the ids in menuIcons, so a newly made
 * icon element can't cause a redraw there.
 */
const MenuEntry = memo((props: MenuEntryProps) => {
  const { id, title, badge, ownIcon, selected, collapsed, apart, onSelect } = props;
  // Undefined for an id outside the table, which leads to ownIcon below.
  const icon = menuIcons[id];
  return (
    <button
      type="button"
      className={`zr-nav-entry zr-main-sider-item${selected ? ' selected' : ''}${apart ? ' is-apart' : ''}`}
      title={title}
      aria-current={selected ? 'page' : undefined}
      onClick={() => onSelect(id)}
    >
      {icon ? (
        <Icon
          name={icon}
          size={collapsed ? 22 : 20}
          selected={selected}
          className={`zr-figma-sidebar-icon is-${id}`}
        />
      ) : (
        <span className="zr-main-sider-item-icon">{ownIcon}</span>
      )}
      <span className="zr-main-sider-item-title">{id === 'chat' ? '消息' : title}</span>
      <CountBadge count={badge} className="zr-main-sider-item-badge" />
    </button>
  );
});
