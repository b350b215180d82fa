import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';

interface Playback<Player> {
  player: RefObject<Player | null>;
  /** The browser wants a click before it lets this page make a sound. */
  blocked: boolean;
  play(): void;
}

/** Plays the stream in the element that gets `player`, and lets go of it with the view. */
export function usePlayback<Player extends HTMLMediaElement>(stream?: MediaStream): Playback<Player> {
  const player = useRef<Player>(null);
  const [blocked, setBlocked] = useState(false);
  const play = useCallback(() => {
    player.current?.play().then(
      () => setBlocked(false),
      // A stream that came in between has begun to play by itself.
      (error: Error) => error.name !== 'AbortError' && setBlocked(true),
    );
  }, []);
  useEffect(() => {
    const element = player.current;
    if (!element || !stream) return;
    element.srcObject = stream;
    play();
    return () => {
      element.pause();
      element.srcObject = null;
    };
  }, [stream, play]);
  return { player, blocked, play };
}
