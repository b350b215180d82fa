/** Whether this build offers one-to-one calls; they can be used only where their endpoint exists too. */
export function rtcP2PCallEnabled(): boolean {
  return true;
}

/** Title of a call action that can't be used. */
export function rtcCallUnavailableTitle(label: string): string {
  return `${label}（暂不可用）`;
}
