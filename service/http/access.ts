import { SubscriberStatus } from '../../src/base/Service/Const.ts';
import {
  ChannelTypeCustomerService,
  ChannelTypeGroup,
  ChannelTypePerson,
  type ChatRef,
} from '../../src/im/wire.ts';
import { channelKey } from '../store/channels.ts';
import type { Group, Member } from '../store/records.ts';
import type { Store } from '../store/Store.ts';
import type { Fields } from './fields.ts';
import { Refusal } from './Refusal.ts';

const TYPES = [ChannelTypePerson, ChannelTypeGroup, ChannelTypeCustomerService];

/** The key of a chat that `uid` may read and act in. */
export function chatOf(store: Store, uid: string, id: string, type: number): string {
  const key = channelKey(uid, id, type);
  if (!TYPES.includes(type)) throw new Refusal('找不到该聊天');
  const open = type === ChannelTypeGroup ? store.takesPart(uid, key) : !!store.users.get(id);
  if (!open) throw new Refusal('你不在该聊天中');
  return key;
}

/** The same for the usual fields `channel_id` and `channel_type`. */
export function chatIn(store: Store, uid: string, fields: Fields<Partial<ChatRef>>): string {
  return chatOf(store, uid, fields.text('channel_id'), fields.int('channel_type'));
}

/** The key of a chat that `uid` may tidy up in their own list: also a group that they were removed from. */
export function listedChat(store: Store, uid: string, id: string, type: number): string {
  const wasMember = type === ChannelTypeGroup && !!store.memberRecord(id, uid);
  return wasMember ? channelKey(uid, id, type) : chatOf(store, uid, id, type);
}

/** Strangers could otherwise reach anybody through a new group, and so could those who are on a blacklist. */
export function refuseStrangers(store: Store, by: string, uids: string[]): void {
  const out = uids.find((uid) => !store.relation(by, uid)?.friend || store.relation(uid, by)?.black);
  if (out === undefined) return;
  throw new Refusal(
    `无法邀请“${store.users.get(out)?.name ?? ''}”：只能邀请好友，且对方未将邀请人加入黑名单`,
  );
}

export function groupOf(store: Store, uid: string, groupNo: string): { group: Group; me: Member } {
  const group = store.groups.get(groupNo);
  const me = store.member(groupNo, uid);
  if (!group || group.gone || me?.status !== SubscriberStatus.normal) throw new Refusal('你不在该群聊中');
  return { group, me };
}

/** Like `groupOf`, for what only owner and managers may do. */
export function managedGroup(store: Store, uid: string, groupNo: string): { group: Group; me: Member } {
  const found = groupOf(store, uid, groupNo);
  if (!found.me.role) throw new Refusal('只有群主和管理员可以操作');
  return found;
}
