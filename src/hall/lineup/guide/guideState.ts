import { StorageService } from '../../../base/Utils/StorageService';

/** Whether the user has seen the guide to its end, or closed it. */
export type HallChatGuideState = 'completed' | 'dismissed';

const keyOf = (uid: string) => `zr-hall-chat-guide:${encodeURIComponent(uid)}`;

export function readHallChatGuideState(uid: string): HallChatGuideState | undefined {
  const stored = uid && StorageService.shared.getItem(keyOf(uid));
  return stored === 'completed' || stored === 'dismissed' ? stored : undefined;
}

export function saveHallChatGuideState(uid: string, state: HallChatGuideState): void {
  if (uid) StorageService.shared.keep(keyOf(uid), state);
}
