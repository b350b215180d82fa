/*
 * Draws a running group call from the snapshots its session sends. Own tile comes first, then one
 * for each remote stream, then placeholders for participants who have sent none yet. The two
 * switches call back into the session, and their look follows the next snapshot, not the press; a
 * switch that fails leaves a message above the buttons. Once the session reports an error, its
 * text takes the place of the tiles and the hangup button stays as the way out.
 */
import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react';
import { Icon } from '../../base/Components/Look/Icon';
import { Loading } from '../../base/Components/Look/States';
import { ZRApp } from '../../base/Service/ZRApp';
import { RTCCallType } from '../constants';
import { RTCRoomSession, RTCRoomStatus } from '../room/session';
import { CallHead, RoundButton } from './CallPieces';
import { ConferenceMediaTile } from './ConferenceMediaTile';
import { callUserName, useUserNames } from './userName';
import './conference.css';

interface ConferenceCallViewProps {
  manager?: RTCRoomSession;
  onHangup: () => void;
}

/**
 * Any size other than 56 makes RoundButton draw the smaller icon, 26 instead of 30.
 */
const BUTTON = 52;
/** Longer than between the presses of a double click. */
const SETTLE_MS = 700;

/** A running group call. */
export function ConferenceCallView({ manager = RTCRoomSession.shared(), onHangup }: ConferenceCallViewProps) {
  const [room, setRoom] = useState(() => manager.getSnapshot());
  const [controlError, setControlError] = useState('');
  // The function that addListener returns becomes the cleanup, so the view stops listening when it
  // goes or gets another manager.
  useEffect(() => manager.addListener(setRoom), [manager]);

  const { status, remoteStreams, localStream, audioEnabled, videoEnabled } = room;
  const ownUID = ZRApp.loginInfo.uid;
  // With participants me, B and C and a stream from B alone, this leaves C, and count below is 1 +
  // 1 + 1 = 3. From 5 on the layout turns wide.
  const waiting = room.participantUIDs.filter(
    (uid) => uid !== ownUID && !remoteStreams.some((entry) => entry.uid === uid),
  );
  // A new array on every draw does no harm: the hook joins it into a string and asks again only
  // when that string differs.
  useUserNames([ownUID, ...remoteStreams.map(({ uid }) => uid), ...waiting]);

  const isVideo = room.callType === RTCCallType.Video;
  const isConnected = status === RTCRoomStatus.Connected;
  const hasFailed = status === RTCRoomStatus.Error;
  const hasMoved = useLately(isConnected);
  const count = 1 + remoteStreams.length + waiting.length;
  // The switch is already under way when this gets its promise. An earlier message goes first, so
  // what is shown belongs to the latest press; the fallback serves errors without a text.
  const change = (switching: Promise<void>, fallback: string) => {
    setControlError('');
    switching.catch((error: Error) => setControlError(error.message || fallback));
  };

  return (
    <div className={count > 4 ? 'zr-conference-call is-wide' : 'zr-conference-call'}>
      <CallHead className="zr-conference-head">
        <h2>{isVideo ? '群视频通话' : '群语音通话'}</h2>
        <span className={`zr-conference-status is-${status}`} role="status">
          {isConnected ? '通话中' : hasFailed ? '连接失败' : '正在连接…'}
        </span>
      </CallHead>
      {hasFailed ? (
        <p className="zr-conference-failure" role="alert">
          <Icon name="alert" size={22} />
          {room.error || '群聊音视频连接失败'}
        </p>
      ) : (
        <ul className="zr-conference-tiles">
          <Tile
            uid={ownUID}
            name={`${callUserName(ownUID)}（我）`}
            media={localStream?.mediaStream}
            video={videoEnabled}
            own
          />
          {remoteStreams.map(({ id, uid, stream }) => (
            <Tile key={id} uid={uid} name={callUserName(uid)} media={stream.mediaStream} video />
          ))}
          {waiting.map((uid) => (
            <li key={uid} className="zr-conference-tile is-waiting">
              <img className="zr-conference-tile-portrait" src={ZRApp.shared.avatarUser(uid)} alt="" />
              <Loading text="等待加入" inline />
              <TileName>{callUserName(uid)}</TileName>
            </li>
          ))}
        </ul>
      )}
      {controlError && (
        <p className="zr-conference-error" role="alert">
          {controlError}
        </p>
      )}
      <footer className="zr-conference-controls">
        {isConnected && (
          <RoundButton
            icon={audioEnabled ? 'mic' : 'micoff'}
            label={audioEnabled ? '麦克风' : '已静音'}
            kind={audioEnabled ? 'on' : 'off'}
            size={BUTTON}
            onClick={() => change(manager.setAudioEnabled(!audioEnabled), '麦克风切换失败')}
          />
        )}
        {isConnected && isVideo && (
          <RoundButton
            icon={videoEnabled ? 'video' : 'videooff'}
            label={videoEnabled ? '摄像头' : '开启视频'}
            kind={videoEnabled ? 'on' : 'off'}
            size={BUTTON}
            onClick={() => change(manager.setVideoEnabled(!videoEnabled), '摄像头切换失败')}
          />
        )}
        <RoundButton
          icon="hangup"
          label={hasFailed ? '关闭' : '挂断'}
          kind="hangup"
          size={BUTTON}
          // The switches push it to where the call was answered: a second press there isn't meant for it.
          waits={hasMoved}
          onClick={onHangup}
        />
      </footer>
    </div>
  );
}

/** Whether this has become true a moment ago. */
function useLately(condition: boolean): boolean {
  const [lately, setLately] = useState(false);
  // A layout effect sets the state before the browser paints. With a plain effect the moved hangup
  // button could be on screen for a moment and still take a press.
  useLayoutEffect(() => {
    setLately(condition);
    // If the condition changes within the 700 ms, the cleanup drops this timer, so an old one
    // can't cut short a later wait.
    const timer = setTimeout(() => setLately(false), SETTLE_MS);
    return () => clearTimeout(timer);
  }, [condition]);
  return lately;
}

interface TileProps {
  uid: string;
  name: string;
  media?: MediaStream;
  /** Whether its picture, if it has one, is meant to be seen. */
  video: boolean;
  own?: boolean;
}

function Tile({ uid, name, media, video, own = false }: TileProps) {
  // Remote tiles pass video as true, so their tracks alone decide; the own tile also follows the
  // camera switch.
  const shows = video && !!media?.getVideoTracks().length;
  // Own media without a picture gets no player, as it would be muted anyway, while a remote one
  // still needs its sound. The key makes a new player when the picture comes or goes: usePlayback
  // attaches the stream only when mounted or given another stream, so a swapped element would stay
  // empty.
  return (
    <li className="zr-conference-tile">
      {!shows && <img className="zr-conference-tile-portrait" src={ZRApp.shared.avatarUser(uid)} alt="" />}
      {media && (shows || !own) && (
        <ConferenceMediaTile key={String(shows)} mediaStream={media} muted={own} audioOnly={!shows} />
      )}
      <TileName>{name}</TileName>
    </li>
  );
}

function TileName({ children }: { children: ReactNode }) {
  return <span className="zr-conference-tile-name">{children}</span>;
}
