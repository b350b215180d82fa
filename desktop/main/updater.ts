import { join } from 'node:path';
import { app } from 'electron';
import log from 'electron-log/main';
import { autoUpdater, type UpdateInfo } from 'electron-updater';
import type { ReleaseInfo } from '../../src/base/Service/shellChannels.ts';
import type { Updater } from '../core/ports.ts';

export const updateSettings = join(app.getAppPath(), 'resources/app-update.yml');

function releaseOf({ version, releaseNotes }: UpdateInfo): ReleaseInfo {
  const notes = Array.isArray(releaseNotes) ? releaseNotes.map(({ note }) => note).join('\n') : releaseNotes;
  return { version, releaseNotes: notes ?? '' };
}

// What goes wrong in a request comes as an error event too.
const heardByEvent = () => {};

export const updater: Updater = {
  start(feed, events) {
    autoUpdater.logger = log;
    // So that updates can be tried during development. An installed program needs the packager's own file: it names
    // whose signature an update must have.
    if (!app.isPackaged) {
      autoUpdater.forceDevUpdateConfig = true;
      autoUpdater.updateConfigPath = updateSettings;
    }
    autoUpdater.autoDownload = false;
    autoUpdater.autoInstallOnAppQuit = false;
    autoUpdater.setFeedURL({ provider: 'generic', url: feed });
    autoUpdater.on('error', events.error);
    autoUpdater.on('update-available', (info) => events.available(releaseOf(info)));
    autoUpdater.on('update-not-available', (info) => events.notAvailable(releaseOf(info)));
    autoUpdater.on('download-progress', events.progress);
    autoUpdater.on('update-downloaded', (info) => events.downloaded(releaseOf(info)));
  },
  check: () => void autoUpdater.checkForUpdates().catch(heardByEvent),
  download: () => void autoUpdater.downloadUpdate().catch(heardByEvent),
  quitAndInstall: () => autoUpdater.quitAndInstall(),
};
