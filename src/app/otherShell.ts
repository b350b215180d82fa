/**
 * A desktop shell with an updater of its own, beside the one in `shellBridge`. None exists; one would put this
 * interface into the page before its scripts run.
 */
export interface OtherShell {
  platform(): Promise<string>;
  onUpdateStatus(listener: (status: unknown) => void): void;
  checkUpdate(): Promise<{ shouldUpdate: boolean; manifest?: UpdateManifest }>;
  installUpdate(): Promise<void>;
  relaunch(): Promise<void>;
}

export interface UpdateManifest {
  version: string;
  date: string;
  body: string;
}

declare global {
  interface Window {
    otherShell?: OtherShell;
  }
}

/** Offers that shell's update; does nothing without it. */
export async function checkOtherShell(shell = window.otherShell): Promise<void> {
  if (!shell) return;
  const { offerUpdate } = await import('./otherShellUpdate');
  await offerUpdate(shell);
}
