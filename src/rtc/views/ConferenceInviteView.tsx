/*
 * Shows who calls from a group and passes the choice on through two callbacks, without touching
 * the session itself.
 */
import { useState } from 'react';
import { RTCCallType } from '../constants';
import type { RTCRoomSession } from '../room/session';
import { CallAnswerButton, CallHangupButton, CallPeer } from './CallPieces';
import { callUserName, useUserNames } from './userName';
import './conference.css';

interface ConferenceInviteViewProps {
  manager: RTCRoomSession;
  onAccept: () => void;
  onReject: () => void;
}

/** Somebody calls from a group. */
export function ConferenceInviteView({ manager, onAccept, onReject }: ConferenceInviteViewProps) {
  // Read once and never followed: caller and kind stay as they were when the view opened, even if
  // the session moves on while it is still shown.
  const [{ inviter, callType }] = useState(() => manager.getSnapshot());
  useUserNames([inviter]);
  return (
    <div className="zr-conference-invite">
      <CallPeer uid={inviter} name={callUserName(inviter)} state="calling">
        邀请你加入{callType === RTCCallType.Video ? '群视频' : '群语音'}通话
      </CallPeer>
      <div className="zr-conference-invite-buttons">
        <CallHangupButton title="拒绝" onClick={onReject} />
        <CallAnswerButton title="接听" onClick={onAccept} />
      </div>
    </div>
  );
}
