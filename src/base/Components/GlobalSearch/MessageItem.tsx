/*
 * Draws a message hit as a button with the chat's avatar, name, time and a digest line. The digest
 * passes through three steps: messageDigest picks the text, maskMarked masks listed words, and
 * searchResultText turns the marks into elements. A narrow line is shortened before the last step.
 */
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { getTimeStringAutoShort2 } from '../../Utils/timeText';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { searchResultText } from './highlight';
import { maskMarked, startNearHit } from './markedText';
import { type MessageHit, messageDigest } from './searchHits';
import { senderTitle } from './senderTitle';

interface MessageItemProps {
  item: MessageHit;
  /** The line has little room. */
  narrow?: boolean;
  onClick: () => void;
}

export function MessageItem({ item, narrow, onClick }: MessageItemProps) {
  const { channel, from_uid, timestamp } = item;
  // The row bears the other person's name, who hasn't written one's own messages.
  const isTheirs = channel.channel_type === ChannelTypePerson && from_uid === channel.channel_id;
  // In a chat with person u2, a message from u2 gets no sender name, while one's own asks
  // senderTitle for it; group messages ask too.
  const sender = from_uid && !isTheirs ? senderTitle(from_uid) : '';
  // Masked before it is shortened, since startNearHit could cut a listed word in two and leave a
  // part that no longer matches.
  const digest = maskMarked(messageDigest(item));
  return (
    <button type="button" className="zr-globalsearch-item" onClick={onClick}>
      <ZRAvatar
        className="zr-globalsearch-avatar"
        channel={new Channel(channel.channel_id, channel.channel_type)}
      />
      <span className="zr-globalsearch-item-text">
        <span className="zr-globalsearch-item-line">
          <span className="zr-globalsearch-item-name">{searchResultText(channel.channel_name)}</span>
          <span className="zr-globalsearch-item-time">{getTimeStringAutoShort2(timestamp * 1000)}</span>
        </span>
        <span className="zr-globalsearch-item-digest">
          {sender && `${sender}: `}
          {searchResultText(narrow ? startNearHit(digest) : digest)}
        </span>
      </span>
    </button>
  );
}
