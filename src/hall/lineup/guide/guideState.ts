/** Whether the user has seen the guide to its end, or closed it. */
export type HallChatGuideState = 'completed' | 'dismissed';

/** For browsers that store nothing. */
const remembered = new Map<string, HallChatGuideState>();
const keyOf = (uid: string) => `zr-hall-chat-guide:${encodeURIComponent(uid)}`;

export function readHallChatGuideState(uid: string): HallChatGuideState | undefined {
  if (!uid) return undefined;
  try {
    const stored = localStorage.getItem(keyOf(uid));
    if (stored === 'completed' || stored === 'dismissed') remembered.set(uid, stored);
  } catch {
    // As remembered.
  }
  return remembered.get(uid);
}

export function saveHallChatGuideState(uid: string, state: HallChatGuideState): void {
  if (!uid) return;
  remembered.set(uid, state);
  try {
    localStorage.setItem(keyOf(uid), state);
  } catch {
    // Remembered as long as the page lives.
  }
}
