import type { Channel, ChannelInfo, Subscriber } from '../../im/Channel';
import { ChannelTypeGroup } from '../../im/wire';
import { SuperGroup } from '../Utils/SuperGroup';
import type { ConversationContext } from './ConversationContext';

/** Route data of the user card and the contact profile, for the sections of the category "userInfo". */
export interface UserInfoRouteData {
  uid: string;
  channelInfo?: ChannelInfo;
  /** The group that the card was opened from. */
  fromChannel?: Channel;
  /** The user's member record in that group. */
  fromSubscriberOfUser?: Subscriber;
  isSelf: boolean;
  /** Draws the card again. */
  refresh(): void;
}

/** Route data of the channel settings page, for the sections of "channelSetting" and "channelManage". */
export interface ChannelSettingRouteData {
  channel: Channel;
  /** There whenever sections are built. */
  channelInfo?: ChannelInfo;
  /** Members in good standing. */
  subscribers: Subscriber[];
  subscriberOfMe?: Subscriber;
  /** All members, blacklisted ones included. */
  subscriberAll?: Subscriber[];
  conversationContext?: ConversationContext;
  readonly isManagerOrCreatorOfMe: boolean;
  /** Builds the page's sections again; call it after a write. */
  refresh(): void;
}

/** Whoever was taken out of a group keeps its chat, but not the switches that only members have. */
export function isOutOfGroup({
  channel,
  channelInfo,
  subscribers = [],
  subscriberOfMe,
}: ChannelSettingRouteData): boolean {
  // Of a very large group not all members are known here.
  const isWhole = channelInfo?.orgData.group_type !== SuperGroup && subscribers.length > 0;
  return channel.channelType === ChannelTypeGroup && isWhole && !subscriberOfMe;
}
