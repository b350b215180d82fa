/*
 * Opens the program's main window and ties it to the rules passed in as `events`. Window events
 * are handed on, while questions such as whether it may close, navigate or use a device are put to
 * `events` at the moment they arise. The module remembers the contents of the window opened last,
 * so that `isMainWindow` can tell that window's messages from others. The returned object steers
 * the window without exposing it.
 */
import { join } from 'node:path';
import { BrowserWindow, dialog, type Session, type WebContents } from 'electron';
import log from 'electron-log/main';
import type { MainWindow, MainWindowEvents, MainWindowOptions } from '../core/ports.ts';

const RELOAD_AFTER_MS = 1000;

let contents: WebContents | undefined;

export const isMainWindow = (sender: WebContents) => sender === contents;

export function openMainWindow(
  { page, ...options }: MainWindowOptions,
  events: MainWindowEvents,
): MainWindow {
  const window = new BrowserWindow({
    ...options,
    webPreferences: {
      preload: join(__dirname, 'preload.cjs'),
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
    },
  });
  // Set before the page loads, so that its first messages already count as the main window's.
  contents = window.webContents;

  window.once('ready-to-show', events.readyToShow);
  window.on('close', (event) => {
    if (!events.mayClose()) event.preventDefault();
  });
  window.on('leave-full-screen', events.leftFullScreen);
  window.on('unresponsive', events.hangs);
  window.on('closed', events.closed);
  contents.on('render-process-gone', (_event, { reason }) => {
    log.error(`The page has ended: ${reason}`);
    // Not at once: one that crashes as it starts would do nothing else.
    if (reason !== 'clean-exit') setTimeout(() => !window.isDestroyed() && window.reload(), RELOAD_AFTER_MS);
  });
  contents.on('will-prevent-unload', (event) => {
    // Here preventing means: ignore the page's objection.
    if (events.leaveAnyway()) event.preventDefault();
  });

  keepToOwnPage(contents, events);
  grantToOwnPage(contents.session, events);
  window.loadURL(page).catch(log.error);

  return {
    close: () => window.close(),
    destroy: () => window.destroy(),
    show() {
      if (window.isMinimized()) window.restore();
      window.show();
      window.focus();
    },
    showInactive() {
      window.showInactive();
      if (window.isMinimized()) window.restore();
    },
    hide: () => window.hide(),
    // A minimised window counts as not visible here, whatever the runtime says of it.
    isVisible: () => window.isVisible() && !window.isMinimized(),
    isFocused: () => window.isFocused(),
    isFullScreen: () => window.isFullScreen(),
    setFullScreen: (on) => window.setFullScreen(on),
    flash: (on) => window.flashFrame(on),
    // Blocks until the user answers. True only for the second button, index 1; Enter and Escape
    // both choose 0, which is to stay.
    askToLeave: () =>
      dialog.showMessageBoxSync(window, {
        type: 'warning',
        title: options.title,
        message: '还有内容没有保存',
        detail: '现在离开，没有保存的内容会丢失。',
        buttons: ['留下', '离开'],
        defaultId: 0,
        cancelId: 0,
        noLink: true,
      }) === 1,
    send: (channel, ...payload) => window.webContents.send(channel, ...payload),
  };
}

function keepToOwnPage(page: WebContents, events: MainWindowEvents): void {
  // The runtime opens no window for the page; the address goes to `events.opens`, which decides
  // what becomes of it.
  page.setWindowOpenHandler(({ url }) => {
    events.opens(url);
    return { action: 'deny' };
  });
  const navigate = (event: { url: string; preventDefault(): void }) => {
    if (!events.mayNavigate(event.url)) event.preventDefault();
  };
  page.on('will-navigate', navigate);
  // Redirects within embedded frames pass; the ones that would replace the page itself are
  // checked.
  page.on('will-redirect', (event) => {
    if (event.isMainFrame) navigate(event);
  });
}

function grantToOwnPage(session: Session, events: MainWindowEvents): void {
  session.setPermissionRequestHandler((page, _permission, answer, { isMainFrame, requestingUrl }) => {
    // Both conditions are needed: a frame embedded in the main window has the right contents but
    // isn't the main frame.
    answer(events.mayUseDevices({ mainFrame: isMainWindow(page) && isMainFrame, address: requestingUrl }));
  });
  session.setPermissionCheckHandler((page, permission, origin, { isMainFrame, requestingUrl = '' }) => {
    // Without a page there is no frame to judge, so the origin has to do.
    if (page) {
      return events.mayUseDevices({ mainFrame: isMainWindow(page) && isMainFrame, address: requestingUrl });
    }
    return permission === 'notifications' && events.mayNotify(origin);
  });
}
