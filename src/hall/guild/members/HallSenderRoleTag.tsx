import { memo, useSyncExternalStore } from 'react';
import { HallRoleChip } from '../../core/views/HallRoleChip';
import { senderRolesOf } from './senderRoles';

/** What the sender of a message is in the hall, drawn anew only when that changes. */
export const HallSenderRoleTag = memo(function HallSenderRoleTag(props: { groupNo: string; uid: string }) {
  const roles = senderRolesOf(props.groupNo);
  const label = useSyncExternalStore(roles.subscribe, () => roles.labelOf(props.uid));
  return label ? <HallRoleChip label={label} /> : null;
});
