import { createHmac } from 'node:crypto';
import { ChannelTypeCustomerService } from '../../src/im/wire.ts';
import { channelID, channelKey, groupOfChannel } from './channels.ts';
import type { Store } from './Store.ts';

/**
 * The code that a friend request must carry. Each user has one for whoever found them by number, QR code or
 * card; a group's members get another that is good only while that group lets its members make friends.
 */
export function groupVercode(store: Store, uid: string, groupNo: string): string {
  const user = store.users.get(uid);
  if (!user?.vercode || store.groups.get(groupNo)?.forbidden_add_friend) return '';
  return `${groupNo}~${createHmac('sha256', user.vercode).update(groupNo).digest('hex').slice(0, 24)}`;
}

/** How `uid` came by the code; nothing when it isn't one of `other`'s or no longer good. */
export function sourceOfVercode(store: Store, uid: string, other: string, code: string): string | undefined {
  const user = store.users.get(other);
  if (!user?.vercode || !code) return undefined;
  if (code === user.vercode) return '通过账号或名片添加';
  const groupNo = code.slice(0, Math.max(0, code.lastIndexOf('~')));
  const group = store.groups.get(groupNo);
  const together = store.isMember(groupNo, uid) && store.member(groupNo, other);
  if (!group || !together || groupVercode(store, other, groupNo) !== code) return undefined;
  return `来自群聊“${group.name}”`;
}

/** Whether this visitor has turned to `uid` as customer service. */
export function serves(store: Store, uid: string, visitor: string): boolean {
  if (!store.visitors.get(visitor)) return false;
  const chat = store.messagesOf(channelKey(uid, visitor, ChannelTypeCustomerService));
  return chat.some(({ from }) => from === visitor);
}

/** Everybody on whose page `uid` may be seen: friends, members of common groups, partners of a chat, and `uid`. */
export function acquaintances(store: Store, uid: string): string[] {
  const known = new Set([uid]);
  for (const { other } of store.relationsOf(uid)) known.add(other);
  for (const channel of store.chatsOf(uid)) {
    const group = groupOfChannel(channel);
    if (group === undefined) known.add(channelID(uid, channel));
    else for (const member of store.membersOf(group)) known.add(member.uid);
  }
  return [...known];
}
