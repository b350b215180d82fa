import { type CSSProperties, useCallback, useState, useSyncExternalStore } from 'react';
import type { Channel } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { ZRApp } from '../../Service/ZRApp';
import { subscribeAvatar } from './avatarSignals';
import './avatar.css';

export interface ZRAvatarProps {
  /** The person or group whose avatar is shown, and followed when it changes. */
  channel?: Channel;
  /** A fixed address, which wins over the channel. */
  src?: string;
  /** A changed text forces a new image element. */
  random?: string;
  style?: CSSProperties;
  className?: string;
}

const placeholder = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="50" height="50"><rect width="50" height="50" rx="20" fill="rgb(220,220,220)"/></svg>',
)}`;

const nothing = () => {};

export function ZRAvatar({ channel, src, random, style, className = 'zr-avatar' }: ZRAvatarProps) {
  const fixed = src?.trim() ? src : '';
  const followed = fixed ? undefined : channel;
  const key = followed?.getChannelKey();
  // biome-ignore lint/correctness/useExhaustiveDependencies: channels are equal by key, rows make new ones each time
  const subscribe = useCallback(
    (changed: () => void) => (followed ? subscribeAvatar(followed, changed) : nothing),
    [key],
  );
  const address = useSyncExternalStore(
    subscribe,
    () => fixed || (followed ? ZRApp.shared.avatarChannel(followed) : ''),
  );
  const source = address && random ? `${address}#${random}` : address;
  const [failed, setFailed] = useState('');
  if (failed && failed !== source) setFailed('');

  return (
    <img
      // A new version of the same avatar takes the element over, which shows the old picture until it is there.
      key={source.replace(/\?[^#]*/, '')}
      className={className}
      data-avatar={channel?.channelType === ChannelTypeGroup ? 'group' : 'person'}
      style={style}
      src={source && source !== failed ? source : placeholder}
      alt=""
      loading="lazy"
      decoding="async"
      draggable={false}
      onError={(event) => {
        // A late report about the picture before this one finds the element still loading.
        if (event.currentTarget.complete) setFailed(source);
      }}
    />
  );
}
