/**
 * What travels over the connection between client and service. Both sides import this one file, so a
 * frame can't change on one side only. Every frame is one JSON text.
 */

export const WIRE_VERSION = 1;
/** A larger frame ends the connection. */
export const MAX_FRAME_BYTES = 1024 * 1024;
/** The client sends a ping this often; a side that hears nothing for HEARTBEAT_LIMIT_MS gives the socket up. */
export const HEARTBEAT_MS = 10_000;
export const HEARTBEAT_LIMIT_MS = 25_000;

export const ChannelTypePerson = 1;
export const ChannelTypeGroup = 2;
/** A chat between two, like a person chat, but kept apart from it. */
export const ChannelTypeCustomerService = 3;

/** Content types that the connection client itself knows; features register all others. */
export const ContentType = {
  unknown: 0,
  text: 1,
  signal: 98,
  command: 99,
  systemFirst: 1000,
  systemLast: 2000,
  /** Results of calls. */
  callFirst: 9989,
  callLast: 9999,
  /** What happens in a hall, told in its chat. */
  hallEvent: 10_200,
} as const;

/** The system messages that say more than their text. */
export const SystemType = {
  addMembers: 1002,
  removeMembers: 1003,
  channelUpdate: 1005,
  newGroupOwner: 1008,
  approveGroupMember: 1009,
} as const;

/** Bits of a message's one-byte `setting`. */
export const SettingBit = { receipt: 1 << 7, signal: 1 << 5 } as const;

/** `pull_mode` of a page of messages: towards older or towards newer ones. */
export const PullMode = { down: 0, up: 1 } as const;
export type PullMode = (typeof PullMode)[keyof typeof PullMode];

export const ReminderType = { mentionMe: 1, joinGroupApply: 2 } as const;

/** A chat, as whoever reads or sends this sees it. */
export interface ChatRef {
  channel_id: string;
  channel_type: number;
}

/**
 * What the service tells pages beside messages, and what each command carries beside its chat. Features add theirs
 * beside their records: `declare module '…/im/wire' { interface Commands { … } }`
 */
export interface Commands {
  channelUpdate: Partial<ChatRef> | undefined;
  conversationDeleted: { disbanded: number } | undefined;
  /** Both sides hear of it: `to_uid` had asked, `from_uid` agreed. */
  friendAccept: { to_uid: string; from_uid: string };
  friendDeleted: undefined;
  friendRequest: { apply_uid: string; apply_name: string; remark: string; token: string };
  groupAvatarUpdate: { group_no: string };
  memberUpdate: { group_no: string };
  messageRevoke: { message_id: string };
  onlineStatus: { uid: string; online: number };
  syncConversationExtra: undefined;
  syncMessageExtra: undefined;
  syncReminders: undefined;
  typing: { from_uid: string; from_name: string };
  /** `cleared_seq` names the last message that the user has cleared, if that is why the count has changed. */
  unreadClear: { unread: number; cleared_seq?: number };
  userAvatarUpdate: { uid: string };
}

/** What a page reads of it. */
export type CommandParam<Name extends keyof Commands> = NonNullable<Commands[Name]> & ChatRef;

/** The mention record of a text, under the payload key "mention". `all` is 1 for everybody. */
export interface MentionPayload {
  all?: number;
  uids?: string[];
}

/** The quote of a replied message, under the payload key "reply". */
export interface ReplyPayload {
  /** "" for a message that was still on its way: then `client_msg_no` names it, and the service fills in the rest. */
  message_id: string;
  client_msg_no?: string;
  message_seq: number;
  from_uid: string;
  from_name: string;
  payload: Payload;
}

/** A message's content as it travels. Every payload names its content type. */
export interface Payload {
  type: number;
  mention?: MentionPayload;
  reply?: ReplyPayload;
  [key: string]: unknown;
}

/**
 * A system message (types 1000 to 2000). "{0}", "{1}" ... in `content` stand for the names in `extra`;
 * a reader who is one of them reads "你".
 */
export interface SystemPayload extends Payload {
  content: string;
  extra?: { uid: string; name: string }[];
}

export interface CommandPayload extends Payload {
  cmd: string;
  param: unknown;
}

export interface WireMessage {
  /** Decimal text of up to 19 digits: never a number, which would lose its last digits. */
  message_id: string;
  /** Counts from 1 without gaps in each channel; 0 for commands and messages that aren't kept. */
  message_seq: number;
  client_msg_no: string;
  client_seq: number;
  from_uid: string;
  /** In a person chat the other person, as seen by whoever receives the frame. */
  channel_id: string;
  channel_type: number;
  /** Seconds. */
  timestamp: number;
  setting: number;
  header: { red_dot: number; no_persist: number };
  payload: Payload;
}

/** First frame of every connection: the token travels here and never in the address. */
export interface ConnectFrame {
  t: 'connect';
  version: number;
  uid: string;
  token: string;
  device_id: string;
  /** Number of the last event that this page has handled; absent on a freshly loaded page. */
  resume?: number;
}

export interface SendFrame {
  t: 'send';
  client_seq: number;
  /** Repeats with the same number are acknowledged again and stored once. */
  client_msg_no: string;
  channel_id: string;
  channel_type: number;
  setting: number;
  payload: Payload;
}

export type ClientFrame = ConnectFrame | SendFrame | { t: 'ping' };

/** Reason codes of acknowledgements, connection refusals and closed connections. */
export const Reason = {
  unknown: 0,
  success: 1,
  authFail: 2,
  subscriberNotExist: 3,
  inBlacklist: 4,
  channelNotExist: 5,
  payloadError: 9,
  notAllowSend: 11,
  kicked: 12,
  systemError: 15,
} as const;

export interface ConnectAckFrame {
  t: 'connack';
  reason: number;
  /** The newest event of this user at this moment: where a later `resume` starts. */
  event: number;
  /** 1 when the events after `resume` are no longer held, so that the client must sync everything anew. */
  gap: number;
  /** Milliseconds by the service's clock; absent in a refusal. */
  time?: number;
}

export interface SendAckFrame {
  t: 'sendack';
  client_seq: number;
  client_msg_no: string;
  /** "" and 0 when the message was refused. */
  message_id: string;
  message_seq: number;
  timestamp: number;
  reason: number;
}

/**
 * A message or command (payload type 99) for this user. Numbered events are held by the service and come
 * again, in order, after a reconnect; live ones (typing, online status, calls, effects) have event 0.
 * Numbers grow but have gaps. The connection that sent a message gets its acknowledgement instead of the
 * event, all others of that user the event; after a reconnect own messages come too: match `client_msg_no`.
 */
export interface EventFrame {
  t: 'event';
  event: number;
  message: WireMessage;
}

export type ServerFrame =
  | ConnectAckFrame
  | SendAckFrame
  | EventFrame
  | { t: 'pong' }
  /** Sent before the service closes a connection for good, such as after a newer login. */
  | { t: 'disconnect'; reason: number };
