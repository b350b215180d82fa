import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { Screenshot } from '../../src/base/Service/shellChannels.ts';
import type { CaptureAnswer, CaptureEnd, CaptureWindow, MainWindow, Ports } from './ports.ts';

/** Runs one capture at a time and brings its picture to the window that asked for it. */
export class Screenshots {
  private capture: CaptureWindow | undefined;
  private asker: MainWindow | undefined;

  constructor(
    private readonly ports: Pick<Ports, 'capture' | 'files' | 'log'>,
    private readonly shell: { window: MainWindow | undefined },
  ) {}

  /** Without an asker the picture is written and goes nowhere. */
  start(asker: MainWindow | undefined): void {
    // The keys pressed again: the capture that runs keeps its asker.
    if (this.capture) return;
    this.asker = asker;
    this.capture = this.ports.capture.open({
      finish: (how, picture) => this.finish(how, picture),
      cancelled: () => this.onScreenShotEnd(),
    });
  }

  private async finish(how: CaptureEnd, picture: Uint8Array<ArrayBuffer>): Promise<CaptureAnswer> {
    const { files, log } = this.ports;
    try {
      if (how === 'save') {
        const path = await this.capture?.askForFile(`截屏-${Date.now()}.png`);
        if (!path) return 'open';
        await files.write(path, picture);
        this.onScreenShotEnd();
      } else {
        const filePath = join(files.temporaryFolder, `${randomUUID()}.png`);
        await files.writePrivate(filePath, picture);
        this.onScreenShotEnd({ filePath, data: picture });
      }
      return 'done';
    } catch (error) {
      log.error('截屏写入失败', error);
      return 'failed';
    }
  }

  private onScreenShotEnd(result?: Screenshot): void {
    const { capture, asker } = this;
    this.capture = undefined;
    this.asker = undefined;
    capture?.close();
    if (!asker || asker !== this.shell.window) return;
    if (result) asker.send('screenshots-ok', result);
    asker.show();
  }
}
