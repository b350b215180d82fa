import { SubscriberStatus } from '../../src/base/Service/Const.ts';
import { HallErrorCode } from '../../src/hall/core/records/common.ts';
import { Refusal } from '../http/Refusal.ts';
import type { Member } from '../store/records.ts';
import type { Store } from '../store/Store.ts';

/** Whoever belongs to the group may read its hall. */
export function hallMember(store: Store, uid: string, groupNo: string): Readonly<Member> {
  const group = store.groups.get(groupNo);
  if (!group || group.gone) throw new Refusal('群聊不存在', 404, { code: HallErrorCode.groupNotFound });
  const member = store.member(groupNo, uid);
  if (member?.status !== SubscriberStatus.normal)
    throw new Refusal('你不在该群聊中', 403, { code: HallErrorCode.notMember });
  return member;
}

/** Owner and managers run the hall. */
export function hallManager(store: Store, uid: string, groupNo: string): Readonly<Member> {
  const member = hallMember(store, uid, groupNo);
  if (!member.role) throw denied();
  return member;
}

export const denied = (msg = '没有权限进行此操作') =>
  new Refusal(msg, 403, { code: HallErrorCode.permissionDenied });

/** A rule that the request breaks: `msg` is a sentence for people, `reason` may be a word for pages. */
export const invalid = (msg: string, reason = msg) =>
  new Refusal(msg, 422, { code: HallErrorCode.validationFailed, details: { reason } });

export const missing = (msg: string) => new Refusal(msg, 404, { code: HallErrorCode.resourceNotFound });
