import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';
import log from 'electron-log/main';
import { installedPage } from '../core/address.ts';
import { desktopConfig, updateServerOf } from '../core/confing.ts';
import { Shell } from '../core/Shell.ts';
import { registerPageScheme, servePage } from './page.ts';
import { ports } from './ports.ts';
import { updateSettings } from './updater.ts';

const developing = !app.isPackaged && process.env.NODE_ENV === 'development';
const entry = developing ? 'http://localhost:3000/' : installedPage;

desktopConfig.updataUrl = updateServerOf(readFileSync(updateSettings, 'utf8'));
// Before the application is ready, since that opens the profile.
registerPageScheme();
app.setPath('userData', join(app.getPath('appData'), desktopConfig.userDataDirectoryName));
// Windows shows notifications only for programs that it knows by this.
app.setAppUserModelId(desktopConfig.appId);

// Two processes can't share one profile, and a window put away in the tray looks like a program that has ended.
if (app.requestSingleInstanceLock()) {
  const shell = new Shell(ports, entry);
  app.on('before-quit', () => shell.quitting.systemQuits());
  app.on('will-quit', () => shell.quitting.release());
  app.on('window-all-closed', () => shell.quitting.allWindowsClosed());
  app.whenReady().then(() => {
    servePage(join(__dirname, '../build'));
    shell.start();
    app.on('activate', () => shell.activate());
    app.on('second-instance', () => shell.activate());
  }, log.error);
} else {
  app.quit();
}
