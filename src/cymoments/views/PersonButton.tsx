/*
 * Draws a person as a button, either by avatar or by name, and both forms open the same user info
 * through the app's shared context.
 */
import { ZRAvatar } from '../../base/Components/Avatar/ZRAvatar';
import { ZRApp } from '../../base/Service/ZRApp';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import './personButton.css';

interface PersonButtonProps {
  uid: string;
  name: string;
  /** Shows the avatar of this size; the name without it. */
  avatarSize?: number;
}

/** The way to somebody's card. */
export function PersonButton({ uid, name, avatarSize }: PersonButtonProps) {
  // The context is looked up at the click; while there is none, the click does nothing.
  const open = () => ZRApp.shared.baseContext?.showUserInfo(uid);
  // A size of 0 counts as none, so it gives the name.
  if (!avatarSize) {
    return (
      <button type="button" className="zr-moment-name" onClick={open}>
        {name}
      </button>
    );
  }
  return (
    <button type="button" className="zr-moment-person" aria-label={`查看${name}资料`} onClick={open}>
      <ZRAvatar
        channel={new Channel(uid, ChannelTypePerson)}
        style={{ display: 'block', width: avatarSize, height: avatarSize }}
      />
    </button>
  );
}
