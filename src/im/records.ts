/**
 * People, groups and members as the service's replies carry them. Page and service import the same types, so that
 * a field can't be renamed on one side only. Flags are the numbers 0 and 1, times are seconds.
 */

interface ChatRecord {
  name: string;
  /** A path below the service's address, or a whole address. */
  logo: string;
  /** What the viewer calls the person or group; "" for nothing. */
  remark: string;
  /** The viewer's switches. The pin flag stands under both names. */
  mute: number;
  top: number;
  stick: number;
  save: number;
  receipt: number;
  chat_pwd_on: number;
  online: number;
  /** 0 for never. */
  last_offline: number;
  /** "system", "customerService", "visitor" or "". */
  category: string;
  robot: number;
  /** The relation to the viewer: 0 stranger, 1 friend, and in `status` 2 for somebody who was blacklisted. */
  follow: number;
  status: number;
  be_deleted: number;
  be_blacklist: number;
  notice: string;
  /** Fields of the same record, and for those who serve a visitor what is known of them. */
  extra: Received<VisitorRecord>;
}

export interface PersonRecord extends ChatRecord {
  uid: string;
  short_no: string;
  sex: number;
  /** How the friendship began. */
  source_desc: string;
}

export interface GroupRecord extends ChatRecord {
  group_no: string;
  forbidden: number;
  /** Joining takes somebody's consent. */
  invite: number;
  forbidden_add_friend: number;
  allow_view_history_msg: number;
  member_count: number;
  /** 1 for a group whose members are read page by page. */
  group_type: number;
  notice_editor_uid: string;
  notice_editor_name: string;
  notice_updated_at: number;
  notice_can_edit: boolean;
}

/** What customer service knows of a visitor. */
export interface VisitorRecord {
  address: string;
  email: string;
  phone: string;
  ip_address: string;
  created_at: string;
  device: { device?: string; model?: string; os?: string; version?: string };
}

export interface MemberRecord {
  group_no: string;
  uid: string;
  name: string;
  remark: string;
  /** 0 member, 1 owner, 2 manager. */
  role: number;
  version: number;
  /** 1 normal, 2 blacklisted. */
  status: number;
  is_deleted: number;
  created_at: string;
  invite_uid: string;
  /** Lets others ask this member for friendship. */
  vercode: string;
}

/** A record as the page gets it: any field may be missing, and there may be others. */
export type Received<Record> = Partial<Record> & { [field: string]: unknown };

/** The record of a person or a group. */
export type ChannelReply = Received<PersonRecord & GroupRecord>;

/** What the page keeps of a channel's record: its fields as they came, and a few of its own. */
export type ChannelData = Received<
  Omit<PersonRecord & GroupRecord & VisitorRecord, 'extra'> & {
    /** The remark, else the name. */
    displayName: string;
    /** The sign beside the name. */
    identityIcon: string;
    identitySize: { width: string; height: string };
    /** Stands in until the record itself has been read. */
    isStandIn: boolean;
  }
>;
