/*
 * Describes the tray's menu and the macOS menu bar as plain data. A row either names a role or has
 * a click that acts on the given shell. Clicks look up `shell.window` when they happen, so a menu
 * bar built once, before the first window, works for that window and for later ones.
 */
import { desktopConfig } from './confing.ts';
import type { MainWindow, MenuItem, Ports } from './ports.ts';

interface Shell {
  window: MainWindow | undefined;
  showWindow(): void;
  quit(): void;
}

/**
 * One object serves in several menus, so a change to it would show in all of them.
 */
const separator: MenuItem = { type: 'separator' };

export function trayMenu(shell: Shell): MenuItem[] {
  return [
    {
      label: '显示窗口',
      // A minimized window counts as not visible, so the click brings it up instead of hiding it.
      click: () => (shell.window?.isVisible() ? shell.window.hide() : shell.showWindow()),
    },
    separator,
    { label: '退出', accelerator: 'Command+Q', click: () => shell.quit() },
  ];
}

/** The menu bar of macOS. The other systems show none: their window holds nothing but the page. */
export function createMenu(ports: Pick<Ports, 'platform' | 'menu'>, shell: Shell): void {
  ports.menu.setApplicationMenu(ports.platform === 'darwin' ? applicationMenu(shell) : null);
}

/**
 * Quitting is a click and not a role, so that it takes the same path through `shell.quit()` as in
 * the tray's menu.
 */
function applicationMenu(shell: Shell): MenuItem[] {
  const { name } = desktopConfig;
  return [
    {
      label: name,
      submenu: [
        { label: `关于${name}` },
        { label: '服务', role: 'services', submenu: [] },
        separator,
        { label: '退出', accelerator: 'Command+Q', click: () => shell.quit() },
      ],
    },
    {
      label: '编辑',
      submenu: [
        { label: '撤销', role: 'undo' },
        { label: '重做', role: 'redo' },
        separator,
        { label: '剪切', role: 'cut' },
        { label: '复制', role: 'copy' },
        { label: '粘贴', role: 'paste' },
        { label: '粘贴并匹配样式', role: 'pasteAndMatchStyle' },
        { label: '删除', role: 'delete' },
        { label: '全选', role: 'selectAll' },
      ],
    },
    {
      label: '显示',
      submenu: [
        {
          label: '全屏',
          accelerator: 'Shift+Cmd+F',
          click: () => {
            shell.showWindow();
            // Without a window the whole call is skipped, including the question in its argument.
            shell.window?.setFullScreen(!shell.window.isFullScreen());
          },
        },
        {
          label: '切换会话',
          accelerator: 'Shift+Cmd+M',
          click: () => {
            // Comes first, as the page's reaction would go unseen in a hidden window.
            shell.showWindow();
            shell.window?.send('show-conversations');
          },
        },
        separator,
        { label: '切换开发者工具', role: 'toggleDevTools' },
        { label: '切换全屏', role: 'togglefullscreen' },
      ],
    },
    {
      label: '窗口',
      role: 'window',
      submenu: [
        { label: '最小化', role: 'minimize' },
        { label: '关闭窗口', role: 'close' },
      ],
    },
    {
      label: '帮助',
      role: 'help',
      submenu: [separator, { label: '刷新', role: 'reload' }, { label: '强制刷新', role: 'forceReload' }],
    },
  ];
}
