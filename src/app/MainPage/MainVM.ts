import { toast } from '../../base/Components/Look/toast';
import type { Menus } from '../../base/Service/Menus';
import { ProviderListener } from '../../base/Service/Provider';
import { poweredByShell, shellIPC } from '../../base/Service/shellBridge';
import { leavePage } from '../../base/Service/unsent';
import { ZRApp } from '../../base/Service/ZRApp';
import { logFailure } from '../../base/Utils/Failure';
import { sortMenus } from './menuOrder';

export interface VersionInfo {
  appVersion: string;
  updateDesc: string;
}

/** State of the main page: the selected menu, versions and updates, the profile popover, the settings. */
export class MainVM extends ProviderListener {
  /** Paths of all menus selected so far. Their pages stay mounted. */
  historyRoutePaths: string[] = [];
  lastVersionInfo?: VersionInfo;

  /** The desktop update dialog, its progress bar and its buttons. */
  showAppVersion = false;
  showAppUpdate = false;
  showAppUpdateOperation = false;
  appUpdateProgress = 0;

  private menu?: Menus;
  private settings = false;
  private newVersionDialog = false;
  private newVersion?: boolean;
  private meInfo = false;
  private stopRoutes?: () => void;

  get currentMenus(): Menus | undefined {
    return this.menu;
  }
  set currentMenus(menu: Menus | undefined) {
    this.menu = menu;
    if (menu && !this.historyRoutePaths.includes(menu.routePath)) {
      this.historyRoutePaths = [...this.historyRoutePaths, menu.routePath];
    }
    this.notifyListener();
  }

  /** The settings dialog is open. */
  get settingSelected(): boolean {
    return this.settings;
  }
  set settingSelected(open: boolean) {
    this.settings = open;
    this.notifyListener();
  }

  /** The browser's dialog about a new version is open. */
  get showNewVersion(): boolean {
    return this.newVersionDialog;
  }
  set showNewVersion(open: boolean) {
    this.newVersionDialog = open;
    this.notifyListener();
  }

  /** Not known before the first answer, and never known in the desktop shell. */
  get hasNewVersion(): boolean | undefined {
    return this.newVersion;
  }
  set hasNewVersion(newVersion: boolean | undefined) {
    this.newVersion = newVersion;
    this.notifyListener();
  }

  /** The popover with the user's own profile is open. */
  get showMeInfo(): boolean {
    return this.meInfo;
  }
  set showMeInfo(open: boolean) {
    this.meInfo = open;
    this.notifyListener();
  }

  /** Built anew at each reading, so that the badges are current. */
  get menusList(): Menus[] {
    return sortMenus(ZRApp.menus.menusList());
  }

  override didMount(): void {
    this.followRoute(ZRApp.route.currentPath);
    // After a login the address names the page's own file, which is no menu's path.
    if (!this.menu) this.followRoute('/');
    this.stopRoutes = ZRApp.route.subscribe((path) => this.followRoute(path));
    ZRApp.endpoints.onConversation = () => this.followConversation();
    ZRApp.endpoints.leavePage = leavePage;
    if (poweredByShell()) this.appUpdateInit();
    else this.requestVersionCheck();
  }

  override didUnMount(): void {
    this.stopRoutes?.();
    ZRApp.endpoints.onConversation = undefined;
  }

  /** The user selects a menu: both panes start from their roots again. */
  selectMenu(menu: Menus): void {
    if (menu.id === this.menu?.id) return;
    leavePage(() => {
      ZRApp.routeLeft.popToRoot();
      ZRApp.routeRight.popToRoot();
      this.currentMenus = menu;
      menu.onPress?.();
    });
  }

  /** A feature pushed this path: its menu becomes current, and what the feature has opened stays open. */
  private followRoute(path: string): void {
    const menu = this.menusList.find((one) => one.routePath === path);
    if (menu) this.currentMenus = menu;
  }

  /**
   * A chat has taken the place of a page that its menu had put into the right pane: that menu would stay marked, and
   * pressing it would not bring the page back.
   */
  private followConversation(): void {
    if (this.menu?.onPress) this.followRoute('/');
  }

  /** Asks the service for the newest version. A failed request changes nothing. */
  async requestVersionCheck(): Promise<void> {
    const { appVersion } = ZRApp.config;
    try {
      const newest = await ZRApp.apiClient.get<{ app_version?: string; update_desc?: string }>(
        `common/appversion/web/${encodeURIComponent(appVersion)}`,
      );
      if (newest?.app_version) {
        this.lastVersionInfo = { appVersion: newest.app_version, updateDesc: newest.update_desc ?? '' };
      }
      this.hasNewVersion = !!newest?.app_version && newest.app_version !== appVersion;
    } catch (failure) {
      logFailure('获取版本信息失败', failure);
    }
  }

  /** The user asks for a newer version. */
  checkVersion(): void {
    const shell = shellIPC();
    if (shell) shell.send('check-update');
    else if (this.hasNewVersion) this.showNewVersion = true;
    else toast.success('已经是最新版本');
  }

  /** Follows the shell's updater for the page's life. */
  appUpdateInit(): void {
    const shell = shellIPC();
    if (!shell) return;
    const hideProgress = () => {
      this.showAppUpdate = false;
      this.showAppUpdateOperation = false;
      this.notifyListener();
    };
    shell.on('update-error', (_, error) => {
      logFailure('更新失败', error);
      hideProgress();
      toast.error('更新失败，请稍后重试');
    });
    shell.on('update-available', (_, release) => {
      // The download starts by itself; installing it is left to the user.
      shell.send('update-app');
      this.lastVersionInfo = { appVersion: release.version, updateDesc: release.releaseNotes };
      this.showAppVersion = true;
      this.notifyListener();
    });
    shell.on('download-progress', (_, percent) => {
      this.appUpdateProgress = percent;
      this.showAppUpdate = true;
      this.showAppUpdateOperation = false;
      this.notifyListener();
    });
    shell.on('update-downloaded', (_, release) => {
      this.lastVersionInfo = { appVersion: release.version, updateDesc: release.releaseNotes };
      this.appUpdateProgress = 100;
      this.showAppUpdateOperation = true;
      this.notifyListener();
    });
    shell.on('update-not-available', () => {
      hideProgress();
      toast.success('已经是最新版本');
    });
  }

  installUpdate(): void {
    shellIPC()?.send('install-update');
  }

  closeAppVersion(): void {
    this.showAppVersion = false;
    this.notifyListener();
  }

  readonly closeVersions = (): void => {
    this.showNewVersion = false;
    this.closeAppVersion();
  };

  /** Opens the user's own profile with the service's newest facts. */
  async openMeInfo(): Promise<void> {
    const { loginInfo } = ZRApp;
    try {
      const me = await ZRApp.apiClient.get<{ short_no: string; name: string; sex: number }>(
        `/users/${encodeURIComponent(loginInfo.uid)}`,
      );
      loginInfo.update({ shortNo: me.short_no, name: me.name, sex: me.sex });
      this.showMeInfo = true;
    } catch (failure) {
      logFailure('读取账号信息失败', failure);
      toast.error('暂时无法读取账号信息');
    }
  }
}
