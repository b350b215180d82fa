/*
 * Runs the main window and ties it to the tray icon, the shortcuts, the messages of the page and
 * the way out of the program. `start` sets all this up; from then on control comes in through
 * callbacks: window events, key presses, tray clicks and page messages. They meet in `window`,
 * which is undefined while no main window exists, so code that uses it has to allow for that. The
 * helpers get the shell itself and call back into it.
 */
import { isOwnOrigin, isOwnPage, isWebAddress } from './address.ts';
import checkUpdate from './checkUpdate.ts';
import { desktopConfig } from './confing.ts';
import { getMediaAccessStatus } from './mediaAccess.ts';
import { createMenu, trayMenu } from './menus.ts';
import { handlePageMessages } from './pageMessages.ts';
import type { MainWindow, Ports, Sender } from './ports.ts';
import { Quitting } from './Quitting.ts';
import { Screenshots } from './Screenshots.ts';
import { TrayIcon } from './TrayIcon.ts';

/** The desktop program around the page: one window, and what belongs to it. */
export class Shell {
  /**
   * Set by `createMainWindow` and cleared by `closed`. Menus and updates read it anew at each use,
   * so they find a window that was opened later.
   */
  window: MainWindow | undefined;
  readonly quitting: Quitting;
  private readonly tray: TrayIcon;
  private readonly screenshots: Screenshots;
  /**
   * Carries a close in full screen over to `leftFullScreen`, where the hiding takes place.
   */
  private hideAfterFullScreen = false;

  /**
   * The default of `updateServer` is read at construction, so the configuration must hold the
   * address by then.
   */
  constructor(
    private readonly ports: Ports,
    /** Address of the app's page. */
    private readonly entry: string,
    private readonly updateServer = desktopConfig.updataUrl,
  ) {
    // The helpers receive a shell that is still being built: `tray` and `screenshots` are unset
    // while `Quitting` is constructed.
    this.quitting = new Quitting(ports, this);
    this.tray = new TrayIcon(ports, this);
    this.screenshots = new Screenshots(ports, this);
  }

  start(): void {
    this.regShortcut();
    // Once for the life of the process: a window that is opened later is heard by the same handlers.
    this.handleMessages();
    createMenu(this.ports, this);
    this.createMainWindow();
    // The icon appears on a later turn of the event loop. Until then `tray.exists` is false, and
    // closing the window really closes it.
    this.tray.updateTray();
  }

  createMainWindow(): void {
    this.window = this.ports.openMainWindow(
      {
        title: desktopConfig.name,
        width: 1200,
        height: 800,
        minWidth: 960,
        minHeight: 600,
        resizable: true,
        hasShadow: false,
        center: true,
        show: false,
        page: this.entry,
      },
      {
        readyToShow: () => this.showWindow(),
        mayClose: () => this.mayClose(),
        leftFullScreen: () => {
          if (this.hideAfterFullScreen) this.window?.hide();
          this.hideAfterFullScreen = false;
        },
        leaveAnyway: () => this.quitting.leaveAnyway(),
        hangs: () => this.quitting.pageHangs(),
        // `window` is cleared first, so nothing that `pageGone` sets off can reach the closed
        // window.
        closed: () => {
          this.window = undefined;
          this.quitting.pageGone();
        },
        opens: (address) => this.openOutside(address),
        mayNavigate: (address) => {
          if (isOwnPage(this.entry, address)) return true;
          this.openOutside(address);
          return false;
        },
        mayUseDevices: (from) => this.isOwnPage(from),
        mayNotify: (origin) => isOwnOrigin(this.entry, origin),
      },
    );
  }

  /** Somebody starts the program again or clicks its icon in the Dock. */
  activate(): void {
    // During a quit a new window would get in the way of the exit, so the request is dropped.
    if (this.quitting.active) return;
    if (this.window) this.showWindow();
    else this.createMainWindow();
  }

  showWindow(): void {
    this.window?.show();
  }

  quit(): void {
    this.quitting.exit();
  }

  flashWindow(on: boolean): void {
    this.window?.flash(on);
  }

  trayMenu() {
    return trayMenu(this);
  }

  /**
   * Final: the tray makes no new icon afterwards, so from here on `mayClose` lets the window go.
   */
  removeTray(): void {
    this.tray.remove();
  }

  /** Closing the window puts it away; the tray icon brings it back. Without a tray nothing could. */
  private mayClose(): boolean {
    if (this.quitting.active || !this.tray.exists || !this.window) return true;
    if (this.window.isFullScreen()) {
      // Hidden in full screen, a window leaves an empty desktop behind.
      this.hideAfterFullScreen = true;
      // The window is not hidden yet: `leftFullScreen` does that once the change is over.
      this.window.setFullScreen(false);
    } else {
      this.window.hide();
    }
    return false;
  }

  private isOwnPage(from: Sender): boolean {
    // A frame embedded in the page is refused even when its address is the app's own.
    return from.mainFrame && isOwnPage(this.entry, from.address);
  }

  private openOutside(address: string): void {
    if (isWebAddress(address)) this.ports.openOutside(address);
  }

  private regShortcut(): void {
    const { shortcuts, log } = this.ports;
    const keys: Record<string, () => void> = {
      'CommandOrControl+shift+a': () => {
        // With the focus elsewhere the capture starts without a window, unlike one that the page
        // asks for.
        const focused = this.window?.isFocused() ?? false;
        log.info('截屏，主窗口有焦点：', focused);
        this.screenshots.start(focused ? this.window : undefined);
      },
      'ctrl+shift+i': () => this.ports.openDeveloperTools(),
    };
    for (const [name, pressed] of Object.entries(keys)) {
      // Keys that are taken cost just that shortcut: the loop goes on and the program starts.
      if (!shortcuts.register(name, pressed)) log.error('快捷键已被占用', name);
    }
  }

  private handleMessages(): void {
    // Called once, because it starts the updater and remembers whether an update has been
    // downloaded, whichever window is open.
    const update = checkUpdate(this.ports, this, this.updateServer);
    // Three unread messages make the icon blink on Windows; on macOS they become the title " 3"
    // without blinking.
    handlePageMessages(this.ports.messages, (from) => this.isOwnPage(from), {
      'screenshots-start': () => this.screenshots.start(this.window),
      'conversation-anager-unread-count': (unread) =>
        this.tray.updateTray(unread, unread > 0 && this.ports.platform !== 'darwin'),
      'show-window': (withFocus) => {
        if (withFocus) this.showWindow();
        else if (!this.window?.isVisible()) this.window?.showInactive();
      },
      'get-media-access-status': (type) => getMediaAccessStatus(this.ports, type),
      'restart-app': () => this.quitting.restart(),
      'check-update': update.check,
      'update-app': update.download,
      'install-update': update.install,
    });
  }
}
