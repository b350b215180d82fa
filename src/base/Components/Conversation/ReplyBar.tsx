/*
 * Shows whom and what the next text answers: the sender's avatar and name, a digest of the
 * message, and a button that hands the closing to the parent through onClose. It holds no state,
 * so it stays until the parent stops rendering it.
 */
import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import type { Message } from '../../../im/Message';
import { ChannelTypePerson } from '../../../im/wire';
import { keepFocus } from '../../Utils/keepFocus';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { Icon } from '../Look/Icon';
import { IconButton } from '../Look/IconButton';

/** The message that the next text answers. */
export function ReplyBar({ message, onClose }: { message: Message; onClose: () => void }) {
  // The name is looked up at each render; while no info is found for the sender, it stays blank.
  const sender = new Channel(message.fromUID, ChannelTypePerson);
  return (
    <div className="zr-conversation-reply">
      <Icon name="reply" size={18} className="zr-conversation-reply-icon" />
      <ZRAvatar channel={sender} className="zr-conversation-reply-avatar" />
      <span className="zr-conversation-reply-name">{im.channelManager.getChannelInfo(sender)?.title}</span>
      <span className="zr-conversation-reply-text">{message.shownContent.conversationDigest}</span>
      <IconButton small icon="close" label="取消回复" onMouseDown={keepFocus} onClick={onClose} />
    </div>
  );
}
