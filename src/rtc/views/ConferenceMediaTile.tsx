/*
 * Plays a stream through usePlayback and offers a button when the browser holds the sound back.
 */
import { PlaySoundButton } from './CallPieces';
import { usePlayback } from './usePlayback';

interface ConferenceMediaTileProps {
  mediaStream: MediaStream;
  muted: boolean;
  audioOnly: boolean;
}

/** Sound and picture of one member, or the sound alone. */
export function ConferenceMediaTile({ mediaStream, muted, audioOnly }: ConferenceMediaTileProps) {
  // Typed for video, yet the ref may hold an audio element; the hook needs only what all media
  // elements share.
  const { player, blocked, play } = usePlayback<HTMLVideoElement>(mediaStream);
  const Player = audioOnly ? 'audio' : 'video';
  return (
    <>
      <Player ref={player} className="zr-conference-media" autoPlay playsInline muted={muted} />
      {blocked && !muted && <PlaySoundButton onClick={play} />}
    </>
  );
}
