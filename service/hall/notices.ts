/*
 * Posts a notice to a group when somebody joins or leaves it. Both functions read the hall's
 * public settings at the moment of the call, stop if their notice is switched off, and otherwise
 * hand the text to `announce`.
 */
import { SystemType } from '../../src/im/wire.ts';
import { announce } from '../im/groups.ts';
import { noticeMessage } from '../im/systemMessages.ts';
import type { Service } from '../Service.ts';
import { hallOf } from './settings.ts';

/** What a group says to whoever comes and about whoever goes, if its managers want it to. */

export function greet(service: Service, groupNo: string, uid: string): void {
  const { member_join_notice_enabled, welcome_text } = hallOf(service.store, groupNo).public;
  if (!member_join_notice_enabled) return;
  // `||` rather than `??`, so an empty text gets the default, too.
  const text = welcome_text || '欢迎加入本群';
  announce(service, groupNo, noticeMessage(service.store, SystemType.addMembers, uid, text));
}

export function sayGoodbye(service: Service, groupNo: string, uid: string): void {
  const { member_leave_notice_enabled, member_leave_notice_text } = hallOf(service.store, groupNo).public;
  if (!member_leave_notice_enabled) return;
  const text = member_leave_notice_text || '退出群聊';
  announce(service, groupNo, noticeMessage(service.store, SystemType.removeMembers, uid, text));
}
