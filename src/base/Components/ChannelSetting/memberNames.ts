import type { Subscriber } from '../../../im/Channel';
import { GroupRole } from '../../Service/Const';

/** How a member is called in the group. */
export function groupNameOf({ remark, name }: Pick<Subscriber, 'remark' | 'name'>): string {
  return remark || name;
}

/** The same, but what the user has noted down for the person comes first. */
export function knownNameOf(member: Pick<Subscriber, 'remark' | 'name'>, contactRemark = ''): string {
  return [contactRemark, member.remark].find((name) => name?.trim()) ?? member.name;
}

export function roleTextOf({ role }: Pick<Subscriber, 'role'>): string {
  if (role === GroupRole.owner) return '群主';
  return role === GroupRole.manager ? '管理员' : '';
}
