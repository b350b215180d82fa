import { SystemType } from '../../im/wire';

/** Fixed ids of the endpoint registry, and the prefixes of generated ones. */
export const EndpointID = {
  loginWidget: 'loginWidget',
  homeWidget: 'homeWidget',
  routePrefix: 'route:',
  menusPrefix: 'menus:',
  conversationListItem: 'conversationList.item',
  showConversation: 'showConversation',
  /** Called with a channel after its messages were cleared, so that an open view empties itself. */
  clearChannelMessages: 'clearChannelMessages',
  emojiService: 'emojiService',
  userInfoActionMenus: 'userinfo.actions',
  startP2PCall: 'userinfo.p2pcall',
  openCustomerService: 'customerservice.open',
  /** The entry of the menu for new chats that leads to the page for it. */
  addFriend: 'chatmenus.addfriend',
} as const;

export const EndpointCategory = {
  routes: 'routes',
  menus: 'menus',
  channelSetting: 'channelSetting',
  userInfo: 'userInfo',
  channelManage: 'channelManage',
  contactsHeader: 'contactsHeader',
  messageContextMenus: 'messageContextMenus',
  friendApplyDataChange: 'friendApplyDataChange',
  chatMenusPopover: 'chatMenusPopover',
  chatToolbars: 'chatToolbars',
  channelHeaderRightItems: 'channelHeaderRightItems',
  channelHeaderBelowItems: 'channelHeaderBelowItems',
  conversationListMetadata: 'conversationListMetadata',
  conversationListAvatarBadges: 'conversationListAvatarBadges',
  messageSenderAccessories: 'messageSenderAccessories',
  conversationFloatingLayers: 'conversationFloatingLayers',
  chatPageLayers: 'chatPageLayers',
  organizational: 'organizational',
  organizationalLayer: 'organizationalLayer',
  meInfoRows: 'meInfoRows',
} as const;

/** Sort keys under which the items of the chat toolbar are registered. */
export const CHAT_TOOLBAR_SORT = {
  emoji: 10,
  voice: 20,
  image: 30,
  card: 40,
  file: 50,
  screenshot: 60,
  favorite: 70,
} as const;

export type ChatTool = keyof typeof CHAT_TOOLBAR_SORT;

export enum GroupRole {
  normal = 0,
  owner = 1,
  manager = 2,
}

export enum SubscriberStatus {
  unknown = 0,
  normal = 1,
  blacklist = 2,
}

/** The relation to another user, as the service gives it in `follow` or `status`. */
export enum UserRelation {
  stranger = 0,
  friend = 1,
  blacklist = 2,
}

/** Content types of the application; negative ones are rows of the message list that never travel. */
export const MessageContentTypeConst = {
  historySplit: -3,
  typing: -2,
  time: -1,
  image: 2,
  gif: 3,
  voice: 4,
  smallVideo: 5,
  location: 6,
  card: 7,
  file: 8,
  mergeForward: 11,
  lottieSticker: 12,
  lottieEmojiSticker: 13,
  joinOrganization: 16,
  screenshot: 20,
  ...SystemType,
  rtcResult: 9989,
  rtcSwitchToVideo: 9990,
  rtcSwitchToVideoReply: 9991,
  rtcCancel: 9992,
  rtcSwitchToAudio: 9993,
  rtcData: 9994,
  rtcMissed: 9995,
  rtcReceived: 9996,
  rtcRefue: 9997,
  rtcAccept: 9998,
  rtcHangup: 9999,
} as const;

/** Content types that are known but can't be shown by this build. */
export const unsupportMessageTypes: readonly number[] = [];

/** Why a send was refused; 2 as a connection's reason means that the login is no longer valid. */
export const MessageReasonCode = {
  reasonUnknown: 0,
  reasonSuccess: 1,
  reasonAuthFail: 2,
  reasonSubscriberNotExist: 3,
  reasonInBlacklist: 4,
  reasonChannelNotExist: 5,
  reasonUserNotOnNode: 6,
  reasonSenderOffline: 7,
  reasonMsgKeyError: 8,
  reasonPayloadDecodeError: 9,
  reasonForwardSendPacketError: 10,
  reasonNotAllowSend: 11,
  reasonConnectKick: 12,
  reasonNotInWhitelist: 13,
  reasonQueryTokenError: 14,
  reasonSystemError: 15,
} as const;

/** A message's order is its sequence times this, which leaves room for unsent ones in between. */
export const OrderFactor = 10000;
