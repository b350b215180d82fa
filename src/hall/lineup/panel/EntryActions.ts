/*
 * Carries out what can be done with a held place: cancelling it, passing its task, handing it on,
 * taking it over, or raising its task. The opening methods check the rules and put a question or
 * dialog into the view model; the confirming ones find the place again by id and version in the
 * current scene before they send through `vm.write`. Dialog and scene belong to the view model,
 * and this class keeps no state of its own. `follow` drops an open fight or upgrade whose place
 * has changed since.
 */
import { toast } from '../../../base/Components/Look/toast';
import { ZRApp } from '../../../base/Service/ZRApp';
import { formatHundredths } from '../../../base/Utils/hundredths';
import type { Version } from '../../core/records/common';
import type { HallPlaceOutcome, HallQueueCycle, HallQueueMembership } from '../../core/records/runtime';
import { createHallRequestId } from '../../core/requestIds';
import { activeMemberships, remainingTaskHundredths, standbyMemberships } from '../../core/runtime/lineup';
import {
  awayReplaceStatus,
  BUSY,
  fightOptions,
  fightStatus,
  membershipCancelCheck,
  upgradeTaskStatus,
} from '../rules/checks';
import { enabledTaskOptions, isCycleFull, upgradeOptions } from '../rules/places';
import { heldCycle } from '../rules/scene';
import { type LineupCheck, lineupTransferWindow } from '../rules/windows';
import type { DialogOf, TaskAgainst, TransferRecord } from './dialogs';
import type { LineupVM } from './LineupVM';
import { OVERTAKEN } from './persist';
import { isStandby, type Selectable } from './SignUp';

/**
 * `old` is for a place that has changed, `gone` for one that is no longer eligible, `closed` for a
 * refusal by the rules without a reason, and `weak` for a task that isn't among the possible ones.
 */
const texts = {
  fight: {
    old: '麦序或目标已更新，请重新选择打他目标',
    gone: '对方已不在当前可打麦序，请重新选择',
    closed: '当前不可使用打他',
    weak: '所选任务没有高于对方，请重新选择',
  },
  upgrade: {
    old: '麦序已更新，请重新选择要提高的任务档位',
    gone: '你已不在本轮主麦序中',
    closed: '当前不可升任务',
    weak: '所选任务必须高于当前档位，请重新选择',
  },
};

type Against = DialogOf<'fight'> | DialogOf<'upgrade'>;

/** What can be done with a place that somebody holds. */
export class EntryActions {
  constructor(private readonly vm: LineupVM) {}

  /**
   * Arrow properties, so that they can be handed over as `tell` and still find the view model.
   */
  private readonly notice = (text: string) => this.vm.showNotice(text);
  private readonly error = (text: string) => toast.error(text);

  nameOf({ display_name, uid }: HallQueueMembership): string {
    return display_name || uid;
  }

  // Cancelling

  askCancel(cycle: HallQueueCycle | null, membership: HallQueueMembership): void {
    const { vm } = this;
    const { open, reason } = membershipCancelCheck(vm.situation, cycle, membership);
    // The rule's own reason is told before the busy text, and the general text comes last.
    if (open && !vm.busy && cycle) vm.confirm({ kind: 'cancel', cycle, membership });
    else vm.showNotice(reason || (vm.busy ? BUSY : '当前不可取消麦序'));
  }

  cancel(cycle: HallQueueCycle, membership: HallQueueMembership): void {
    const { vm } = this;
    if (vm.busy) return;
    // Checked again, as time may have passed between the question and its answer.
    const { open, reason } = membershipCancelCheck(vm.situation, cycle, membership);
    if (!open) {
      vm.showNotice(reason || '当前不可取消麦序');
      return;
    }
    const { membership_id, version } = membership;
    const close = () => vm.confirm(undefined);
    void vm.write({
      key: `membership:${membership_id}:cancel`,
      // Looks at the list as it is when this runs: a place that is gone or has another version is
      // told as overtaken, and otherwise the rule's reason counts.
      refusal: () => {
        const now = this.unchanged(cycle.cycle_id, membership);
        return now ? membershipCancelCheck(vm.situation, now.cycle, now.place).reason : OVERTAKEN;
      },
      // The list's version comes from the attempt, but the place's version stays the one the user
      // confirmed.
      send: () =>
        vm.attempt(cycle, (seen, id) =>
          vm.api.cancelQueueCycleMembership(vm.groupNo, cycle.cycle_id, membership_id, seen, version, id),
        ),
      done: () => {
        toast.success('麦序已取消');
        close();
      },
      close,
      stale: [403],
      tell: this.notice,
      fallback: '取消麦序失败',
    });
  }

  // Finishing somebody's task

  askPass(membership: HallQueueMembership): void {
    const { vm } = this;
    if (!membership.task || vm.busy) return;
    if (remainingTaskHundredths(membership) <= 0) toast.warning('该任务已完成');
    else vm.confirm({ kind: 'pass', membership });
  }

  async pass(asked: HallQueueMembership): Promise<void> {
    const { vm } = this;
    const { task } = asked;
    if (!task || vm.busy) return;
    const { serving, booking } = vm.scene;
    // The place may be in the serving or in the booking round, so both are searched, by round and
    // place together.
    const now = [...serving.members, ...booking.members].find(
      ({ cycle_id, membership_id }) => cycle_id === asked.cycle_id && membership_id === asked.membership_id,
    );
    // The place, its task and the versions of both have to be the ones asked about, and the task
    // still pending. A place that is gone fails at the first comparison.
    const same =
      now?.version === asked.version &&
      now.task?.task_id === task.task_id &&
      now.task.version === task.version &&
      now.task.status === 'pending';
    // Taken from the place as it is now, since this amount is what gets sent.
    const left = now ? remainingTaskHundredths(now) : 0;
    if (!same || left <= 0) {
      vm.confirm(undefined);
      toast.warning(same ? '该任务已完成' : '任务或所属麦序已更新，请重试');
      return;
    }
    const passed = await vm.write({
      key: `task:${task.task_id}:pass`,
      send: () => vm.overviews.helpTask(task.task_id, task.version, formatHundredths(left)),
      done: () => vm.confirm(undefined),
      late: '',
      stale: [],
      tell: this.error,
      fallback: '过任务失败',
    });
    // Told only when the write reports success; its failures are told through `tell`.
    if (passed) toast.success('任务已完成');
  }

  // Handing a place on

  async openTransfer(): Promise<void> {
    const { vm } = this;
    const cycle = vm.scene.shown.binding?.cycle;
    if (!cycle || vm.syncError) {
      vm.showNotice('正在同步当前麦序，请稍后重试');
      return;
    }
    if (vm.busy) {
      vm.showNotice('正在处理其他排麦操作');
      return;
    }
    // Called before and after the wait below, and reads the time anew on each call, so a window
    // that closes meanwhile is noticed.
    const isOpen = () => {
      const { open, reason } = lineupTransferWindow(cycle, vm.now);
      if (!open) vm.showNotice(reason);
      return open;
    };
    if (!isOpen()) return;
    // A manager starts without a record and picks whose place it is first; beganAtSource later
    // allows a place that isn't the user's own.
    if (cycle.permissions.can_manage_queue) {
      if (!vm.scene.shown.members.length) vm.showNotice('当前麦序没有可转移的成员');
      else vm.open({ kind: 'transfer', beganAtSource: true, keyword: '', target: '' });
      return;
    }
    const ownIn = (one: HallQueueCycle | null | undefined) =>
      activeMemberships(one).find(({ uid }) => uid === ZRApp.loginInfo.activeUID);
    const own = ownIn(cycle);
    // The kind is compared in lower case, so 'FIXED' and 'fixed' are refused alike.
    if (!own || own.entry_kind.toLowerCase() === 'fixed') {
      vm.showNotice(own ? '固定档成员不能自行转麦序' : '你当前不在麦序中');
      return;
    }
    const { signUp } = vm;
    const may = await signUp.allows('queue_transfer_enabled', '当前群未开启转麦序', '暂时无法确认转麦序设置');
    // The view may have been left or the window closed while the setting was being asked for.
    if (!may || vm.gone || !isOpen()) return;
    const now = vm.scene.shown.binding?.cycle;
    // After the wait the round and the own place must be as before; a place that has vanished has
    // no version and fails too.
    if (now?.cycle_id !== cycle.cycle_id || ownIn(now)?.version !== own.version) {
      vm.showNotice('麦序已更新，请重新打开转麦序');
      void vm.reload();
      return;
    }
    const record = recordOf(cycle, own);
    vm.open({ kind: 'transfer', record, beganAtSource: false, keyword: '', target: '' });
  }

  openAwayReplace(membership: HallQueueMembership): void {
    const { vm } = this;
    const { cycle } = vm.scene.shown;
    const { away } = membership;
    const status = awayReplaceStatus(vm.situation, membership);
    if (!status?.open || !cycle || !away) {
      vm.showNotice(status?.reason || '当前不能更换该离场成员');
      return;
    }
    // The mode comes after the spread, because recordOf sets it to 'transfer'. The number and
    // version of the absence are kept to recognise it again at sending.
    const record: TransferRecord = {
      ...recordOf(cycle, membership),
      mode: 'away_replace',
      away: { no: away.away_no, version: away.version },
    };
    vm.open({ kind: 'transfer', record, beganAtSource: false, keyword: '', target: '' });
  }

  pickSource(membership: HallQueueMembership): void {
    const { cycle } = this.vm.scene.shown;
    // Another source clears the search and the target, since a target was chosen for the earlier
    // place.
    if (cycle) this.vm.amend({ record: recordOf(cycle, membership), keyword: '', target: '' });
  }

  /** Whoever the place could go to, and why others can't have it. */
  transferTargets({ record }: DialogOf<'transfer'>): Selectable[] {
    const { serving, shown } = this.vm.scene;
    // The place may belong to the serving round while another one is shown, and its own round
    // decides who is already in it.
    const round = serving.cycle?.cycle_id === record?.cycleId ? serving : shown;
    // Standby places count as taken too.
    const taken = new Set([...round.members, ...round.standby].map(({ uid }) => uid));
    // Hosts are left out altogether, while members who already have a place stay visible but
    // disabled, with the reason.
    return this.vm.members.list
      .filter(({ uid }) => !round.hosts.some((host) => host.uid === uid))
      .map((member) => {
        const disabled = taken.has(member.uid);
        return { ...member, disabled, disabledReason: disabled ? '已在当前麦序' : '' };
      });
  }

  transfer(): void {
    const { vm } = this;
    const { dialog } = vm;
    if (dialog?.kind !== 'transfer' || !dialog.record || vm.busy) return;
    const { record, target, beganAtSource } = dialog;
    const { away, cycleId, membershipId, membershipVersion } = record;
    if (!target) {
      toast.warning(away ? '请选择换人目标成员' : '请选择转麦序目标成员');
      return;
    }
    // The target is looked up again, as they may have left the group or taken a place since they
    // were picked. The dialog then stays open with the choice cleared.
    const chosen = this.transferTargets(dialog).find(({ uid }) => uid === target);
    if (!chosen || chosen.disabled) {
      toast.warning(chosen ? '该成员已在当前麦序中' : '该成员已不在可选名单，请重新选择');
      vm.amend({ target: '' });
      return;
    }
    /** The round, as long as the place in it is the one that was chosen. */
    const roundNow = () => {
      const { serving, shown } = vm.scene;
      const round = [serving.binding?.cycle, shown.binding?.cycle].find((one) => one?.cycle_id === cycleId);
      // When users hand on their own place, it must still be theirs; a manager's transfer and a
      // replacement may concern anybody's.
      const place = activeMemberships(round).find(
        ({ membership_id, uid }) =>
          membership_id === membershipId && (away || beganAtSource || uid === ZRApp.loginInfo.activeUID),
      );
      // A replacement holds only for the same absence: still overdue, with the same number and
      // version.
      const sameAway =
        !away ||
        (place?.away?.status === 'overdue' &&
          place.away.away_no === away.no &&
          place.away.version === away.version);
      return place?.version === membershipVersion && sameAway ? round : undefined;
    };
    const cycle = roundNow();
    if (!cycle) {
      toast.warning(away ? '离场或麦序状态已更新，请重新操作' : '麦序已更新，请重新选择转麦序成员');
      vm.closeDialog();
      void vm.reload();
      return;
    }
    // Replacing an overdue member isn't bound to the transfer window.
    const window = lineupTransferWindow(cycle, vm.now);
    if (!away && !window.open) {
      toast.warning(window.reason);
      vm.closeDialog();
      return;
    }
    void vm.write({
      key: `transfer:${membershipId}`,
      refusal: () => {
        const round = roundNow();
        if (!round) return OVERTAKEN;
        // The dialog is the one from the press, but the members are read anew, so a target who has
        // taken a place since is refused.
        const taken = this.transferTargets(dialog).find(({ uid }) => uid === target)?.disabled;
        if (taken) return '该成员已在当前麦序中';
        return away ? '' : lineupTransferWindow(round, vm.now).reason;
      },
      send: () =>
        vm.attempt(cycle, (seen, id) => {
          // Both calls begin with the same six values; a replacement adds the number and version
          // of the absence before the request id.
          const sent = [vm.groupNo, cycleId, membershipId, seen, membershipVersion, target] as const;
          return away
            ? vm.api.replaceOverdueAwayQueueCycleMembership(...sent, away.no, away.version, id)
            : vm.api.transferQueueCycleMembership(...sent, id);
        }),
      done: () => {
        vm.closeDialog();
        toast.success(away ? '换人成功' : '转麦序成功');
      },
      close: () => vm.closeDialog(),
      tell: this.error,
      fallback: away ? '换人失败' : '转麦序失败',
    });
  }

  // Taking somebody's place, and raising one's own task: both choose a task against a place

  openFight(membership: HallQueueMembership): void {
    this.openAgainst(membership, fightStatus(this.vm.situation, membership), 'fight');
  }

  openUpgrade(membership: HallQueueMembership): void {
    this.openAgainst(membership, upgradeTaskStatus(this.vm.situation, membership), 'upgrade');
  }

  private openAgainst(
    membership: HallQueueMembership,
    status: LineupCheck | null,
    kind: Against['kind'],
  ): void {
    const { vm } = this;
    const { cycle } = vm.scene.shown;
    if (!status?.open || !cycle) {
      vm.showNotice(status?.reason || texts[kind].closed);
      return;
    }
    // The first possible task is preselected; with none there is nothing to choose and no dialog
    // opens.
    const [option] = this.optionsFor(kind, cycle, membership);
    if (!option) {
      vm.showNotice(kind === 'fight' ? '当前没有可用任务' : '没有高于当前档位的任务');
      return;
    }
    const against: TaskAgainst = {
      membership,
      cycleId: cycle.cycle_id,
      option: option.key,
    };
    // An upgrade gets its request id when it is opened, so that repeated presses share it. A fight
    // carries none in its dialog.
    if (kind === 'fight') vm.open({ kind, ...against });
    else vm.open({ kind, ...against, requestId: createHallRequestId() });
  }

  optionsFor(kind: Against['kind'], cycle: HallQueueCycle, membership: HallQueueMembership) {
    // What a fight offers depends on the place that is attacked; an upgrade picks from the round's
    // enabled tasks, measured against the user's own.
    if (kind === 'fight') return fightOptions(cycle, membership);
    return upgradeOptions(membership, enabledTaskOptions(cycle));
  }

  /** Another task makes another attempt: a repeated press sends the same id, and happens once. */
  chooseTask(option: string): void {
    const { dialog } = this.vm;
    // Choosing the same task again keeps the id. Going from A to B and back to A makes a new id
    // twice.
    if (dialog?.kind === 'upgrade' && dialog.option !== option) {
      this.vm.amend({ option, requestId: createHallRequestId() });
    } else this.vm.amend({ option });
  }

  confirmAgainst(): void {
    const { vm } = this;
    const { dialog } = vm;
    if ((dialog?.kind !== 'fight' && dialog?.kind !== 'upgrade') || vm.busy) return;
    const { kind, membership, cycleId } = dialog;
    const isFight = kind === 'fight';
    const text = texts[kind];
    const drop = (why: string) => {
      toast.warning(why);
      vm.closeDialog();
    };

    const cycle = heldCycle(vm.scene, cycleId);
    // The round must be both still held and the one on display, or the choice would be about a
    // list the user no longer sees.
    if (!cycle || vm.scene.shown.cycle?.cycle_id !== cycleId) {
      drop(isFight ? '麦序轮次已切换，请重新选择打他目标' : text.old);
      return;
    }
    // From here on the place from the scene is used, not the one the dialog was opened with.
    const place = this.unchanged(cycleId, membership)?.place;
    if (!place) {
      drop(text.old);
      return;
    }
    if (place.state.toLowerCase() !== 'eligible') {
      drop(text.gone);
      void vm.reload();
      return;
    }
    const options = this.optionsFor(kind, cycle, place);
    // Looked up among all enabled tasks first, so that a task that was withdrawn is told apart
    // from one that is merely too low, which is tested further down.
    const option = enabledTaskOptions(cycle).find(({ key }) => key === dialog.option);
    if (!option) {
      toast.warning('任务规则已更新，请重新选择任务');
      // Falls back to the first task left, or to an empty choice. Going through chooseTask gives
      // an upgrade its new request id as well.
      const others = isFight ? cycle.task_options.filter(({ enabled }) => enabled) : options;
      this.chooseTask(others[0]?.key ?? '');
      return;
    }
    const status = (isFight ? fightStatus : upgradeTaskStatus)(vm.situation, place);
    if (!status?.open) {
      toast.warning(status?.reason || text.closed);
      return;
    }
    // The task is still enabled but may no longer suit this place; the dialog stays open with the
    // first one that does.
    if (!options.some(({ key }) => key === option.key)) {
      toast.warning(isFight && !isCycleFull(cycle) ? '所选任务已不可用，请重新选择' : text.weak);
      this.chooseTask(options[0]?.key ?? '');
      return;
    }

    const { membership_id, version } = place;
    // Only the list's version is left open, for the attempt to fill in; place, version and task
    // are fixed as they were checked.
    const sent = (seen: Version) => [vm.groupNo, cycleId, membership_id, seen, version, option.key] as const;
    // Runs the checks once more on the place as it is when called. An empty text means that
    // nothing stands in the way.
    const refusal = () => {
      const now = this.unchanged(cycleId, membership);
      if (!now) {
        // Told once: otherwise the open choice would be dropped with a warning of its own.
        vm.closeDialog();
        return OVERTAKEN;
      }
      const check = (isFight ? fightStatus : upgradeTaskStatus)(vm.ownSituation, now.place);
      if (!check?.open) return check?.reason || text.closed;
      // Worked out from the current round, as its tasks may have changed while the place did not.
      const possible = this.optionsFor(kind, now.cycle, now.place).some(({ key }) => key === option.key);
      return possible ? '' : text.weak;
    };
    if (isFight) {
      void vm.write({
        key: `membership:${membership_id}:fight`,
        refusal,
        // Somebody is put out only when the round is full; with a free slot the fight ends in
        // joining. The round from the press serves if the current one is no longer held.
        putsOut: () => (isCycleFull(heldCycle(vm.scene, cycleId) ?? cycle) ? membership_id : undefined),
        send: () => vm.attempt(cycle, (seen, id) => vm.api.fightQueueCycleMembership(...sent(seen), id)),
        done: (answer) => {
          // The answer decides what is told, since the same request can end in a free slot or in a
          // taken place.
          toast.success(this.fought(answer, membership));
          vm.closeDialog();
        },
        tell: this.error,
        fallback: '打他失败',
      });
      return;
    }
    // Can be replaced by the refusal below; `send` reads it when it runs and so picks up the new
    // one.
    let requestId = dialog.requestId;
    void vm.write({
      key: `membership:${membership_id}:upgrade-task`,
      refusal: () => {
        // The one before was refused, and another list makes another request.
        requestId = createHallRequestId();
        // The open dialog gets the new id too, so that another press repeats this request rather
        // than the refused one.
        if (vm.dialog?.kind === kind) vm.amend({ requestId });
        return refusal();
      },
      send: () =>
        vm.attempt(cycle, (seen, id) => vm.api.upgradeQueueCycleMembershipTask(...sent(seen), id), requestId),
      done: () => {
        toast.success(`升任务成功，已提高到 ${option.value}`);
        vm.closeDialog();
      },
      tell: this.error,
      fallback: '升任务失败',
    });
  }

  private fought({ outcome, target_membership }: HallPlaceOutcome, target: HallQueueMembership): string {
    // Nobody was replaced in this case, so the other member isn't named.
    if (outcome === 'joined') return '任务排麦成功，当前尚有空位';
    return isStandby(target_membership) ? `打他成功，${this.nameOf(target)} 已进入预备补排队列` : '打他成功';
  }

  /** The place that a choice is about, and its round as that is now; nothing once the place itself has changed. */
  private unchanged(cycleId: string, { membership_id, version }: HallQueueMembership) {
    const cycle = heldCycle(this.vm.scene, cycleId);
    // A place that has moved to standby is still found here, as long as its version is the same;
    // callers that need an eligible place test its state themselves.
    const places = [...activeMemberships(cycle), ...standbyMemberships(cycle)];
    const place = places.find((one) => one.membership_id === membership_id);
    return cycle && place?.version === version ? { cycle, place } : undefined;
  }

  /** A choice against a place that has changed meanwhile is dropped, unless it is being sent. */
  follow(): void {
    const { vm } = this;
    const { dialog, busy } = vm;
    if (dialog?.kind !== 'fight' && dialog?.kind !== 'upgrade') return;
    // While this place is being written, the change may be the result of that very write. The
    // closing colon keeps the place '1' from matching a key that begins with 'membership:12:'.
    if (busy.startsWith(`membership:${dialog.membership.membership_id}:`)) return;
    const now = this.unchanged(dialog.cycleId, dialog.membership);
    // The round must still be shown, the place eligible and the chosen task enabled. If the place
    // is gone, the test of its state fails.
    const same =
      now?.cycle.cycle_id === vm.scene.shown.cycle?.cycle_id &&
      now?.place.state.toLowerCase() === 'eligible' &&
      enabledTaskOptions(now.cycle).some(({ key }) => key === dialog.option);
    if (same) return;
    vm.dialog = undefined;
    toast.warning(texts[dialog.kind].old);
  }
}

/**
 * Notes the place by ids and version instead of keeping the objects, so that a later look at the
 * scene can tell whether it has changed.
 */
function recordOf(cycle: HallQueueCycle, membership: HallQueueMembership): TransferRecord {
  return {
    mode: 'transfer',
    cycleId: cycle.cycle_id,
    membershipId: membership.membership_id,
    membershipVersion: membership.version,
  };
}
