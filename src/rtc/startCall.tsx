import { toast } from '../base/Components/Look/toast';
import { failureMessage } from '../base/Utils/Failure';
import { calledRooms } from './calledRooms';
import { AnsweredElsewhere, CALL_BUSY_TEXT, type RTCCallType } from './constants';
import { P2PCallSession, P2PCallStatus } from './p2p/session';
import { RTCRoomSession } from './room/session';
import { hideCallModal, showCallModal } from './views/callModal';
import { P2PCallView } from './views/P2PCallView';

/** The one listener that closes the view of a call with the call. */
let stopWatching = () => {};

export function showCallError(error: unknown): void {
  toast.info(failureMessage(error, '音视频操作失败，请重试'));
}

export function isCallBusy(): boolean {
  return P2PCallSession.shared().isBusy() || RTCRoomSession.shared().isBusy();
}

/** Hides the view as soon as this is true, which may be at once. */
export function closeCallModalWhen(
  session: { addListener(listener: () => void): () => void },
  predicate: () => boolean,
): void {
  stopWatching();
  let over = false;
  stopWatching = session.addListener(() => {
    if (over || !predicate()) return;
    over = true;
    hideCallModal();
  });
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
      onHangup={() => {
        calledRooms.delete(session.roomID);
        session.hangup(true).catch(showCallError);
      }}
      onAnswer={() =>
        session.accept().catch((error) => {
          // The view, which tells of all other failures, has gone with the call.
          if (error instanceof AnsweredElsewhere) showCallError(error);
          throw error;
        })
      }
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
