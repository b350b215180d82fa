import type { ShellChannelName, ShellPayload } from '../../src/base/Service/shellChannels.ts';
import { updateFeedOf } from './confing.ts';
import type { MainWindow, Ports } from './ports.ts';

interface Shell {
  window: MainWindow | undefined;
  quitting: {
    /** Closes the page; then `end` ends the process. */
    leave(end: () => void): void;
    startAnew(): void;
  };
}

/**
 * Updates from the given server. Nothing happens by itself: the page asks for the check, the download and the
 * installation, and hears how they go.
 */
export default function checkUpdate(ports: Pick<Ports, 'updater' | 'log'>, shell: Shell, server: string) {
  const { updater, log } = ports;
  let downloaded = false;
  let installing = false;

  function sendUpdateMessage<Name extends ShellChannelName<'on'>>(message: {
    cmd: Name;
    data: ShellPayload<Name>[0];
  }): void {
    shell.window?.send(message.cmd, ...([message.data] as ShellPayload<Name>));
  }

  function fail(error: Error): void {
    log.error(error);
    sendUpdateMessage({ cmd: 'update-error', data: { name: error.name, message: error.message } });
    // The page has gone by now, and a shell without it is of no use.
    if (installing) shell.quitting.startAnew();
  }

  // Not every installer is signed: without HTTPS nothing vouches for what is installed.
  if (!server.startsWith('https://')) {
    const refuse = () => fail(new Error('没有设置更新服务器（HTTPS 地址）'));
    return { check: refuse, download: refuse, install: refuse };
  }

  updater.start(updateFeedOf(server), {
    error: fail,
    available(release) {
      log.info('检查到有更新', release);
      sendUpdateMessage({ cmd: 'update-available', data: release });
    },
    notAvailable: (release) => sendUpdateMessage({ cmd: 'update-not-available', data: release }),
    progress(progress) {
      log.info(progress);
      sendUpdateMessage({ cmd: 'download-progress', data: Math.trunc(progress.percent) });
    },
    downloaded(release) {
      downloaded = true;
      log.info('下载完毕！提示安装更新');
      sendUpdateMessage({ cmd: 'update-downloaded', data: release });
    },
  });

  return {
    check(): void {
      log.info('开始检查更新');
      updater.check();
    },
    download: () => updater.download(),
    install(): void {
      if (!downloaded) {
        fail(new Error('没有已下载的更新'));
        return;
      }
      shell.quitting.leave(() => {
        installing = true;
        updater.quitAndInstall();
      });
    },
  };
}
