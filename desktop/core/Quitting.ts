import type { MainWindow, Ports } from './ports.ts';

/** Time for the last requests of a page that is gone. */
const exitDelay = 1000;

/**
 * The ways out of the process. Each closes the page first, which can save what is open or object; tray and
 * shortcuts stay until it is gone, so that a user who decides to stay still has them.
 */
export class Quitting {
  /** On the way out: closing the window closes it instead of hiding it. */
  active = false;
  /** Ends the process once the page is gone; none when the system quits, which does that itself. */
  private end: (() => void) | undefined;
  private asking = false;

  constructor(
    private readonly ports: Pick<Ports, 'app' | 'platform' | 'shortcuts' | 'timers'>,
    private readonly shell: { window: MainWindow | undefined; removeTray(): void },
  ) {}

  exit(): void {
    this.leave(() => this.exitSoon());
  }

  restart(): void {
    this.leave(() => {
      this.ports.app.relaunch();
      this.exitSoon();
    });
  }

  /** Closes the page; then `end` ends the process. */
  leave(end: () => void): void {
    if (this.end) return;
    this.active = true;
    this.end = end;
    if (this.shell.window) this.shell.window.close();
    else this.pageGone();
  }

  /** For an end that failed when the page was already gone. */
  startAnew(): void {
    this.ports.app.relaunch();
    this.ports.app.exit(0);
  }

  /** The system quits: it closes the windows and ends the process itself. */
  systemQuits(): void {
    this.active = true;
  }

  /** The page objects to being left: whether to leave all the same. */
  leaveAnyway(): boolean {
    const { window } = this.shell;
    if (!window) return true;
    window.show();
    this.asking = true;
    const leave = window.askToLeave();
    this.asking = false;
    if (!leave) {
      this.active = false;
      this.end = undefined;
    }
    return leave;
  }

  /** A page that no longer reacts can't hold up the way out. */
  pageHangs(): void {
    if (this.active && !this.asking) this.shell.window?.destroy();
  }

  pageGone(): void {
    if (!this.active) return;
    this.release();
    this.end?.();
  }

  release(): void {
    this.shell.removeTray();
    this.ports.shortcuts.releaseAll();
  }

  allWindowsClosed(): void {
    if (!this.end && this.ports.platform !== 'darwin') this.ports.app.quit();
  }

  private exitSoon(): void {
    this.ports.timers.after(exitDelay, () => this.ports.app.exit(0));
  }
}
