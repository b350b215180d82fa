import type { Channel, Subscriber } from '../../../im/Channel';
import { ZRApp } from '../../Service/ZRApp';

/** Opens the card of a member, with the code that a friend request from this group needs. */
export function showMember(channel: Channel, { uid, orgData }: Subscriber): void {
  const variant = 'conversation-member';
  ZRApp.shared.baseContext?.showUserInfo(uid, channel, orgData.vercode, { variant });
}
