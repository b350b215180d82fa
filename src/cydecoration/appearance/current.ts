import type { DecorationAppearanceService } from './AppearanceService';

export const DECORATION_STATE_CHANGED = 'decoration:state-changed';
export const DECORATION_PUBLIC_REVISION = 'decoration:public-revision';

let current: Pick<DecorationAppearanceService, 'invalidate'> | undefined;

/** Names the service that the chat asks. */
export function setCurrentAppearanceService(service: NonNullable<typeof current>): void {
  current = service;
}

/** What the account wears has changed: everything is looked up anew, then all who show it hear of it. */
export function notifyDecorationStateChanged(): void {
  current?.invalidate();
  window.dispatchEvent(new Event(DECORATION_STATE_CHANGED));
}
