/*
 * Draws the standby queue of the shown round in the order in which the model holds it, without
 * sorting. Each row checks for itself whether the viewer may take that member out, and sends the
 * press to vm.entries.askCancel, as the rows of the main list do.
 */
import { IconButton } from '../../../base/Components/Look/IconButton';
import { useModel } from '../../../base/Service/useModel';
import type { HallQueueMembership } from '../../core/records/runtime';
import { HallPersonalLineupArt } from '../effects/HallPersonalLineupArt';
import { membershipCancelCheck } from '../rules/checks';
import { EntryPerson, EntryValue, entryClass } from './EntryParts';
import type { LineupProps } from './LineupPanel';

/** Those who move up as places become free. */
export function StandbyList({ vm }: LineupProps) {
  const entries = useModel(vm, ({ scene }) => scene.shown.standby);
  return (
    <section className="zr-hall-lineup-list" aria-label="候选" tabIndex={-1}>
      <h3>
        候选 <span>{entries.length}</span>
        <span className="zr-visually-hidden">主麦序出现空位后按顺序自动补位，共 {entries.length} 人</span>
        {entries.length === 0 && <small>暂无候选成员</small>}
      </h3>
      <ol>
        {entries.map((membership, index) => (
          <StandbyEntry key={membership.membership_id} vm={vm} membership={membership} number={index + 1} />
        ))}
      </ol>
    </section>
  );
}

/**
 * The number is the rank within the list as drawn, which may differ from the position stored in
 * the membership.
 */
interface StandbyEntryProps extends LineupProps {
  membership: HallQueueMembership;
  number: number;
}

/**
 * A refused cancellation simply leaves the button out. Unlike the main list there is no test for a
 * served round here, so the check alone decides.
 */
function StandbyEntry({ vm, membership, number }: StandbyEntryProps) {
  // Matching the member's id up to the closing colon disables just this row's button while its own
  // write runs.
  const { canCancel, busy } = useModel(vm, ({ situation, busy }) => ({
    canCancel: membershipCancelCheck(situation, situation.scene.shown.cycle, membership).open,
    busy: busy.startsWith(`membership:${membership.membership_id}:`),
  }));
  // Read out as the original position and left out unless above zero, so 0 is never announced as a
  // place.
  const { position } = membership;
  // The copy with its state set to standby makes entryClass treat the row as a standby one
  // whatever the record says. The record itself stays unchanged and is what the other parts of the
  // row receive.
  return (
    <li className={entryClass({ ...membership, state: 'standby' }, [canCancel && 'is-cancellable'])}>
      {canCancel && (
        <IconButton
          className="zr-hall-lineup-cancel"
          icon="close"
          iconSize={12}
          label={`退出 ${vm.entries.nameOf(membership)} 的预备补排`}
          title="退出预备补排"
          disabled={busy}
          onClick={() => vm.entries.askCancel(vm.scene.shown.cycle, membership)}
        />
      )}
      <span className="zr-hall-lineup-state" title={`预备补排第 ${number} 位`}>
        候选第 {number} 位
      </span>
      <EntryPerson membership={membership} />
      <HallPersonalLineupArt membership={membership} />
      <EntryValue membership={membership} />
      <span className="zr-visually-hidden">待补位。{position > 0 && `原第 ${position} 位`}</span>
    </li>
  );
}
