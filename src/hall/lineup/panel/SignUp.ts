/*
 * Decides whether a place in the lineup can be taken, sends the request and words the outcome.
 * Joining, inserting and buying share one path: a check at the press, then vm.write with functions
 * that look at the round again, and vm.attempt, which adds the queue version being held. Signing
 * up somebody else first passes through a dialog kept in the model and ends in the same join as
 * one's own sign-up. The model calls follow() whenever something changes, so that dialogs close
 * once their round or purpose is gone. No lineup data is stored here; it is read from the model
 * each time.
 */
import { toast } from '../../../base/Components/Look/toast';
import { ZRApp } from '../../../base/Service/ZRApp';
import { HallApiError } from '../../core/api/HallApiError';
import type { HallBoughtSlotRule, HallQueueCycle, HallQueueMembership } from '../../core/records/runtime';
import { activeMemberships, buySlotLabel, formatTaskValueText } from '../../core/runtime/lineup';
import {
  boughtSlotCheck,
  emptySlotRefusal,
  insertRefusal,
  joinKind,
  joinRefusal,
  ownPlaces,
  panelSnapshot,
  snapshotOf,
} from '../rules/checks';
import { displacingTier, isCycleFull, weakestPlace } from '../rules/places';
import { heldCycle } from '../rules/scene';
import { isRepairPhase, type JoinKind, lineupInsertWindow, lineupJoinWindow } from '../rules/windows';
import type { DialogOf } from './dialogs';
import type { LineupMember } from './LineupMembers';
import type { LineupVM } from './LineupVM';

/**
 * Keys are the reasons the service puts into the details of a refused insertion. A reason that
 * isn't listed falls back to the general error text.
 */
const insertReasons: Record<string, string> = {
  collection_still_open: '排麦尚未截止，请直接排麦',
  insert_deadline_passed: '插队已截止',
  insert_disabled: '当前轮次未开启插队',
  insert_rule_unavailable: '插队规则不可用，请联系管理员',
  insert_type_unsupported: '当前插队类型暂不支持',
  insert_below_min_task_value: '任务分值未达到插队门槛',
  insert_priority_not_higher: '任务档位需高于当前麦序',
  target_already_queued: '目标已在麦序中',
};

const joined: Record<JoinKind, string> = { normal: '普通排麦成功', task: '任务排麦成功', repair: '补排成功' };

const ROUND_CHANGED = '排麦轮次已切换，请重新操作';

export interface Selectable extends LineupMember {
  disabled: boolean;
  disabledReason: string;
}

/** Taking a place in the lineup: for oneself, for others, ahead of others, or a bought one. */
export class SignUp {
  /**
   * The model creates this object in a field initializer, before its own constructor body has run.
   * Nothing of vm may be read here, only the reference kept.
   */
  constructor(private readonly vm: LineupVM) {}

  /**
   * An arrow function, so that it can be handed over as a write's tell and still find vm.
   */
  private readonly notice = (text: string) => this.vm.showNotice(text);

  /** Without a target the user signs up. */
  async join(given: JoinKind, target = '', taskValue = ''): Promise<boolean> {
    const { vm } = this;
    if (vm.busy) return false;
    const { cycle, members } = vm.scene.shown;
    // During the repair phase one's own sign-up becomes a repair, whichever button was pressed:
    // "task" turns into "repair" and carries no task value. A sign-up for somebody else keeps the
    // given kind. It is a function because the phase can change while the write is under way.
    const kindNow = () => (!target && isRepairPhase(vm.scene.shown.cycle, vm.now) ? 'repair' : given);
    const kind = kindNow();
    const value = kind === 'task' ? taskValue || vm.taskValue : '';
    // The person concerned, needed for the write's key and for sparing their own place in
    // weakest(). Further down, target itself tells whether this is done for somebody else, so it
    // stays empty for the user.
    const uid = target || ZRApp.loginInfo.activeUID;
    const options = { uid: target, ...(kind === 'task' && { taskValue: value }) };
    // Works on the round as it is when called, not as it was at the press. A switch to another
    // round comes first, then a kind that no longer fits the phase, and only then the general
    // rules.
    const refusal = () => {
      if (cycle && !this.isShown(cycle)) return ROUND_CHANGED;
      const round = this.roundNow(cycle);
      if (round && kindNow() !== kind) return lineupJoinWindow(round, vm.now, kind).reason;
      const snapshot = snapshotOf(round, vm.now);
      return joinRefusal(vm.situation, given, !!target, snapshot, options) || (round ? '' : '当前不可排麦');
    };
    // In a full round it matters who is in it right now.
    const readFirst = !!cycle?.cycle_id && isCycleFull(cycle, members) && !vm.syncError;
    // For a full round the verdict is left to the write, which gets the same refusal function.
    // Judging here would rest on a list that may already be outdated.
    const reason = readFirst ? '' : refusal();
    if (reason || !cycle) {
      vm.showNotice(reason);
      return false;
    }
    return vm.write({
      key: `join:${cycle.cycle_id}:${kind}:${uid}`,
      readFirst,
      refusal,
      // The tier comes from the value fixed at the press, so choosing another task value meanwhile
      // doesn't change whose place is at stake.
      putsOut: () => this.weakest(cycle, displacingTier(vm.taskOptions, value), uid),
      send: () =>
        vm.attempt(cycle, (seen, id) => {
          const entry = { entryKind: kind, taskValue: value, ...(target && { targetUid: target }) };
          return vm.api.createQueueCycleMembership(vm.groupNo, cycle.cycle_id, seen, entry, id);
        }),
      done: ({ source_kind, task_value = '' }) => {
        // What it costs is settled when it arrives, perhaps some attempts later.
        const owed = kind === 'repair' && task_value ? `，需完成 ${task_value}` : '';
        // A repair answered with task_value "50" reads "补排成功，需完成 50". If source_kind is "speed",
        // this text takes precedence and the other is dropped. For somebody else neither is added.
        const quick =
          source_kind === 'speed' ? `，手速置顶需完成任务 ${formatTaskValueText(task_value)}` : '';
        toast.success(target ? '代排成功' : joined[kind] + (quick || owed));
      },
      tell: this.notice,
      fallback: '排麦失败',
    });
  }

  private isShown({ cycle_id }: HallQueueCycle): boolean {
    return this.vm.scene.shown.cycle?.cycle_id === cycle_id;
  }

  /**
   * Loading replaces the round objects, so the round is found again by its id: first in the scene,
   * then among the context's serving and booking rounds. Null means that none of them holds it any
   * more.
   */
  private roundNow(cycle: HallQueueCycle | null): HallQueueCycle | null {
    const { scene, context } = this.vm;
    const older = [context?.serving_cycle, context?.booking_cycle];
    const same = (one: HallQueueCycle | null | undefined) => !!one && one.cycle_id === cycle?.cycle_id;
    return heldCycle(scene, cycle?.cycle_id) ?? older.find(same) ?? null;
  }

  /** Whose place a task of this tier takes; nobody's while there is room. */
  private weakest(cycle: HallQueueCycle, tier: number, uid = ZRApp.loginInfo.activeUID): string | undefined {
    // Fullness is judged on the fresh round without passing members, and undefined means that
    // nobody is displaced.
    const round = this.roundNow(cycle);
    if (!round || !isCycleFull(round)) return undefined;
    const { hosts } = this.vm.scene.shown;
    return weakestPlace(activeMemberships(round), tier, { uid, hosts })?.membership_id;
  }

  /** As the button of one kind, or a free place, does it. */
  press(kind?: 'normal' | 'task'): void {
    const { vm } = this;
    if (kind) {
      vm.chosenKind = kind;
      void this.join(kind);
      return;
    }
    // A free place names no kind, so joinKind picks one from the situation. The refusal is shown
    // first, since join would otherwise start with a kind that may not apply.
    const refusal = emptySlotRefusal(vm.situation);
    if (refusal) vm.showNotice(refusal);
    else void this.join(joinKind(vm.situation));
  }

  insert(): void {
    const { vm } = this;
    const { cycle } = vm.scene.shown.binding ?? {};
    const option = vm.chosenOption;
    if (vm.busy) return;
    // Unlike join, an insertion needs a task option as well, and isn't started while the last
    // synchronisation failed. The general text covers the cases in which insertRefusal itself
    // gives no reason.
    const refusal = insertRefusal(vm.situation);
    if (refusal || vm.syncError || !cycle || !option) {
      vm.showNotice(refusal || '当前不可插队');
      return;
    }
    void vm.write({
      key: `insert:${cycle.cycle_id}:${option.key}`,
      refusal: () => (this.isShown(cycle) ? insertRefusal(vm.situation) : ROUND_CHANGED),
      // The option's sort_order serves as the tier here, where join has to derive it from the task
      // value.
      putsOut: () => this.weakest(cycle, option.sort_order),
      send: () =>
        vm.attempt(cycle, (seen, id) =>
          vm.api.insertQueueCycleMembership(vm.groupNo, cycle.cycle_id, seen, option.key, {}, id),
        ),
      done: ({ outcome, target_membership }) => {
        if (outcome === 'joined') toast.success('插队成功');
        else if (isStandby(target_membership)) toast.success('插队成功，原队尾成员已进入预备补排队列');
        else toast.success('插队顶替成功');
      },
      tell: this.notice,
      fallback: '插队失败',
      // Object.hasOwn keeps inherited names such as "constructor" from counting as reasons.
      // Missing details become the text "undefined", which isn't listed either; the "" returned
      // then makes the write use its general wording.
      textOf: ({ details }) => {
        const reason = String(details?.reason);
        return Object.hasOwn(insertReasons, reason) ? insertReasons[reason] : '';
      },
    });
  }

  buy(rule: HallBoughtSlotRule): void {
    const { vm } = this;
    const { cycle } = vm.scene.shown.binding ?? {};
    const option = vm.chosenOption;
    if (vm.busy) return;
    if (!cycle) {
      vm.showNotice('排麦轮次同步中，请稍后重试');
      return;
    }
    const label = buySlotLabel(rule.slot);
    const { open, reason } = boughtSlotCheck(vm.situation, cycle, rule, option);
    if (!open || !option) {
      vm.showNotice(reason || `当前不可${label}`);
      return;
    }
    // Should the round have vanished from the context, the one from the press is used, so the
    // checks below have a round to work on.
    const round = () => this.roundNow(cycle) ?? cycle;
    void vm.write({
      key: `buy-slot:${cycle.cycle_id}:${rule.slot}`,
      // By now vm.busy names this very purchase. ownSituation blanks it, so the purchase isn't
      // refused because of itself.
      refusal: () => boughtSlotCheck(vm.ownSituation, round(), rule, option).reason,
      // A slot has a particular holder, so whoever holds it is at stake, whatever their tier and
      // whether or not the round is full.
      putsOut: () =>
        activeMemberships(round()).find(({ bought_slot }) => bought_slot === rule.slot)?.membership_id,
      send: () =>
        vm.attempt(cycle, (seen, id) =>
          vm.api.buyQueueCycleSlot(vm.groupNo, cycle.cycle_id, seen, rule.slot, option.key, '', id),
        ),
      done: () => toast.success(`${label}成功，需完成任务 ${formatTaskValueText(option.value)}`),
      tell: this.notice,
      fallback: `${label}失败`,
    });
  }

  // The task value

  /** Why the round has none to choose now; "" when it has. */
  noTaskValues(): string {
    const { vm } = this;
    const { cycle } = vm.scene.shown;
    // While insertion is open, values stay selectable even in the repair phase, because insert()
    // needs a chosen option.
    if (isRepairPhase(cycle, vm.now) && !lineupInsertWindow(cycle, vm.now).open) {
      return '当前为补排阶段，任务分值不可选';
    }
    return vm.taskOptions.length ? '' : '当前排档未设置可用任务分值';
  }

  private taskValueRefusal(): string {
    const rights = this.vm.scene.shown.cycle?.permissions;
    // Either right is enough, since the value serves one's own sign-up as well as that of others.
    const may = rights?.can_queue_self || rights?.can_manage_queue;
    return this.noTaskValues() || (may ? '' : '你没有排麦权限');
  }

  openTaskValues(): void {
    const refusal = this.taskValueRefusal();
    if (refusal) this.vm.showNotice(refusal);
    else this.vm.open({ kind: 'task', option: this.vm.chosenOption?.key ?? '' });
  }

  chooseTaskValue(key: string): void {
    const { vm } = this;
    const option = vm.taskOptions.find((one) => one.key === key);
    if (!option) return;
    // The dialog works with keys, the model with values: vm.chosenOption finds the option again by
    // this value. An unknown key changes nothing and leaves the dialog open.
    vm.taskValue = option.value;
    vm.chosenKind = 'task';
    vm.closeDialog();
  }

  // Signing up somebody else

  async openProxy(): Promise<void> {
    const { vm } = this;
    const { cycle } = vm.scene.shown;
    if (!cycle?.cycle_id) {
      vm.showNotice(joinRefusal(vm.situation, 'task', true) || '当前不可代排');
      return;
    }
    // A refusal may only reflect an old list. If the round looks full, the context is loaded again
    // and the rules are applied to the fresh round, so a place freed meanwhile can still open the
    // dialog. A failed load is ignored and the second check uses what is there.
    if (joinRefusal(vm.situation, 'task', true)) {
      if (isCycleFull(cycle, vm.scene.shown.members) && !vm.syncError) {
        await vm.contexts.load(true).catch(() => {});
      }
      if (vm.gone) return;
      const refusal = joinRefusal(vm.situation, 'task', true, snapshotOf(this.roundNow(cycle), vm.now));
      if (refusal) {
        vm.showNotice(refusal);
        return;
      }
    }
    // Managers skip the settings request. For others allows() has already shown the reason when it
    // resolves with false, so nothing more is said below.
    const ready =
      cycle.permissions.can_manage_queue ||
      (await this.allows('substitution_enabled', '设置中未开启代排', '暂时无法确认代排设置'));
    if (!ready || vm.gone) return;
    // The requests above take time, and the dialog must be tied to the round for which it was
    // asked.
    if (vm.scene.shown.cycle?.cycle_id !== cycle.cycle_id) {
      toast.warning('排麦轮次已切换，请重新打开代排');
      return;
    }
    vm.open({ kind: 'proxy', cycleId: cycle.cycle_id, keyword: '', member: '', option: '' });
  }

  /** Whoever can be signed up, and why others can't. */
  proxyMembers(): Selectable[] {
    const { vm } = this;
    const { hosts, members, standby } = vm.scene.shown;
    const own = ZRApp.loginInfo.activeUID;
    // Hosts are left out entirely, while the user and those already in the lineup or on standby
    // stay visible but disabled, with the reason.
    return vm.members.list
      .filter(({ uid }) => !hosts.some((host) => host.uid === uid))
      .map((member) => {
        const taken = [...members, ...standby].some(({ uid }) => uid === member.uid);
        const disabledReason = member.uid === own ? '本人无需代排' : taken ? '已在麦序' : '';
        return { ...member, disabled: !!disabledReason, disabledReason };
      });
  }

  canProxy({ member, option }: DialogOf<'proxy'>): boolean {
    const { vm } = this;
    const chosen = this.proxyMembers().find(({ uid }) => uid === member);
    // A full round doesn't disable the button: the task may displace somebody, and join() settles
    // that on a fresh list.
    const refusal = joinRefusal(vm.situation, 'task', true, panelSnapshot(vm.situation), {
      ignoreFull: true,
    });
    return !!chosen && !chosen.disabled && !!option && !refusal && !vm.busy;
  }

  async confirmProxy(): Promise<void> {
    const { vm } = this;
    const { dialog } = vm;
    if (dialog?.kind !== 'proxy') return;
    if (!dialog.member) {
      toast.warning('请选择需要代排的群成员');
      return;
    }
    const chosen = this.proxyMembers().find(({ uid }) => uid === dialog.member);
    if (!chosen || chosen.disabled) {
      const taken = vm.scene.shown.members.some(({ uid }) => uid === dialog.member);
      toast.warning(taken ? '该成员已在本轮麦序' : '该成员已不在当前可代排名单，请重新选择');
      // Clearing the member leads back to the selection step; the keyword is kept.
      vm.amend({ member: '' });
      return;
    }
    const option = vm.taskOptions.find(({ key }) => key === dialog.option);
    if (!option) {
      toast.warning('请选择任务值');
      return;
    }
    // Closes only after success. After a refusal the dialog stays with its choices, since
    // showNotice closes task dialogs but not this one.
    if (await this.join('task', chosen.uid, option.value)) vm.closeDialog();
  }

  /** Choices that no longer fit are closed. */
  follow(): void {
    const { vm } = this;
    const { dialog } = vm;
    if (dialog?.kind === 'task') {
      const own = ownPlaces(vm.situation, vm.scene.shown);
      // A task value is pointless once the user has a place, active or standby, or while a write
      // runs.
      const moot = vm.mode !== 'expanded' || own.active || own.standby || vm.busy || this.taskValueRefusal();
      if (moot) vm.dialog = undefined;
    }
    if (dialog?.kind === 'proxy' && vm.scene.shown.cycle?.cycle_id !== dialog.cycleId) {
      // The field is cleared directly because the model notifies after follow(). As follow() runs
      // every second, clearing it also keeps the warning from repeating.
      vm.dialog = undefined;
      toast.warning('排麦轮次已切换，请重新选择代排成员');
    }
  }

  /** Whether the rules of the group let members do this for themselves. Says so when not. */
  async allows(
    rule: 'substitution_enabled' | 'queue_transfer_enabled',
    forbidden: string,
    unknown: string,
  ): Promise<boolean> {
    const { vm } = this;
    try {
      const { queue } = await vm.api.getSettings(vm.groupNo);
      // Only an explicit false forbids; a setting that is absent counts as allowed.
      if (queue.other[rule] !== false) return true;
      vm.showNotice(forbidden);
    } catch (failure) {
      vm.showNotice(HallApiError.from(failure).msg || unknown);
    }
    return false;
  }
}

/**
 * Ignores the case of the state, and a missing membership counts as not on standby.
 */
export function isStandby(membership: HallQueueMembership | null | undefined): boolean {
  return membership?.state.toLowerCase() === 'standby';
}
