import type { MouseEvent, ReactNode } from 'react';
import { ZRAvatar } from '../../base/Components/Avatar/ZRAvatar';
import type { Channel } from '../../im/Channel';
import './channelRow.css';

interface ChannelRowProps {
  channel: Channel;
  name: string;
  /** It is what the right pane shows. */
  selected?: boolean;
  onClick: () => void;
  onContextMenu?: (event: MouseEvent) => void;
}

/** The same row around more than a name, where it leads nowhere. */
export function ChannelLine({ channel, children }: { channel: Channel; children: ReactNode }) {
  return (
    <div className="zr-contactrow">
      <ZRAvatar className="zr-contactrow-avatar" channel={channel} />
      {children}
    </div>
  );
}

/** A person or group in one of the lists of contacts. */
export function ChannelRow({ channel, name, selected = false, onClick, onContextMenu }: ChannelRowProps) {
  return (
    <button
      type="button"
      className={selected ? 'zr-contactrow is-selected' : 'zr-contactrow'}
      aria-current={selected || undefined}
      onClick={onClick}
      onContextMenu={onContextMenu}
    >
      <ZRAvatar className="zr-contactrow-avatar" channel={channel} />
      <span className="zr-contactrow-name">{name}</span>
    </button>
  );
}
