import { im } from '../../im';
import { ChannelTypeGroup } from '../../im/wire';
import { GroupRole } from './Const';
import type { MenuMessage } from './ConversationContext';
import { ZRApp } from './ZRApp';

/** Owner and managers take back any message of their group; everybody their own ones for a while. */
export function canRevoke({ messageID, channel, send, timestamp }: MenuMessage): boolean {
  if (!messageID) return false;
  if (channel.channelType === ChannelTypeGroup) {
    const role = im.channelManager.getSubscribe(channel, ZRApp.loginInfo.uid)?.role;
    if (role === GroupRole.owner || role === GroupRole.manager) return true;
  }
  const { revokeSecond } = ZRApp.remoteConfig;
  return send && (revokeSecond <= 0 || im.connectManager.now() / 1000 - timestamp <= revokeSecond);
}
