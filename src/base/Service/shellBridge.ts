import type { ShellIPC } from './shellChannels.ts';

declare global {
  interface Window {
    /** Set by the desktop shell before the page's scripts run; absent in a browser. */
    poweredByShell?: boolean;
    ipc?: ShellIPC;
  }
}

/** Whether the page runs in the desktop shell. */
export function poweredByShell(): boolean {
  return typeof window !== 'undefined' && window.poweredByShell === true;
}

/** The channel to the desktop shell, or nothing in a browser: `shellIPC()?.send('check-update')`. */
export function shellIPC(): ShellIPC | undefined {
  return poweredByShell() ? window.ipc : undefined;
}

/** Something here wants to be seen. A browser can only give the focus to a window that is in sight. */
export function showWindow(withFocus: boolean): void {
  if (withFocus) window.focus();
  shellIPC()?.send('show-window', withFocus);
}
