import { im } from '../../../im';
import type { ChannelInfo } from '../../../im/Channel';

const HOUR = 3600;

/** When somebody was last seen; empty while they are online, nothing when it is too long ago to show. */
export function onlineTip(
  { online, lastOffline }: Pick<ChannelInfo, 'online' | 'lastOffline'>,
  now = im.connectManager.now(),
): string | undefined {
  if (online) return '';
  const seconds = now / 1000 - lastOffline;
  if (!(seconds >= 0 && seconds < HOUR)) return undefined;
  return seconds < 60 ? '刚刚' : `${Math.round(seconds / 60)}分钟`;
}
