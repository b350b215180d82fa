/*
 * Draws the shown round as one numbered list: the members in lineup order, followed by buttons for
 * the free places as long as the round isn't being served. SlotList settles the order and whether
 * the round is served, Entry adds what depends on the viewer, and EntryButtons decides which
 * actions a row offers. The rule checks are run inside the useModel selectors and reduced to flags
 * and texts. Presses go to vm.entries for a member and to vm.signUp for a free place.
 */
import { memo } from 'react';
import { Icon } from '../../../base/Components/Look/Icon';
import { IconButton } from '../../../base/Components/Look/IconButton';
import { useModel } from '../../../base/Service/useModel';
import type { HallQueueMembership } from '../../core/records/runtime';
import { remainingTaskHundredths } from '../../core/runtime/lineup';
import { hallTopCardType } from '../../core/runtime/topCards';
import { HallPersonalLineupArt } from '../effects/HallPersonalLineupArt';
import {
  awayReplaceStatus,
  emptySlotRefusal,
  fightStatus,
  inLineupOrder,
  membershipCancelCheck,
  upgradeTaskStatus,
} from '../rules/checks';
import { freePlaces } from '../rules/places';
import { isSameCycle } from '../rules/tabs';
import type { LineupCheck } from '../rules/windows';
import { EntryPerson, EntryValue, entryClass } from './EntryParts';
import type { LineupProps } from './LineupPanel';
import './lineupList.css';

/** The places of a round in their order; while it isn't served yet, the free ones too. */
export function SlotList({ vm }: LineupProps) {
  const title = useModel(vm, ({ stage }) => stage);
  // A round counts as served when the serving panel is on display or when the shown round is the
  // one being served, even if it was reached from another panel. Without a round there are no free
  // places.
  const { members, serving, left } = useModel(vm, ({ scene: { shown, displayPanel, serving } }) => ({
    members: shown.members,
    serving: displayPanel === 'serving' || isSameCycle(shown.cycle, serving.cycle),
    left: shown.cycle ? freePlaces(shown.cycle, shown.members) : 0,
  }));
  // The position in this order is the number drawn on the row, so sorting has to come before
  // numbering.
  const entries = inLineupOrder(members);
  // Free places go on counting after the members: with 6 entries and 2 free, they get the numbers
  // 7 and 8. In a served round there are none, so a served round without members shows the empty
  // text.
  const free = serving ? 0 : left;
  return (
    <section className="zr-hall-lineup-list" aria-label={title} tabIndex={-1}>
      <h3>
        {title} <span>{entries.length}</span>
      </h3>
      <ol>
        {entries.map((membership, index) => (
          <Entry
            key={membership.membership_id}
            vm={vm}
            membership={membership}
            number={index + 1}
            serving={serving}
          />
        ))}
        {Array.from({ length: free }, (_, index) => entries.length + index + 1).map((number) => (
          <FreePlace key={`free ${number}`} vm={vm} number={number} />
        ))}
      </ol>
      {entries.length + free === 0 && <p className="zr-hall-lineup-hint">暂无麦序容量</p>}
    </section>
  );
}

/**
 * Signs up without naming a kind, unlike the task and normal buttons of the sign-up bar, so
 * vm.signUp.press must cope with a missing argument. The number is for display and isn't passed
 * on: a press does not ask for this particular place.
 */
function FreePlace({ vm, number }: LineupProps & { number: number }) {
  // Joining is matched by prefix alone, so while a sign-up runs all free places show progress
  // together.
  const { refusal, busy, joining } = useModel(vm, (vm) => ({
    refusal: emptySlotRefusal(vm.situation),
    busy: !!vm.busy,
    joining: vm.busy.startsWith('join:'),
  }));
  return (
    <li>
      <button
        type="button"
        className="zr-hall-lineup-free"
        aria-label={`第 ${number} 个空麦位，${refusal || '点击加入麦序'}`}
        title={refusal || '点击加入当前正在收集的麦序'}
        disabled={busy}
        onClick={() => vm.signUp.press()}
      >
        <span className="zr-hall-lineup-number">{number}</span>
        <span className="zr-hall-lineup-nobody">
          <Icon name="mic" size={16} />
        </span>
        <span className="zr-hall-lineup-name">待上麦</span>
        <span className="zr-hall-lineup-join">{joining ? '排麦中' : '上麦'}</span>
      </button>
    </li>
  );
}

/**
 * The number is the one-based rank in the sorted list, and serving speaks of the whole round,
 * unlike membership.is_serving, which marks the single member.
 */
interface EntryProps extends LineupProps {
  membership: HallQueueMembership;
  number: number;
  serving: boolean;
}

/**
 * memo skips a row whose props are unchanged when the list is drawn again. Anything that depends
 * on other state, such as the right to cancel or a running write, must therefore come through the
 * selector below, or the row would go stale.
 */
const Entry = memo(function Entry({ vm, membership, number, serving }: EntryProps) {
  const overdue = membership.away?.status === 'overdue';
  // Cancelling is offered only before the round is served and only if the check is open. Here a
  // refusal hides the button, where the sign-up bar keeps it and gives the reason.
  const { canCancel, isOwn, busy } = useModel(vm, (vm) => {
    const { situation } = vm;
    const cycle = situation.scene.shown.cycle;
    return {
      canCancel: !serving && membershipCancelCheck(situation, cycle, membership).open,
      isOwn: membership.uid === situation.uid,
      busy: isBusy(vm.busy, membership),
    };
  });
  const name = vm.entries.nameOf(membership);
  const card = hallTopCardType(membership.top_card_type);
  // Being served replaces the rank in words, though the number at the start of the row stays.
  const state = membership.is_serving ? '服务中' : `第 ${number} 位`;
  const marks = [canCancel && 'is-cancellable', isOwn && 'is-own'];
  return (
    <li
      className={entryClass(membership, marks)}
      title={[name, card?.label, state].filter(Boolean).join(' · ')}
    >
      {canCancel && (
        <IconButton
          className="zr-hall-lineup-cancel"
          icon="close"
          iconSize={12}
          label={`取消 ${name} 的麦序`}
          title="取消麦序"
          disabled={busy}
          onClick={() => vm.entries.askCancel(vm.scene.shown.cycle, membership)}
        />
      )}
      <span className={number <= 3 ? 'zr-hall-lineup-number is-first' : 'zr-hall-lineup-number'}>
        {number}
      </span>
      <EntryPerson membership={membership} />
      {membership.source_kind === 'proxy' && (
        <span className="zr-hall-lineup-proxy" title={`由 ${membership.operator_uid} 代排`}>
          代排
        </span>
      )}
      <HallPersonalLineupArt membership={membership} />
      <EntryValue membership={membership} />
      <span className={membership.is_serving ? 'zr-hall-lineup-state is-serving' : 'zr-hall-lineup-state'}>
        {state}
      </span>
      {overdue && (
        <span className="zr-hall-lineup-overdue" title="该成员离场后已超过设置的返场时限">
          离场超时
        </span>
      )}
      <EntryButtons vm={vm} membership={membership} serving={serving} name={name} busy={busy} />
    </li>
  );
});

/**
 * The closing colon ends the id, so "membership:12:" does not match a member with the id 1.
 * Passing a task runs under the id of the task instead, hence the second, exact comparison, which
 * is skipped for members without a task.
 */
function isBusy(busy: string, { membership_id, task }: HallQueueMembership): boolean {
  return busy.startsWith(`membership:${membership_id}:`) || (!!task && busy === `task:${task.task_id}:pass`);
}

/** As one text, so that only a change of it draws the button again: null for none, "" for an open one. */
const reasonOf = (status: LineupCheck | null) => (status ? status.reason : null);

/**
 * An overdue absence turns the row round: passing, fighting and upgrading fall away and replacing
 * is the one action left. Otherwise passing needs a served round and fighting one that isn't,
 * while upgrading is left to its own check.
 */
function EntryButtons(props: LineupProps & Omit<EntryProps, 'number'> & { name: string; busy: boolean }) {
  const { vm, membership, serving, name, busy } = props;
  const overdue = membership.away?.status === 'overdue';
  const { task } = membership;
  // For the last three actions null hides the button, a text shows it with that reason as its
  // title, and "" shows it with its normal title. They are therefore compared with null below; a
  // plain truth test would hide the open ones.
  const { canPass, helping, fight, upgrade, replace, anyBusy } = useModel(vm, (vm) => {
    const { situation, scene, overviews } = vm;
    // The right to pass is read from the round being served, not from the one on show. A task
    // being helped is looked up in the overviews by its id, because that progress isn't told by
    // vm.busy.
    return {
      canPass: !overdue && serving && !!scene.serving.cycle?.permissions.can_help_task,
      helping: !!task && overviews.getState().helpingTaskIds.includes(task.task_id),
      fight: serving || overdue ? null : reasonOf(fightStatus(situation, membership)),
      upgrade: overdue ? null : reasonOf(upgradeTaskStatus(situation, membership)),
      replace: overdue ? reasonOf(awayReplaceStatus(situation, membership)) : null,
      anyBusy: !!vm.busy,
    };
  });
  // Only the row being written shows progress in words, although fighting, upgrading and replacing
  // are disabled in all rows while anything is busy.
  const word = (text: string) => (busy ? '处理中' : text);
  // There must be something left to pass: a pending task with an id and a remainder above zero. A
  // task still marked pending whose remainder is 0 gets no button.
  const hasTask = task?.status === 'pending' && !!task.task_id && remainingTaskHundredths(membership) > 0;
  return (
    <>
      {canPass && hasTask && (
        <button
          type="button"
          className="zr-hall-lineup-act"
          aria-label={`过 ${name} 的任务`}
          title={`完成 ${name} 的当前任务`}
          disabled={helping || busy}
          onClick={() => vm.entries.askPass(membership)}
        >
          {helping ? '处理中' : word('过')}
        </button>
      )}
      {fight !== null && (
        <button
          type="button"
          className="zr-hall-lineup-act"
          title={fight || `选择任务打 ${name}`}
          disabled={anyBusy}
          onClick={() => vm.entries.openFight(membership)}
        >
          {word('打他')}
        </button>
      )}
      {upgrade !== null && (
        <button
          type="button"
          className="zr-hall-lineup-act"
          aria-label="提高我的任务档位"
          title={upgrade || '选择更高任务档位提高本人任务'}
          disabled={anyBusy}
          onClick={() => vm.entries.openUpgrade(membership)}
        >
          {word('升任务')}
        </button>
      )}
      {replace !== null && (
        <button
          type="button"
          className="zr-hall-lineup-act"
          aria-label={`更换离场超时成员 ${name}`}
          title={replace || `更换离场超时成员 ${name}`}
          disabled={anyBusy}
          onClick={() => vm.entries.openAwayReplace(membership)}
        >
          {word('换人')}
        </button>
      )}
    </>
  );
}
