import type { SystemPayload } from '../../src/im/wire.ts';
import type { Service } from '../Service.ts';
import { groupKey } from '../store/channels.ts';
import { join } from '../store/membership.ts';
import { SYSTEM_UID } from './Events.ts';
import { addedMessage } from './systemMessages.ts';

/** A line in the group's chat. `more` are people who read it though they are no longer members. */
export function announce({ chat }: Service, groupNo: string, payload: SystemPayload, more?: string[]): void {
  chat.post({ channel: groupKey(groupNo), from: SYSTEM_UID, payload, red_dot: 0 }, undefined, more);
}

/** Members, their roles or their number have changed. */
export function membersChanged(service: Service, groupNo: string): void {
  const { events, families } = service;
  for (const family of families) family.membersChanged?.(service, groupNo);
  const about = { channel: groupKey(groupNo) };
  events.command({ group: groupNo }, { ...about, cmd: 'memberUpdate', param: { group_no: groupNo } });
  events.command({ group: groupNo }, { ...about, cmd: 'channelUpdate' });
}

/**
 * The group's events no longer reach them, but their pages must learn that they are out. Nothing stays unread there,
 * since they can't read it any more.
 */
export function tellRemoved({ store, events }: Service, groupNo: string, uids: string[]): void {
  if (!uids.length) return;
  const channel = groupKey(groupNo);
  for (const uid of uids) {
    store.changeSide(uid, channel, { read_seq: store.lastSeq(channel), unread: 0 });
    const open = [...store.remindersOf(uid)].filter((one) => one.channel === channel && !one.done);
    for (const { id } of open) store.reminders.patch(String(id), { done: 1, version: store.next() });
  }
  events.command({ uids }, { channel, cmd: 'memberUpdate', param: { group_no: groupNo } });
  events.command({ uids }, { channel, cmd: 'unreadClear', param: { unread: 0 } });
  events.command({ uids }, { channel, cmd: 'syncReminders' });
}

/**
 * Something else that members' records carry has changed, such as a name. It comes without the chat: there it
 * would reset everything that hangs on who belongs to the group.
 */
export function memberRecordsChanged({ events }: Service, groupNo: string): void {
  events.command({ group: groupNo }, { cmd: 'memberUpdate', param: { group_no: groupNo } });
}

/** Those who are members already stay as they are. */
export function addMembers(service: Service, groupNo: string, by: string, uids: string[]): void {
  const { store, clock, families } = service;
  const added = uids.filter((uid) => !store.member(groupNo, uid));
  if (!added.length) return;
  const before = new Map(added.map((uid) => [uid, store.memberRecord(groupNo, uid)]));
  for (const uid of added) join(store, groupNo, uid, { at: clock.seconds(), inviter: by });
  announce(service, groupNo, addedMessage(store, by, added));
  for (const family of families) {
    for (const [uid, member] of before) family.joined?.(service, groupNo, uid, member);
  }
  membersChanged(service, groupNo);
}
