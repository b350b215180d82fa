import type { ReleaseInfo, ShellChannelName, ShellPayload } from '../../src/base/Service/shellChannels.ts';

/**
 * What the shell needs of the desktop runtime and the system. The rules beside this file use nothing else of
 * them, so they run and are tested without a desktop.
 */
export interface Ports {
  platform: NodeJS.Platform;
  app: {
    /** The system's way: closes every window, then ends the process. */
    quit(): void;
    exit(code: number): void;
    /** Starts the program again once this process has ended. */
    relaunch(): void;
  };
  openMainWindow(options: MainWindowOptions, events: MainWindowEvents): MainWindow;
  messages: {
    on(channel: string, handler: (from: Sender, payload: unknown[]) => void): void;
    handle(channel: string, handler: (from: Sender, payload: unknown[]) => unknown): void;
  };
  tray: { create(icon: string, events: { click(): void; rightClick(): void }): Tray };
  menu: { setApplicationMenu(items: MenuItem[] | null): void };
  shortcuts: {
    /** False when another program holds the keys. */
    register(keys: string, pressed: () => void): boolean;
    releaseAll(): void;
  };
  /** Failures to open are logged and end as a cancelled capture. */
  capture: { open(events: CaptureEvents): CaptureWindow };
  updater: Updater;
  mediaAccess: {
    status(type: MediaType): string;
    ask(type: 'camera' | 'microphone'): Promise<boolean>;
  };
  files: {
    temporaryFolder: string;
    write(path: string, data: Uint8Array): Promise<void>;
    /** Readable by nobody but the user. */
    writePrivate(path: string, data: Uint8Array): Promise<void>;
  };
  timers: {
    /** On the next turn of the event loop. */
    soon(run: () => void): void;
    after(milliseconds: number, run: () => void): void;
    /** Gives back what stops it. */
    every(milliseconds: number, run: () => void): () => void;
  };
  /** Opens an address in the system's browser. */
  openOutside(address: string): void;
  openDeveloperTools(): void;
  log: { info(...what: unknown[]): void; error(...what: unknown[]): void };
}

export interface MainWindowOptions {
  title: string;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  resizable: boolean;
  hasShadow: boolean;
  center: boolean;
  show: boolean;
  /** Address of the page. */
  page: string;
}

export interface MainWindow {
  /** Asks the page first; it may object. */
  close(): void;
  /** Closes without asking. */
  destroy(): void;
  /** In front and with the focus. */
  show(): void;
  /** In sight, while the focus stays where it is. */
  showInactive(): void;
  hide(): void;
  /** Neither hidden nor minimized. */
  isVisible(): boolean;
  isFocused(): boolean;
  isFullScreen(): boolean;
  setFullScreen(on: boolean): void;
  /** Asks the user about leaving a page that objects to it. Answers at once: the page waits. */
  askToLeave(): boolean;
  /** The flashing entry in the taskbar. */
  flash(on: boolean): void;
  send<Name extends ShellChannelName<'on'>>(channel: Name, ...payload: ShellPayload<Name>): void;
}

export interface MainWindowEvents {
  /** The page has painted for the first time. */
  readyToShow(): void;
  /** Somebody closes the window: whether it may go. */
  mayClose(): boolean;
  leftFullScreen(): void;
  /** The page objects to being left: whether to leave all the same. */
  leaveAnyway(): boolean;
  /** The page does not react. */
  hangs(): void;
  closed(): void;
  /** The page wants a window for an address. It gets none. */
  opens(address: string): void;
  mayNavigate(address: string): boolean;
  /** Camera, microphone, screen, notifications and everything else that needs a permission. */
  mayUseDevices(from: Sender): boolean;
  /** Whether notifications show as allowed there. The runtime tells only the origin that asks, not the page. */
  mayNotify(origin: string): boolean;
}

/** Who sent a message. */
export interface Sender {
  /** Whether it comes from the main frame of the main window. */
  mainFrame: boolean;
  address: string;
}

export interface Tray {
  /** Null shows nothing in its place. */
  setIcon(icon: string | null): void;
  /** The text beside the icon, on macOS. */
  setTitle(title: string): void;
  popUpMenu(items: MenuItem[]): void;
  destroy(): void;
}

/** A row of a menu. Rows with a role do what the system does for it. */
export interface MenuItem {
  label?: string;
  type?: 'separator';
  role?:
    | 'services'
    | 'undo'
    | 'redo'
    | 'cut'
    | 'copy'
    | 'paste'
    | 'pasteAndMatchStyle'
    | 'delete'
    | 'selectAll'
    | 'toggleDevTools'
    | 'togglefullscreen'
    | 'window'
    | 'minimize'
    | 'close'
    | 'help'
    | 'reload'
    | 'forceReload';
  accelerator?: string;
  click?: () => void;
  submenu?: MenuItem[];
}

export interface CaptureWindow {
  /** Asks where to save the picture; nothing when the user changes their mind. */
  askForFile(name: string): Promise<string | undefined>;
  close(): void;
}

export interface CaptureEvents {
  finish(how: CaptureEnd, picture: Uint8Array<ArrayBuffer>): Promise<CaptureAnswer>;
  /** By the user, or because the window could not open or went away. Not after `close`. */
  cancelled(): void;
}

export type CaptureEnd = 'confirm' | 'save';
/** "open": the user didn't choose a file and goes on with the capture. */
export type CaptureAnswer = 'done' | 'open' | 'failed';

export type MediaType = 'camera' | 'microphone' | 'screen';

export interface Updater {
  /** Feed and events, before anything else. */
  start(feed: string, events: UpdaterEvents): void;
  /** Failures of these come as events. */
  check(): void;
  download(): void;
  /** Ends the process and installs what was downloaded. */
  quitAndInstall(): void;
}

export interface UpdaterEvents {
  error(error: Error): void;
  available(release: ReleaseInfo): void;
  notAvailable(release: ReleaseInfo): void;
  progress(progress: { percent: number }): void;
  downloaded(release: ReleaseInfo): void;
}
