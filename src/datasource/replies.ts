import { GroupRole } from '../base/Service/Const';
import { Convert } from '../base/Service/Convert';
import { Contacts } from '../base/Service/DataSource/DataSource';
import { ZRApp } from '../base/Service/ZRApp';
import { type Channel, type ChannelInfo, Subscriber } from '../im/Channel';
import type { ChannelReply } from '../im/records';

// biome-ignore lint/suspicious/noExplicitAny: the service's records, whose fields are read one by one here
export type Reply = Record<string, any>;

/** An element of a list of groups or friends. */
export function toListedChannelInfo(channel: Channel, element: ChannelReply): ChannelInfo {
  const info = Convert.toChannelInfo(channel, element);
  info.logo = ZRApp.shared.avatarChannel(channel);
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
  contacts.shortNo = element.short_no || '';
  return contacts;
}
