/*
 * Stands in for the runtime around a real Shell: the constructor hands the shell a set of ports
 * whose calls change plain fields or add notes to lists. Control runs both ways, as the shell
 * calls the ports and a test raises the events that the shell handed over with them. Closing and
 * quitting are played through with their real order and refusals, while installing, relaunching
 * and exiting are merely noted. Fields that steer the user, the page or the disk are read at the
 * moment of the call, so a test can change them midway; a failing tray has to be set before
 * start().
 */
import { installedPage } from './address.ts';
import type {
  CaptureEvents,
  MainWindow,
  MainWindowEvents,
  MenuItem,
  Ports,
  Sender,
  UpdaterEvents,
} from './ports.ts';
import { Shell } from './Shell.ts';
import { timers } from './timers.ts';

/** For tests: a desktop that does what the runtime promises, and notes what the shell asks of it. */
export class FakeDesktop {
  /** What happened, in order. */
  readonly happened: string[] = [];
  /** Messages that reached the page. */
  readonly toPage: [name: string, ...payload: unknown[]][] = [];
  /** Brings such a message to a real page. */
  deliver: ((name: string, payload: unknown[]) => void) | undefined;
  readonly outside: string[] = [];
  readonly written = new Map<string, Uint8Array>();
  /** What the page and the user do when the page is to be left. */
  pageObjects = false;
  userLeaves = false;
  pageHangs = false;
  /** What the user does in the dialog that asks where to save. */
  chosenFile: string | undefined;
  diskFails = false;
  trayFails = false;
  /** What the system says of camera and microphone, before and after asking. */
  access = { status: 'denied', afterAsking: 'granted' };

  /**
   * Counts openings and never goes down, which tells a window shown again from a new one.
   */
  windows = 0;
  /**
   * Undefined once the window is closed; a hidden window is still here, with `visible` false.
   */
  window: { visible: boolean; focused: boolean; fullScreen: boolean; flashing: boolean } | undefined;
  events!: MainWindowEvents;
  tray: { icon: string | null; title: string; click(): void; rightClick(): void } | undefined;
  /**
   * Undefined until the shell sets a menu; null means that it asked for none.
   */
  menu: MenuItem[] | null | undefined;
  capture: CaptureEvents | undefined;
  updater!: UpdaterEvents;
  readonly shell: Shell;
  private systemCloses = false;
  private poppedUp: MenuItem[] = [];
  private readonly keys = new Map<string, () => void>();
  private readonly handlers = new Map<string, (from: Sender, payload: unknown[]) => unknown>();

  constructor(
    readonly platform: NodeJS.Platform,
    updateServer = 'https://updates.example.com/',
    readonly page = installedPage,
  ) {
    // Comes last because ports() reads the platform, and its functions use the maps and lists set
    // up above.
    this.shell = new Shell(this.ports(), page, updateServer);
  }

  /**
   * shell.start() has to open the main window, since that is what fills `events` for the next
   * call.
   */
  start(): this {
    this.shell.start();
    this.events.readyToShow();
    return this;
  }

  /** The user closes the window, or the shell does. */
  closeWindow(): void {
    // The shell is asked first and may refuse, for instance to hide the window instead. Only then
    // does the page have its say: it hangs, lets go, or objects and leaves the decision to
    // leaveAnyway().
    if (!this.window || !this.events.mayClose()) return;
    if (this.pageHangs) this.events.hangs();
    else if (!this.pageObjects || this.events.leaveAnyway()) this.windowCloses();
  }

  systemQuits(): void {
    // Has to precede the closing: it marks the shell as on its way out, so that the window is
    // closed and not hidden.
    this.shell.quitting.systemQuits();
    this.systemCloses = true;
    this.closeWindow();
    this.systemCloses = false;
    // A window that is still there means the user stayed, so nothing is released and the process
    // doesn't end.
    if (this.window) return;
    this.shell.quitting.release();
    this.happened.push('ended');
  }

  pressKeys(keys: string): void {
    this.keys.get(keys)?.();
  }

  /** A click on an entry of the menu bar, or of the menu that the tray icon shows on a right click. */
  choose(label: string): void {
    // Emptied first, so that entries of an earlier popup can't be found when there is no tray now.
    // Entries of the tray come before those of the menu bar if both have the label.
    this.poppedUp = [];
    this.tray?.rightClick();
    const items = [...this.poppedUp, ...(this.menu ?? []).flatMap(({ submenu = [] }) => submenu)];
    const item = items.find((one) => one.label === label);
    if (!item?.click) throw new Error(`Nothing to click: ${label}`);
    item.click();
  }

  /** A message as the runtime delivers it, from the app's own page unless told otherwise. */
  send(name: string, payload: unknown[] = [], from: Partial<Sender> = {}): unknown {
    // A name without a handler gives undefined. What a handler throws reaches the caller directly,
    // and a promise is returned as it is.
    return this.handlers.get(name)?.({ mainFrame: true, address: this.page, ...from }, payload);
  }

  private windowCloses(): void {
    // The window goes before the events are raised, so a quit that follows from them finds none
    // and doesn't close it twice.
    this.window = undefined;
    this.happened.push('page gone');
    this.events.closed();
    // While the system quits, the runtime doesn't tell of closed windows.
    if (!this.systemCloses) this.shell.quitting.allWindowsClosed();
  }

  private ports(): Ports {
    return {
      platform: this.platform,
      app: {
        quit: () => this.systemQuits(),
        exit: (code) => this.happened.push(`exit ${code}`),
        relaunch: () => this.happened.push('relaunch'),
      },
      openMainWindow: (_options, events) => this.openMainWindow(events),
      messages: {
        on: (name, handler) => this.handlers.set(name, handler),
        handle: (name, handler) => this.handlers.set(name, handler),
      },
      tray: {
        create: (icon, events) => {
          if (this.trayFails) throw new Error('no tray');
          // Holds the shell's click handlers beside the state, so a test can press the icon and
          // read it from one object. The functions below change this same object.
          const tray = { icon: icon as string | null, title: '', ...events };
          this.tray = tray;
          return {
            setIcon: (name) => {
              tray.icon = name;
            },
            setTitle: (title) => {
              tray.title = title;
            },
            popUpMenu: (items) => {
              this.poppedUp = items;
            },
            destroy: () => {
              this.tray = undefined;
              this.happened.push('tray gone');
            },
          };
        },
      },
      menu: {
        setApplicationMenu: (items) => {
          this.menu = items;
        },
      },
      shortcuts: {
        // Map.set returns the map, so registering reports success.
        register: (keys, pressed) => this.keys.set(keys, pressed) !== undefined,
        releaseAll: () => {
          // A way out can release twice, once when the page is gone and again in systemQuits().
          // The second time finds no keys and leaves no note.
          if (this.keys.size > 0) this.happened.push('shortcuts released');
          this.keys.clear();
        },
      },
      capture: {
        open: (events) => {
          this.happened.push('capture');
          this.capture = events;
          return {
            // Without a chosen file this gives undefined, as for a user who cancels the dialog.
            askForFile: async () => this.chosenFile,
            close: () => {
              this.capture = undefined;
            },
          };
        },
      },
      updater: {
        start: (feed, events) => {
          this.happened.push(`feed ${feed}`);
          this.updater = events;
        },
        check: () => this.happened.push('check'),
        download: () => this.happened.push('download'),
        quitAndInstall: () => this.happened.push('install'),
      },
      mediaAccess: {
        status: () => this.access.status,
        ask: async (type) => {
          this.happened.push(`ask for ${type}`);
          // The answer sticks: status() gives the new value from here on.
          this.access.status = this.access.afterAsking;
          return this.access.status === 'granted';
        },
      },
      files: {
        temporaryFolder: '/temporary',
        // Being async turns the error of a full disk into a rejected promise, which the caller
        // meets at its await.
        write: async (path, data) => this.write(path, data),
        writePrivate: async (path, data) => this.write(path, data),
      },
      timers,
      openOutside: (address) => this.outside.push(address),
      openDeveloperTools: () => this.happened.push('developer tools'),
      log: { info() {}, error() {} },
    };
  }

  private write(path: string, data: Uint8Array): void {
    if (this.diskFails) throw new Error('disk full');
    this.written.set(path, data);
  }

  private openMainWindow(events: MainWindowEvents): MainWindow {
    this.windows += 1;
    this.events = events;
    // The functions below change this object in place, so `this.window` shows their effect while
    // it is the current window.
    const window = { visible: false, focused: false, fullScreen: false, flashing: false };
    this.window = window;
    return {
      close: () => this.closeWindow(),
      // Skips mayClose() and the page's objection, unlike close() above.
      destroy: () => this.windowCloses(),
      show: () => Object.assign(window, { visible: true, focused: true }),
      showInactive: () => Object.assign(window, { visible: true }),
      hide: () => Object.assign(window, { visible: false, focused: false }),
      isVisible: () => window.visible,
      isFocused: () => window.focused,
      isFullScreen: () => window.fullScreen,
      setFullScreen: (on) => {
        // Doesn't raise leftFullScreen; a test does that itself and can look at the state in
        // between.
        window.fullScreen = on;
      },
      askToLeave: () => this.userLeaves,
      flash: (on) => {
        window.flashing = on;
      },
      send: (name, ...payload) => {
        this.toPage.push([name, ...payload]);
        this.deliver?.(name, payload);
      },
    };
  }
}
