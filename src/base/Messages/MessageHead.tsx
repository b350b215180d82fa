import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';
import { BubblePosition, type MessageWrap } from '../Service/Model';
import { senderColour } from './senderColour';
import { displayName } from './senderName';

/** The sender's coloured name inside a bubble, in chats whose rows have none above it. */
export function MessageHead({ message }: { message: MessageWrap }) {
  const { channelType } = message.channel;
  if (channelType === ChannelTypePerson || channelType === ChannelTypeGroup || message.send) return null;
  const position = message.bubblePosition;
  if (position !== BubblePosition.first && position !== BubblePosition.single) return null;
  const name = displayName(message.from);
  return (
    <div className="textTitle" style={{ color: senderColour(name) }}>
      {name}
    </div>
  );
}
