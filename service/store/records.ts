import type { GroupRole, SubscriberStatus } from '../../src/base/Service/Const.ts';
import type { VisitorRecord } from '../../src/im/records.ts';
import type { ChatSettings } from '../../src/im/requests.ts';
import type { Payload } from '../../src/im/wire.ts';

/** Rows as they are kept. Optional fields are absent until they first get a value; empty is "" or 0, never undefined. */

export interface User {
  uid: string;
  name: string;
  /** Zone and number, such as "008613800000001"; "" for accounts that nobody logs in to. */
  phone: string;
  short_no: string;
  sex: number;
  password: string;
  chat_pwd: string;
  /** "", "system", "customerService" or "visitor". */
  category: string;
  avatar: string;
  /** Seconds; 0 while never seen. */
  last_offline: number;
  /** Number of the newest event while a page of theirs was last open. */
  heard_event?: number;
  /** Lets someone ask for friendship who found this account by number or QR code. */
  vercode: string;
}

export interface Visitor extends VisitorRecord {
  uid: string;
}

/** A login. Its key is the digest of the token, which itself is kept nowhere. */
export interface Session {
  uid: string;
  device_id: string;
  at: number;
  /** When the user logged out. */
  ended?: number;
}

export interface Group {
  group_no: string;
  name: string;
  notice: string;
  /** Who wrote the notice, and when (seconds). */
  notice_editor?: string;
  notice_at?: number;
  avatar: string;
  category: string;
  forbidden: number;
  invite: number;
  forbidden_add_friend: number;
  allow_view_history_msg: number;
  /** 1 after it was disbanded. */
  gone: number;
}

export interface Member {
  group_no: string;
  uid: string;
  remark: string;
  role: GroupRole;
  status: SubscriberStatus;
  is_deleted: number;
  version: number;
  created_at: number;
  invite_uid: string;
  /** Counter and last message at the time of joining: nothing earlier is delivered or, when history is closed, shown. */
  joined: number;
  joined_seq: number;
}

/** What `uid` thinks of `other`; each side has its own. */
export interface Relation {
  uid: string;
  other: string;
  remark: string;
  friend: number;
  black: number;
  /** 1 for no friend who has stood among the contacts: pages still have to hear that they left. */
  is_deleted: number;
  source: string;
  version: number;
}

export interface FriendApply {
  from: string;
  to: string;
  remark: string;
  token: string;
  /** How the asker found the other. */
  source: string;
  /** 0 open, 1 accepted. */
  status: number;
  unread: number;
  at: number;
}

/** A named set of people and groups that one user keeps. */
export interface Label {
  id: number;
  uid: string;
  name: string;
  members: string[];
  groups: string[];
  version: number;
}

export interface StoredMessage {
  id: string;
  channel: string;
  seq: number;
  /** The sender's own number of the message. */
  no: string;
  client_seq: number;
  from: string;
  at: number;
  setting: number;
  red_dot: number;
  payload: Payload;
  /** Only owner and managers see it. */
  for_managers?: 1;
  /** Who did what the service tells of: nothing new to them. */
  by?: string;
}

/** People whom a member wants to bring into a group that checks who joins. */
export interface Invitation {
  no: string;
  group_no: string;
  by: string;
  uids: string[];
  /** The message that asks the managers. */
  message_id: string;
  state: 'open' | 'passed' | 'refused';
}

/** What happened to a message later. */
export interface Extra {
  id: string;
  channel: string;
  seq: number;
  version: number;
  revoke?: number;
  revoker?: string;
  edited_at?: number;
  content_edit?: Payload;
  readers?: number;
}

/** One user's side of a chat: how far it is read, what is hidden, the user's switches and draft. */
export interface Side extends ChatSettings {
  uid: string;
  channel: string;
  /** Up to here the client has told how many messages are unread, and `unread` is what it said. */
  read_seq?: number;
  unread?: number;
  /** Cleared history: nothing up to here is shown. */
  offset_seq?: number;
  /** The conversation was deleted here and comes back with a newer message. */
  closed_seq?: number;
  deleted?: number[];
  browse_to?: number;
  keep_message_seq?: number;
  keep_offset_y?: number;
  draft?: string;
  extra_version?: number;
}

export interface Reminder {
  id: number;
  uid: string;
  channel: string;
  message_id: string;
  message_seq: number;
  reminder_type: number;
  text: string;
  is_locate: number;
  done: number;
  version: number;
}

/** Who gets an event: the members that a group has, and the people named. */
export interface Audience {
  group?: string;
  uids?: string[];
}

/** A numbered event: a stored message, or a command of its own. */
export interface EventRow {
  n: number;
  to: Audience;
  channel: string;
  seq?: number;
  command?: { id: string; no: string; from: string; at: number; cmd: string; param: object };
}

/** A kept message or content. */
export interface Favorite {
  uid: string;
  key: string;
  type: number;
  kind: string;
  payload: Record<string, unknown>;
  author_uid: string;
  author_name: string;
  /** Milliseconds; 0 while never used. */
  created_at: number;
  used_at: number;
}

export interface HallFavorite {
  uid: string;
  group_no: string;
  at: number;
}
