/*
 * Draws a call between two from the shared session, reading its fields anew on every redraw. Two
 * pictures, own and remote, lie in the same view, one big and one small, and pressing the small
 * one swaps them. Hanging up and answering go out through callbacks, and a failed answer comes
 * back as a rejected promise whose text is shown here. The peer's name and the call clock have
 * hooks of their own that redraw the view when they change.
 */
import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { Icon } from '../../base/Components/Look/Icon';
import { ZRApp } from '../../base/Service/ZRApp';
import { failureMessage } from '../../base/Utils/Failure';
import { useRedraw } from '../../base/Utils/useRedraw';
import { im } from '../../im';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { RTCCallType } from '../constants';
import { P2PCallSession, P2PCallStatus } from '../p2p/session';
import { CallAnswerButton, CallHangupButton, CallPeer, PlaySoundButton } from './CallPieces';
import { usePlayback } from './usePlayback';
import './p2pCall.css';

interface P2PCallViewProps {
  uid: string;
  onHangup: () => void;
  onAnswer: () => Promise<void>;
}

/** A call between two on both sides: while it rings, while they talk, and when it has failed. */
export function P2PCallView({ uid, onHangup, onAnswer }: P2PCallViewProps) {
  const session = P2PCallSession.shared();
  // The session is one object that changes in place, so without this subscription React would not
  // notice a new status or stream.
  useRedraw(session.addListener);
  const [remoteVideoChangeBig, setRemoteVideoChangeBig] = useState(false);
  const [answerError, setAnswerError] = useState('');
  const name = usePeerName(uid);
  const seconds = useCallClock(session);
  const own = usePlayback<HTMLVideoElement>(session.localStream?.mediaStream);
  const remote = usePlayback<HTMLVideoElement>(session.remoteStream?.mediaStream);

  const { status, isCaller } = session;
  const isVideo = session.callType === RTCCallType.Video;
  const isTalking = status === P2PCallStatus.Talking;
  const isRinging = status === P2PCallStatus.Calling;
  const hasFailed = status === P2PCallStatus.Hangup;
  // A failed answer takes precedence over what the session reports, until the next try clears it.
  const error = answerError || session.error;
  const buttonSize = isVideo ? 48 : 56;

  const view = useRef<HTMLDivElement>(null);
  const focus = (part: string) => view.current?.querySelector<HTMLElement>(part)?.focus();
  const answer = () => {
    // The button goes, and what takes its place must not get the next key.
    focus('.zr-call-head');
    setAnswerError('');
    // onAnswer has to pass its failure on, as showP2PCallModal does by throwing it again;
    // otherwise nothing would appear here.
    onAnswer().catch((failure) => setAnswerError(failureMessage(failure, '接听失败')));
  };
  // An empty tip is meant: a video call shows no time, and a call that failed before its first
  // counted second has only the error to tell.
  const tip = () => {
    // A call that broke off still tells how long it was.
    if (isTalking || (hasFailed && seconds > 0)) return isVideo ? '' : session.formatTime(seconds);
    if (hasFailed) return '';
    if (isCaller) return '正在等待对方接听...';
    return `${name}邀请你${isVideo ? '视频' : '语音'}通话`;
  };
  const picture = (isOwn: boolean, label: string) => {
    // At the start the flag is false, so the own picture is big and the remote one small. Pressing
    // the remote one sets it to true: own gives true !== true, small, and remote false !== true,
    // big.
    const isBig = isOwn !== remoteVideoChangeBig;
    return {
      type: 'button' as const,
      className: `zr-p2pcall-picture ${isBig ? 'is-big' : 'is-small'}`,
      'aria-label': label,
      // Nobody sees it in a voice call, and the keyboard would leave the dialog there.
      disabled: !isVideo || isBig || !isTalking,
      onClick: () => {
        // flushSync puts the new classes in the page before the next line searches for the small
        // picture. Otherwise it would find the one just pressed, which is about to become big and
        // disabled and would lose the focus.
        flushSync(() => setRemoteVideoChangeBig(!isOwn));
        // The same key changes them back.
        focus('.is-small');
      },
    };
  };

  return (
    <div
      ref={view}
      className={`zr-p2pcall ${isVideo ? 'is-video' : 'is-audio'}${isTalking ? ' is-talking' : ''}`}
    >
      <button {...picture(true, '放大我的画面')}>
        <video ref={own.player} autoPlay playsInline muted />
        <Portrait uid={ZRApp.loginInfo.uid} media={session.localStream?.mediaStream} />
      </button>
      <button {...picture(false, '放大对方画面')} data-remote>
        {/* biome-ignore lint/a11y/useMediaCaption: nobody writes down what is said in a call */}
        <video ref={remote.player} autoPlay playsInline />
        <Portrait uid={uid} media={session.remoteStream?.mediaStream} />
      </button>
      <div className="zr-p2pcall-veil">
        <CallPeer
          uid={uid}
          name={name}
          state={hasFailed ? 'failed' : isTalking ? 'talking' : 'calling'}
          clock={isTalking || seconds > 0}
        >
          {tip()}
        </CallPeer>
      </div>
      <div className="zr-p2pcall-notices">
        {error && (
          <p className="zr-p2pcall-alert" role="alert">
            <Icon name="alert" size={16} />
            {error}
          </p>
        )}
        {remote.blocked && <PlaySoundButton onClick={remote.play} />}
      </div>
      <div className="zr-p2pcall-footer">
        <CallHangupButton size={buttonSize} onClick={onHangup} />
        {isRinging && !isCaller && <CallAnswerButton size={buttonSize} onClick={answer} />}
      </div>
    </div>
  );
}

/** In the place of the picture of somebody who has no camera. */
function Portrait({ uid, media }: { uid: string; media?: MediaStream }) {
  // Before any stream has come there is no portrait either; it appears once a stream is there
  // without a video track.
  if (!media || media.getVideoTracks().length) return null;
  return <img className="zr-p2pcall-portrait" src={ZRApp.shared.avatarUser(uid)} alt="" />;
}

function usePeerName(uid: string): string {
  const redraw = useRedraw();
  const peer = new Channel(uid, ChannelTypePerson);
  useEffect(() => {
    // Made inside the effect, so that it depends on the uid string. The object above is new on
    // every draw and would start the effect over each time.
    const channel = new Channel(uid, ChannelTypePerson);
    const listener = (info: { channel: Channel }) => info.channel.isEqual(channel) && redraw();
    // Listening starts before the fetch, so news that it brings can't slip by.
    im.channelManager.addListener(listener);
    // A failed fetch is no reason to disturb the call; the name then stays as it is known, or
    // empty.
    im.channelManager.fetchChannelInfo(channel).catch(() => {});
    return () => im.channelManager.removeListener(listener);
  }, [uid, redraw]);
  return im.channelManager.getChannelInfo(peer)?.title ?? '';
}

/** Seconds since the call was answered. They stop with it. */
function useCallClock(session: P2PCallSession): number {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => {
      // Outside of talking the last value is kept, which lets a failed call still show its length.
      // The time is read from the session, not counted up, so late ticks don't add up to an error.
      if (session.status === P2PCallStatus.Talking) setSeconds(session.getCallSeconds());
    }, 1_000);
    return () => clearInterval(timer);
  }, [session]);
  return seconds;
}
