/*
 * Turns members into table rows with avatar, group name and a remove action. It keeps no list of
 * its own, so a removed member's row goes only when the caller passes new `members`.
 */
import { groupNameOf } from '../base/Components/ChannelSetting/memberNames';
import { SmallTableEdit } from '../base/Components/List/SmallTableEdit';
import { toast } from '../base/Components/Look/toast';
import { ZRApp } from '../base/Service/ZRApp';
import { failureMessage } from '../base/Utils/Failure';
import type { Subscriber } from '../im/Channel';

export interface MemberTableProps {
  members: Subscriber[];
  addTitle: string;
  onAdd: () => void;
  /**
   * Left out, every member can be removed.
   */
  canRemove?: (member: Subscriber) => boolean;
  /**
   * Must reject on failure: the row's action catches that and shows it as a toast.
   */
  remove: (uid: string) => Promise<unknown>;
}

/** Members with a common role or state, who can be added and taken out. */
export function MemberTable({ members, addTitle, onAdd, canRemove = () => true, remove }: MemberTableProps) {
  const items = members.map((member) => ({
    id: member.uid,
    icon: ZRApp.shared.avatarUser(member.uid),
    name: groupNameOf(member),
    showAction: canRemove(member),
    onAction: () =>
      remove(member.uid).catch((failure) => toast.error(failureMessage(failure, '移除失败，请重试'))),
  }));
  return <SmallTableEdit items={items} addTitle={addTitle} onAdd={onAdd} />;
}
