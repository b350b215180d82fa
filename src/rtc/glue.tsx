import type { ReactNode } from 'react';
import { toast } from '../base/Components/Look/toast';
import { ZRApp } from '../base/Service/ZRApp';
import { failureMessage } from '../base/Utils/Failure';
import { CALL_BUSY_TEXT, type RTCCallType } from './constants';
import { P2PCallSession, P2PCallStatus } from './p2p/session';
import { RTCRoomSession } from './room/session';
import { P2PCallView } from './views/P2PCallView';

const nothing = () => {};

/** The one listener that closes the view of a call with the call. */
let stopWatching = nothing;

export function showCallError(error: unknown): void {
  toast.info(failureMessage(error, '音视频操作失败，请重试'));
}

export function isCallBusy(): boolean {
  return P2PCallSession.shared().isBusy() || RTCRoomSession.shared().isBusy();
}

export function showCallModal(body: ReactNode): void {
  ZRApp.shared.baseContext?.showGlobalModal({
    body,
    width: 'fit-content',
    className: 'zr-call-modal',
    closable: false,
    // Above every dialog, picture and guide, since a call can come at any time. Toasts lie higher still.
    zIndex: 1990,
  });
}

export function hideCallModal(): void {
  stopWatching();
  stopWatching = nothing;
  ZRApp.shared.baseContext?.hideGlobalModal();
}

/** Hides the view as soon as this is true, which may be at once. */
export function closeCallModalWhen(
  session: { addListener(listener: () => void): () => void },
  predicate: () => boolean,
): void {
  stopWatching();
  stopWatching = nothing;
  let over = false;
  const stop = session.addListener(() => {
    if (over || !predicate()) return;
    over = true;
    hideCallModal();
  });
  if (over) stop();
  else stopWatching = stop;
}

let shownCalls = 0;

export function showP2PCallModal(): void {
  const session = P2PCallSession.shared();
  shownCalls += 1;
  showCallModal(
    <P2PCallView
      // A call may take the place of one that has failed, whose view is still there.
      key={shownCalls}
      uid={session.fromUID}
      onHangup={() => session.hangup(true).catch(showCallError)}
      onAnswer={() => session.accept()}
    />,
  );
  closeCallModalWhen(session, () => session.status === P2PCallStatus.None);
}

export async function startP2PCall(peerUID: string, callType: RTCCallType): Promise<void> {
  if (isCallBusy()) {
    showCallError(new Error(CALL_BUSY_TEXT));
    return;
  }
  const session = P2PCallSession.shared();
  try {
    session.setupCall(peerUID, callType, true);
    showP2PCallModal();
    await session.invite();
  } catch (error) {
    showCallError(error);
  }
}
