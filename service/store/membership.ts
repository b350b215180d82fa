import { GroupRole, SubscriberStatus } from '../../src/base/Service/Const.ts';
import { groupKey } from './channels.ts';
import type { Group, Member } from './records.ts';
import type { Store } from './Store.ts';

/** A group as it begins; whoever makes one adds its number and name. */
export const blankGroup: Omit<Group, 'group_no' | 'name'> = {
  notice: '',
  avatar: '',
  category: '',
  forbidden: 0,
  invite: 0,
  forbidden_add_friend: 0,
  allow_view_history_msg: 1,
  gone: 0,
};

export interface Joining {
  role?: GroupRole;
  at: number;
  inviter?: string;
}

/** Makes `uid` a member, also when they had left before: as somebody new. */
export function join(
  store: Store,
  groupNo: string,
  uid: string,
  { role = GroupRole.normal, at, inviter = '' }: Joining,
): void {
  const version = store.next();
  store.memberRows.put(`${groupNo}|${uid}`, {
    group_no: groupNo,
    uid,
    remark: '',
    role,
    status: SubscriberStatus.normal,
    is_deleted: 0,
    version,
    created_at: at,
    invite_uid: inviter,
    joined: version,
    joined_seq: store.lastSeq(groupKey(groupNo)),
  });
}

export function leave(store: Store, groupNo: string, uid: string): void {
  store.changeMember(groupNo, uid, { is_deleted: 1, role: GroupRole.normal });
}

/** Owner and managers. */
export function managersOf(store: Store, groupNo: string): string[] {
  return [...store.membersOf(groupNo)].filter(({ role }) => role).map(({ uid }) => uid);
}

/** Who follows when the owner leaves: the manager who has been there longest, else the member. */
export function nextOwner(store: Store, groupNo: string): Member | undefined {
  const rank = ({ role }: Member) => (role === GroupRole.manager ? 0 : 1);
  return [...store.membersOf(groupNo)]
    .filter(({ role, status }) => role !== GroupRole.owner && status === SubscriberStatus.normal)
    .sort((a, b) => rank(a) - rank(b) || a.joined - b.joined)[0];
}
