/*
 * Draws one found person or group as a button with avatar and name. Both kinds share the row,
 * since the channel built from the hit's id and type is what tells the avatar whom to show.
 */
import { Channel } from '../../../im/Channel';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { searchResultText } from './highlight';
import type { ChannelHit } from './searchHits';

interface ChannelItemProps {
  item: ChannelHit;
  keyword: string;
  onClick: () => void;
}

/** A person or a group. */
export function ChannelItem({ item, keyword, onClick }: ChannelItemProps) {
  return (
    <button type="button" className="zr-globalsearch-item" onClick={onClick}>
      <ZRAvatar
        className="zr-globalsearch-avatar"
        channel={new Channel(item.channel_id, item.channel_type)}
      />
      <span className="zr-globalsearch-item-name">{searchResultText(item.channel_name, keyword)}</span>
    </button>
  );
}
