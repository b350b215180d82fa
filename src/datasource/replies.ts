import { GroupRole } from '../base/Service/Const';
import { identityIcon } from '../base/Service/Convert';
import { Contacts } from '../base/Service/DataSource/DataSource';
import { ZRApp } from '../base/Service/ZRApp';
import { Channel, ChannelInfo, Subscriber } from '../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../im/wire';

// biome-ignore lint/suspicious/noExplicitAny: the service's records, whose fields are read one by one here
export type Reply = Record<string, any>;

/** What the service knows of one channel. Its flags stand elsewhere than in the records of lists. */
export function toChannelInfo(asked: Channel, reply: Reply): ChannelInfo {
  const { extra } = reply;
  const info = new ChannelInfo();
  info.channel = new Channel(reply.channel.channel_id, reply.channel.channel_type);
  info.title = reply.name;
  info.mute = reply.mute === 1;
  info.top = reply.stick === 1;
  info.online = reply.online === 1;
  info.lastOffline = reply.last_offline;
  info.orgData = {
    ...extra,
    remark: reply.remark || '',
    displayName: reply.remark || reply.name,
    receipt: reply.receipt,
    robot: reply.robot,
    status: reply.status,
    follow: reply.follow,
    category: reply.category,
    be_deleted: reply.be_deleted,
    be_blacklist: reply.be_blacklist,
    notice: reply.notice,
    ...identityIcon(reply.category),
  };
  const id = encodeURIComponent(asked.channelID);
  if (asked.channelType === ChannelTypePerson) {
    info.logo = reply.logo || `users/${id}/avatar`;
    info.orgData.shortNo = extra?.short_no || '';
  } else if (asked.channelType === ChannelTypeGroup) {
    info.logo = reply.logo || `groups/${id}/avatar`;
    info.orgData.forbidden = reply.forbidden;
    info.orgData.invite = reply.invite;
    info.orgData.save = reply.save;
    if (extra) info.orgData.forbiddenAddFriend = extra.forbidden_add_friend;
  } else {
    info.logo = reply.logo || '';
  }
  return info;
}

/** An element of a list of groups or friends. */
export function toListedChannelInfo(channel: Channel, element: Reply): ChannelInfo {
  const info = new ChannelInfo();
  info.channel = channel;
  info.title = element.name;
  info.logo = ZRApp.shared.avatarChannel(channel);
  info.mute = element.mute === 1;
  info.top = element.top === 1;
  info.orgData = { ...element, displayName: element.remark || element.name };
  return info;
}

export function toSubscriber(element: Reply): Subscriber {
  const member = new Subscriber();
  member.uid = element.uid;
  member.name = element.name;
  member.remark = element.remark;
  member.role = element.role;
  member.version = element.version;
  member.status = element.status;
  member.isDeleted = element.is_deleted;
  member.orgData = element;
  member.avatar = ZRApp.shared.avatarUser(element.uid);
  return member;
}

/** Owner, managers, others; members of one role keep their order. */
export function sortedByRole(members: Subscriber[]): Subscriber[] {
  const rank = ({ role }: Subscriber) => (role === GroupRole.owner ? 999 : role);
  return members.sort((a, b) => rank(b) - rank(a));
}

export function toContacts(element: Reply): Contacts {
  const contacts = new Contacts();
  contacts.uid = element.uid || '';
  contacts.name = element.name || '';
  contacts.remark = element.remark || '';
  if (element.version) contacts.version = String(element.version);
  contacts.avatar = ZRApp.shared.avatarUser(element.uid);
  contacts.status = element.status || 0;
  contacts.follow = element.follow || 0;
  contacts.vercode = element.vercode || '';
  return contacts;
}
