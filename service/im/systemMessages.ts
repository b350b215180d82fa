import type { SystemPayload } from '../../src/im/wire.ts';
import { SystemType } from '../../src/im/wire.ts';
import type { Store } from '../store/Store.ts';

/** Lines that the service writes into a group's chat. A reader who is named in one reads "你" there. */

const named = (store: Store, uids: string[]) =>
  uids.map((uid) => ({ uid, name: store.users.get(uid)?.name ?? '' }));

/** "{1}、{2}、{3}" for names from that place on. */
const places = (count: number, first: number) =>
  Array.from({ length: count }, (_, index) => `{${first + index}}`).join('、');

export function addedMessage(store: Store, by: string, uids: string[]): SystemPayload {
  const content = `{0} 邀请 ${places(uids.length, 1)} 加入了群聊`;
  return { type: SystemType.addMembers, content, extra: named(store, [by, ...uids]) };
}

/** Asks the managers whether they may join. */
export function approvalMessage(store: Store, by: string, uids: string[], invite_no: string): SystemPayload {
  const content = `{0} 想邀请 ${places(uids.length, 1)} 加入群聊`;
  return { type: SystemType.approveGroupMember, content, extra: named(store, [by, ...uids]), invite_no };
}

export function removedMessage(store: Store, by: string, uids: string[]): SystemPayload {
  const content = `{0} 将 ${places(uids.length, 1)} 移出了群聊`;
  return { type: SystemType.removeMembers, content, extra: named(store, [by, ...uids]) };
}

export function leftMessage(store: Store, uid: string): SystemPayload {
  return { type: SystemType.removeMembers, content: '{0} 退出了群聊', extra: named(store, [uid]) };
}

// What users have written stands among the people, so that no bracket in it can be taken for a place.

/** A group's own words for somebody who comes or goes. */
export function noticeMessage(store: Store, type: number, uid: string, text: string): SystemPayload {
  return { type, content: '{0} {1}', extra: [...named(store, [uid]), { uid: '', name: text }] };
}

export function changedMessage(
  store: Store,
  by: string,
  field: 'name' | 'notice',
  value: string,
): SystemPayload {
  const content = field === 'name' ? '{0} 将群聊名称改为“{1}”' : '{0} 更新了群公告：{1}';
  return {
    type: SystemType.channelUpdate,
    content,
    extra: [...named(store, [by]), { uid: '', name: value }],
  };
}

export function newOwnerMessage(store: Store, uid: string): SystemPayload {
  return { type: SystemType.newGroupOwner, content: '{0} 已成为新群主', extra: named(store, [uid]) };
}
