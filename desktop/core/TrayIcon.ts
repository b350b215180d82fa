/*
 * Shows unread messages at the tray icon: as a number on macOS, and by blinking when the caller
 * asks for it. `updateTray` puts off the work to `show`, which creates the icon the first time and
 * reuses it later. `remove` ends this for good.
 */
import type { MenuItem, Ports, Tray } from './ports.ts';

const blinkInterval = 500;

export function getNoMessageTrayIcon(platform: NodeJS.Platform): string {
  return platform === 'darwin' ? 'resources/tray/macTray@3x.png' : 'resources/tray/128x128.png';
}

/** The tray icon and what it tells of unread messages. Linux has none. */
export class TrayIcon {
  private tray: Tray | undefined;
  /**
   * Doubles as the state: it is set exactly while the icon blinks.
   */
  private stopBlinking: (() => void) | undefined;
  private removed = false;

  constructor(
    private readonly ports: Pick<Ports, 'platform' | 'tray' | 'timers' | 'log'>,
    private readonly shell: { showWindow(): void; flashWindow(on: boolean): void; trayMenu(): MenuItem[] },
  ) {}

  get exists(): boolean {
    return this.tray !== undefined;
  }

  updateTray(unread = 0, isFlash = false): void {
    if (this.ports.platform === 'linux') return;
    this.ports.timers.soon(() => {
      // An update put off before `remove` may run after it and would bring the icon back.
      if (this.removed) return;
      try {
        this.show(unread, isFlash);
      } catch (error) {
        this.ports.log.error('==updateTray==', error);
      }
    });
  }

  remove(): void {
    this.removed = true;
    // Must come before `destroy`, since stopping sets the icon once more.
    this.blink(false);
    this.tray?.destroy();
    this.tray = undefined;
  }

  private show(unread: number, isFlash: boolean): void {
    this.tray ??= this.ports.tray.create(getNoMessageTrayIcon(this.ports.platform), {
      click: () => this.shell.showWindow(),
      rightClick: () => this.tray?.popUpMenu(this.shell.trayMenu()),
    });
    // Zero gives an empty title, which clears the previous count.
    if (this.ports.platform === 'darwin') this.tray.setTitle(unread > 0 ? ` ${unread}` : '');
    this.shell.flashWindow(isFlash);
    this.blink(isFlash);
  }

  private blink(on: boolean): void {
    // Counts can come faster than the icon blinks: starting over each time could leave it invisible.
    if (on === (this.stopBlinking !== undefined)) return;
    const icon = getNoMessageTrayIcon(this.ports.platform);
    if (on) {
      // The icon starts out visible, so the first tick, after 500 ms, hides it.
      let shown = true;
      this.stopBlinking = this.ports.timers.every(blinkInterval, () => {
        shown = !shown;
        this.tray?.setIcon(shown ? icon : null);
      });
    } else {
      this.stopBlinking?.();
      this.stopBlinking = undefined;
      // Blinking may stop while the icon is hidden, so it is put back.
      this.tray?.setIcon(icon);
    }
  }
}
