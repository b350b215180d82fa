import type { ChatRef } from './wire';

/** One switch of one's own side of a chat, or what one calls it. */
export interface ChatSettings {
  mute?: number;
  top?: number;
  save?: number;
  receipt?: number;
  chat_pwd_on?: number;
  remark?: string;
}

/** One that holds for everybody in a group. */
export interface GroupSettings {
  invite?: number;
  forbidden?: number;
  forbidden_add_friend?: number;
  allow_view_history_msg?: number;
}

interface Members {
  members: string[];
}

interface Phone {
  zone: string;
  phone: string;
}

/** Goes with every login and registration. */
export interface LoginDevice {
  flag: 1;
  device: { device_id: string };
}

/**
 * What pages send to the service, by address; what it answers stands in `records.ts`. Halls, moments, the wallet,
 * decorations and calls keep theirs beside their own records. Flags are the numbers 0 and 1.
 */
export interface Requests {
  // Before somebody is logged in
  /** By password or, as "sms", with a code. */
  'user/login': Partial<Phone> & { username?: string; password?: string; login_type?: 'sms'; code?: string };
  'user/register': Phone & { password: string; code: string; name: string; invite_code: string };
  'user/sms/logincode': Phone;
  'user/sms/registercode': Phone;
  'user/sms/forgetpwd': Phone;
  'user/pwdforget': Phone & { pwd: string; code: string };

  // People
  'user/current': { name?: string; sex?: string };
  'user/chatpwd': { login_pwd: string; chat_pwd: string };
  'users/:uid/setting': ChatSettings;
  'friend/apply': { to_uid: string; remark: string; vercode: string };
  'friend/sure': { token: string };
  'friend/remark': { uid: string; remark: string };
  label: { name: string; member_uids: string[]; group_ids: string[] };
  /** An absent `group_ids` leaves the groups alone. */
  'label/:id': { name: string; member_uids: string[]; group_ids?: string[]; version?: number };

  // Groups
  'group/create': Members & { request_id: string };
  'groups/:no': { name?: string; notice?: string };
  'groups/:no/members': Members;
  'groups/:no/members/:uid': { remark: string };
  'groups/:no/setting': ChatSettings & GroupSettings;
  'groups/:no/blacklist': { uids: string[] };

  // Chats
  'conversation/sync': { msg_count: number };
  'conversation/extra/sync': { version: number };
  'conversations/:id/:type/extra': {
    browse_to: number;
    keep_message_seq: number;
    keep_offset_y: number;
    draft: string;
  };
  'coversation/clearUnread': ChatRef & { unread: number };
  'search/global': Partial<ChatRef> & {
    keyword: string;
    page: number;
    limit: number;
    content_type: number[];
    only_message?: number;
  };

  // Messages
  /** One of the list that is deleted. */
  message: ChatRef & { message_id: string; message_seq: number };
  'message/channel/sync': ChatRef & {
    limit: number;
    start_message_seq: number;
    end_message_seq: number;
    pull_mode?: number;
  };
  'message/edit': ChatRef & { message_id: string; message_seq: number; content_edit: string };
  'message/extra/sync': ChatRef & { extra_version: number; limit: number };
  'message/offset': ChatRef & { message_seq: number };
  'message/readed': ChatRef & { message_ids: string[] };
  'message/reminder/mentions/clear': ChatRef & { up_to_message_seq: number };
  'message/reminder/sync': { version: number; limit: number; channel_ids: string[] };
  /** In the address. */
  'message/revoke': ChatRef & { message_id: string; client_msg_no: string };
  favorites: { type: number; unique_key: string; author_name: string; author_uid: string; payload: object };
}
