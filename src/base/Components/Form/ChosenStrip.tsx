import { useLayoutEffect, useRef } from 'react';
import type { Channel } from '../../../im/Channel';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import './chosenStrip.css';

export interface Chosen {
  key: string;
  name: string;
  channel?: Channel;
  /** Image address, in place of the channel. */
  avatar?: string;
  onRemove: () => void;
}

/** Who has been chosen, the newest last. Stands in the search box, so that the list below stays where it is. */
export function ChosenStrip({ chosen }: { chosen: Chosen[] }) {
  const strip = useRef<HTMLSpanElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the newest choice comes into sight
  useLayoutEffect(() => {
    strip.current?.scrollTo({ left: strip.current.scrollWidth, behavior: 'instant' });
  }, [chosen.length]);
  if (chosen.length === 0) return null;
  return (
    <span className="zr-chosen" ref={strip}>
      {chosen.map(({ key, name, channel, avatar, onRemove }) => (
        <button key={key} type="button" title={name} aria-label={`移除${name}`} onClick={onRemove}>
          <ZRAvatar channel={channel} src={avatar} />
        </button>
      ))}
    </span>
  );
}
