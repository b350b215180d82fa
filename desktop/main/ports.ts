/*
 * Implements the interface through which the core's rules reach the desktop runtime. Most entries
 * forward straight to a runtime module and translate where the shapes differ: message events
 * become a `Sender`, menu items a built menu, icon paths images. The larger pieces, the two kinds
 * of window and the updater, come from neighbouring modules.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import {
  app,
  BrowserWindow,
  globalShortcut,
  type IpcMainEvent,
  type IpcMainInvokeEvent,
  ipcMain,
  Menu,
  nativeImage,
  shell,
  systemPreferences,
  Tray,
} from 'electron';
import log from 'electron-log/main';
import type { MenuItem, Ports, Sender } from '../core/ports.ts';
import { timers } from '../core/timers.ts';
import { openCapture } from './capture.ts';
import { isMainWindow, openMainWindow } from './mainWindow.ts';
import { updater } from './updater.ts';

/**
 * Tells handlers where a message came from. A frame without a parent has `null` there; if the
 * frame is already gone, `frame?.parent` is `undefined` instead, so the message doesn't count as
 * the main frame's and its address is empty.
 */
function senderOf(event: IpcMainEvent | IpcMainInvokeEvent): Sender {
  const frame = event.senderFrame;
  return { mainFrame: isMainWindow(event.sender) && frame?.parent === null, address: frame?.url ?? '' };
}

function picture(icon: string | null) {
  // Null gives an empty image, so a tray can exist without showing a picture.
  if (icon === null) return nativeImage.createEmpty();
  const image = nativeImage.createFromPath(join(app.getAppPath(), icon));
  // The menu bar of macOS colours its icons itself.
  if (process.platform === 'darwin') image.setTemplateImage(true);
  return image;
}

const menuOf = (items: MenuItem[]) => Menu.buildFromTemplate(items);

/** The rules' view of the runtime. */
export const ports: Ports = {
  platform: process.platform,
  app: {
    quit: () => app.quit(),
    exit: (code) => app.exit(code),
    relaunch: () => app.relaunch(),
  },
  openMainWindow,
  messages: {
    on: (channel, handler) =>
      void ipcMain.on(channel, (event, ...payload) => handler(senderOf(event), payload)),
    // What the handler returns, or what its promise settles to, becomes the answer to the page's
    // call.
    handle: (channel, handler) =>
      ipcMain.handle(channel, (event, ...payload) => handler(senderOf(event), payload)),
  },
  tray: {
    create(icon, events) {
      const tray = new Tray(picture(icon));
      tray.on('click', events.click);
      tray.on('right-click', events.rightClick);
      return {
        setIcon: (name) => tray.setImage(picture(name)),
        setTitle: (title) => tray.setTitle(title),
        popUpMenu: (items) => tray.popUpContextMenu(menuOf(items)),
        destroy: () => tray.destroy(),
      };
    },
  },
  menu: { setApplicationMenu: (items) => Menu.setApplicationMenu(items && menuOf(items)) },
  shortcuts: {
    register: (keys, pressed) => globalShortcut.register(keys, pressed),
    releaseAll: () => globalShortcut.unregisterAll(),
  },
  capture: { open: openCapture },
  updater,
  mediaAccess: {
    status: (type) => systemPreferences.getMediaAccessStatus(type),
    ask: (type) => systemPreferences.askForMediaAccess(type),
  },
  files: {
    temporaryFolder: app.getPath('temp'),
    write: (path, data) => writeFile(path, data),
    // Mode 0o600 lets only the owner read and write. It applies when the file is created; one that
    // exists keeps its mode.
    writePrivate: (path, data) => writeFile(path, data, { mode: 0o600 }),
  },
  timers,
  openOutside: (address) => void shell.openExternal(address).catch(log.error),
  openDeveloperTools() {
    for (const window of BrowserWindow.getAllWindows()) window.webContents.openDevTools();
  },
  log: { info: log.info, error: log.error },
};
