/*
 * Opens a frameless window over one display and lets its page work on a still picture of that
 * display. The still is requested first; the page fetches it over the window's own channels and
 * then reports that it is ready, which makes the window visible. The page ends by handing over a
 * picture or by cancelling. `closed` keeps the endings apart: a window closed by the page or the
 * system reports `cancelled` once, while the returned `close` reports nothing.
 */
import { join } from 'node:path';
import { BrowserWindow, type Display, desktopCapturer, dialog, screen } from 'electron';
import log from 'electron-log/main';
import { captureChannels } from '../core/captureChannels.ts';
import type { CaptureEvents, CaptureWindow } from '../core/ports.ts';

async function takeStill(display: Display): Promise<Uint8Array> {
  // The size is in logical pixels, so it is multiplied by the scale: 1440 by 900 at 2 asks for
  // 2880 by 1800.
  const { width, height } = display.size;
  const sources = await desktopCapturer.getSources({
    types: ['screen'],
    thumbnailSize: {
      width: Math.round(width * display.scaleFactor),
      height: Math.round(height * display.scaleFactor),
    },
  });
  // Some systems don't say which screen is which.
  const source = sources.find(({ display_id }) => display_id === String(display.id)) ?? sources[0];
  if (!source || source.thumbnail.isEmpty()) throw new Error('No picture of the screen');
  return source.thumbnail.toPNG();
}

/** One window over the display where the pointer is, showing a still of it. */
export function openCapture(events: CaptureEvents): CaptureWindow {
  const display = screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
  // Taken while the window is still being made and hidden.
  const still = takeStill(display);
  const window = new BrowserWindow({
    ...display.bounds,
    show: false,
    frame: false,
    hasShadow: false,
    roundedCorners: false,
    resizable: false,
    movable: false,
    minimizable: false,
    skipTaskbar: true,
    // Over the menu bar of macOS, over the panels elsewhere.
    enableLargerThanScreen: true,
    fullscreen: process.platform === 'linux',
    webPreferences: {
      preload: join(__dirname, 'capturePreload.cjs'),
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
    },
  });
  window.setAlwaysOnTop(true, 'screen-saver');

  let closed = false;
  const fail = (error: unknown) => {
    log.error('截屏启动失败', error);
    if (!closed) window.close();
  };
  // Handled here too, so that a failed still closes the window even if the page never asks for it.
  still.catch(fail);
  window.on('closed', () => {
    if (closed) return;
    closed = true;
    events.cancelled();
  });

  const { ipc } = window.webContents;
  ipc.handle(captureChannels.still, () => still);
  ipc.on(captureChannels.ready, () => {
    window.show();
    window.focus();
  });
  ipc.handle(captureChannels.finish, (_event, how, picture) => events.finish(how, picture));
  ipc.on(captureChannels.cancel, () => window.close());
  window.loadFile(join(__dirname, 'capture/index.html')).catch(fail);

  return {
    async askForFile(name) {
      const { filePath } = await dialog.showSaveDialog(window, {
        defaultPath: name,
        filters: [{ name: 'PNG', extensions: ['png'] }],
      });
      return filePath || undefined;
    },
    close() {
      if (closed) return;
      // Set before `destroy`, which still emits `closed`; the listener would otherwise report a
      // cancellation.
      closed = true;
      window.destroy();
    },
  };
}
