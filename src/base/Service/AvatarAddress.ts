import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../im/wire';
import { StorageService } from '../Utils/StorageService';
import { avatarCacheSession } from './AvatarCache';

function tagKey(channel?: Channel): string {
  return channel ? `channelAvatarTag:${channel.channelType}${channel.channelID}` : 'channelAvatarTag';
}

/** The current version of a channel's picture. */
export function avatarTag(channel?: Channel): string {
  return avatarCacheSession.version(StorageService.shared.getItem(tagKey(channel)));
}

/** Makes every later address of the channel's picture a new one. */
export function renewAvatarTag(channel?: Channel): void {
  const key = tagKey(channel);
  const next = avatarCacheSession.nextAvatarNotificationTag(StorageService.shared.getItem(key));
  StorageService.shared.keep(key, next);
}

/** Path of a channel's picture, or its whole address when the service gave one; "" for a channel without. */
export function avatarPath(channel: Channel): string {
  const tag = avatarTag(channel);
  const logo = im.channelManager.getChannelInfo(channel)?.logo;
  if (logo) return `${logo}${logo.includes('?') ? '&' : '?'}v=${tag}`;
  const id = encodeURIComponent(channel.channelID);
  if (channel.channelType === ChannelTypePerson) return `users/${id}/avatar?v=${tag}`;
  if (channel.channelType === ChannelTypeGroup) return `groups/${id}/avatar?v=${tag}`;
  return '';
}
