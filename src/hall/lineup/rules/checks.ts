/*
 * Judges each lineup action against one `Situation` and gives the first obstacle found, so the
 * order of the conditions decides which sentence the user reads. Some checks return a plain
 * string, empty when the write may go out; others a `LineupCheck`, or null where no button
 * belongs. Time is never read here but comes in as `now` or a snapshot's `clock`. Who can be
 * displaced is worked out by the place rules and when something is open by the window rules, while
 * this code joins them with rights, membership and sync state.
 */
import type {
  HallBoughtSlotRule,
  HallQueueCycle,
  HallQueueMembership,
  HallTaskOption,
} from '../../core/records/runtime';
import { activeMemberships, compareMemberships, standbyMemberships } from '../../core/runtime/lineup';
import { awayReplaceReasonText } from './labels';
import {
  boughtSlotRefusal,
  canBeDisplaced,
  displacingTier,
  enabledTaskOptions,
  isCycleFull,
  isKept,
  NOBODY_GIVES_WAY,
  optionsAbove,
  upgradeOptions,
  weakestPlace,
} from './places';
import { heldCycle, type LineupScene, type ShownCycle } from './scene';
import {
  allowed,
  isRepairPhase,
  type JoinKind,
  type LineupCheck,
  lineupCancelWindow,
  lineupInsertWindow,
  lineupJoinWindow,
  refused,
  taskChangeWindow,
} from './windows';

/**
 * Whether the panel may send a write now, and the sentence to show when not. The service judges again; these
 * keep hopeless requests from being sent.
 */

/** All that the checks look at. */
export interface Situation {
  scene: LineupScene;
  uid: string;
  /** An instant of the service's clock. */
  now: string;
  loading: boolean;
  /** Why the rounds could not be read again; "" when they could. */
  syncError: string;
  /** Names the write that runs; "" when none does. */
  busy: string;
  /**
   * What the user picked, which is not yet what gets sent: `joinKind` turns it into a repair when
   * the round is in that phase.
   */
  chosenKind: JoinKind;
  /**
   * Empty while nothing is chosen. A sign-up with a task and jumping the queue are both refused
   * then.
   */
  taskValue: string;
}

/** A round as it was at one moment. A fresh one is read where it matters who is in it. */
export interface LineupSnapshot {
  /**
   * Null when the reading found no round, which `joinRefusal` tells as a switched round.
   */
  cycle: HallQueueCycle | null;
  memberships: HallQueueMembership[];
  standbyMemberships: HallQueueMembership[];
  clock: string;
}

const SYNC_FAILED = '排麦轮次同步失败，请稍后重试';
export const BUSY = '正在处理其他排麦操作';

export function syncText({ loading, syncError }: Situation): string {
  // Loading comes first, so a new attempt hides the error of the last one. With neither, the round
  // is merely not known yet.
  if (loading) return '正在同步排麦轮次';
  return syncError ? SYNC_FAILED : '正在确认可排麦轮次';
}

/**
 * Takes the lists the panel already shows, where `snapshotOf` derives them from a round just read.
 * Both give the same shape, so `joinRefusal` can judge either.
 */
export function panelSnapshot({ scene: { shown }, now }: Situation): LineupSnapshot {
  return { cycle: shown.cycle, memberships: shown.members, standbyMemberships: shown.standby, clock: now };
}

export function snapshotOf(cycle: HallQueueCycle | null, clock: string): LineupSnapshot {
  return {
    cycle,
    memberships: activeMemberships(cycle),
    standbyMemberships: standbyMemberships(cycle),
    clock,
  };
}

export function inLineupOrder(memberships: HallQueueMembership[]): HallQueueMembership[] {
  // `sort` works in place, so the copy keeps the caller's list in its order.
  return [...memberships].sort(compareMemberships);
}

/** The user's places in a round. */
export function ownPlaces({ uid }: Situation, { members, standby }: Pick<ShownCycle, 'members' | 'standby'>) {
  const active = inLineupOrder(members);
  // When the user isn't found the index is -1, which makes `active` undefined and `number` 0.
  // Callers have to look at `active` before they use the number.
  const index = active.findIndex((one) => one.uid === uid);
  return {
    active: active[index],
    number: index + 1,
    standby: standby.find((one) => one.uid === uid),
  };
}

/** How the user would sign up now. */
export function joinKind({ scene, now, chosenKind }: Situation): JoinKind {
  if (isRepairPhase(scene.shown.cycle, now)) return 'repair';
  // Anything but a task counts as normal, also a stored choice of repair once that phase is over.
  return chosenKind === 'task' ? 'task' : 'normal';
}

interface JoinOptions {
  /** Who is signed up by somebody else. */
  uid?: string;
  /**
   * Left out, it falls back to the panel's choice for the user himself and to no value for a
   * proxy.
   */
  taskValue?: string;
  /**
   * Skips only the question of free places; rights, membership and the window are still checked.
   */
  ignoreFull?: boolean;
}

/** Why a sign-up can't be sent; "" when it can. By proxy it is always one with a task. */
export function joinRefusal(
  at: Situation,
  given: JoinKind,
  proxy = false,
  snapshot = panelSnapshot(at),
  options: JoinOptions = {},
): string {
  const { shown } = at.scene;
  // The phase is taken from the panel's round and time, even when a fresh snapshot is judged
  // below. A proxy keeps the kind it was given, so it is held to the ordinary sign-up window.
  const kind = isRepairPhase(shown.cycle, at.now) && !proxy ? 'repair' : given;
  const { cycle, memberships } = snapshot;
  // Has to come before the test of the snapshot: a null round means a switch only if the panel had
  // one and its sync works.
  if (!shown.binding?.cycle || at.syncError) return syncText(at);
  if (!cycle) return '排麦轮次已切换，请重新操作';
  const tasks = enabledTaskOptions(cycle);
  if (kind === 'task' && !tasks.length) return '当前排档未设置可用任务分值';
  const { can_queue_self, can_manage_queue } = cycle.permissions;
  // Queuing for oneself needs the one right; for a proxy the managing right will do as well. With
  // both missing, the sentence depends on who was to be signed up.
  if (!can_queue_self && !(proxy && can_manage_queue)) {
    return proxy ? '你没有代排权限' : '你没有排麦权限';
  }
  if (proxy) {
    // Without a uid nobody can be looked up yet, so a proxy may pass before a member is picked.
    if (options.uid && memberships.some(({ uid }) => uid === options.uid)) return '该成员已在本轮麦序';
  } else {
    const own = ownPlaces(at, { members: memberships, standby: snapshot.standbyMemberships });
    if (own.active) return `你已排在第 ${own.number} 位`;
    if (own.standby) return '你已在本轮预备补排队列中';
  }
  // `??` keeps an empty string given by the caller, so it still counts as nothing chosen.
  const value = options.taskValue ?? (proxy ? undefined : at.taskValue);
  // A full round ends a normal sign-up or a repair here. One with a task goes on if some member
  // may be displaced by the chosen tier.
  if (!options.ignoreFull && isCycleFull(cycle, memberships)) {
    const full = '本轮麦序已满';
    if (kind !== 'task') return full;
    const tier = displacingTier(tasks, value);
    // The person to be signed up is the one compared with the members: the chosen member for a
    // proxy, else the user.
    const who = { uid: (proxy && options.uid) || at.uid, hosts: shown.hosts };
    if (!memberships.some((place) => canBeDisplaced(place, tier, who))) {
      return value ? `${full}，且没有任务档位低于所选档位的成员可顶替` : full;
    }
  }
  // Only the empty string is refused. A proxy's missing value is undefined and passes, since it is
  // chosen later than this check may run.
  if (kind === 'task' && value === '') return '请选择任务分值';
  const window = lineupJoinWindow(cycle, snapshot.clock, kind);
  return window.open ? '' : window.reason || '当前不可排麦';
}

/** Why the free places can't be taken; "" when they can. */
export function emptySlotRefusal(at: Situation): string {
  if (at.busy) return BUSY;
  // Signs up the way the user would now. Without a round there is nothing to judge, so the text
  // tells a sync under way or failed from there being no round at all.
  if (at.scene.shown.cycle) return joinRefusal(at, joinKind(at));
  return at.loading || at.syncError ? syncText(at) : '当前没有可排麦轮次';
}

export function insertRefusal(at: Situation): string {
  const { cycle, members, hosts } = at.scene.shown;
  if (!cycle) return syncText(at);
  if (!cycle.permissions.can_queue_self) return '你没有排麦权限';
  const own = ownPlaces(at, at.scene.shown);
  if (own.active) return '你已在当前麦序中';
  if (own.standby) return '你已在预备补排队列中';
  if (!at.taskValue) return '请选择任务分值';
  const window = lineupInsertWindow(cycle, at.now);
  if (!window.open) return window.reason || '当前不可插队';
  const who = { uid: at.uid, hosts };
  // With infinity as the tier any task is low enough, so a round is stuck only when nobody in it
  // may be displaced at all.
  const stuck = isCycleFull(cycle, members) && !weakestPlace(members, Number.POSITIVE_INFINITY, who);
  return stuck ? NOBODY_GIVES_WAY : '';
}

export function boughtSlotCheck(
  at: Situation,
  cycle: HallQueueCycle,
  rule: HallBoughtSlotRule,
  option: HallTaskOption | undefined,
): LineupCheck {
  const window = lineupJoinWindow(cycle, at.now, 'task');
  if (!window.open) return window;
  // The lists come from the round that was passed in, not from the shown one, as a place can be
  // bought in another round.
  const taken = [...activeMemberships(cycle), ...standbyMemberships(cycle)];
  if (taken.some(({ uid }) => uid === at.uid)) return refused('你已在当前主麦序或预备补排队列中');
  if (!cycle.permissions.can_queue_self) return refused('当前身份不能为自己买位');
  if (at.syncError) return refused(SYNC_FAILED);
  if (at.busy) return refused(BUSY);
  if (!option) return refused('请先选择任务分值');
  const reason = boughtSlotRefusal(rule, option.value, at.now);
  return reason ? refused(reason) : allowed;
}

export function membershipCancelCheck(
  at: Situation,
  cycle: HallQueueCycle | null,
  membership: HallQueueMembership,
): LineupCheck {
  if (at.syncError) return refused(SYNC_FAILED);
  if (!at.scene.context || !cycle) return refused('正在确认可取消的排麦轮次');
  // Stands before the question of rights, so a manager can't cancel a place being served either.
  if (membership.is_serving) return refused('成员正在服务，当前服务时段内不能再取消');
  if (membership.source_kind === 'top_card') return refused('置顶卡麦序不能自行取消');
  const another = membership.uid !== at.uid;
  if (another && !cycle.permissions.can_manage_queue) return refused('你没有取消该麦序的权限');
  // The last argument tells the window rule that a manager acts on somebody else's place. That is
  // how a manager can still cancel at 21:59, long after members have to stop.
  return lineupCancelWindow(cycle, membership, at.now, another);
}

const isEligible = ({ state }: HallQueueMembership) => state.toLowerCase() === 'eligible';
/**
 * Either field is enough, so a place whose source says something else still counts when it names a
 * card type.
 */
const hasTopCard = ({ source_kind, top_card_type }: HallQueueMembership) =>
  source_kind?.toLowerCase() === 'top_card' || !!top_card_type;
const isFixed = ({ entry_kind }: HallQueueMembership) => entry_kind.toLowerCase() === 'fixed';

/** The tasks with which somebody's place could be taken. While places are free, any will do. */
export function fightOptions(cycle: HallQueueCycle, membership: HallQueueMembership): HallTaskOption[] {
  const options = enabledTaskOptions(cycle);
  // For example, a member with tier 1 in a full round leaves only tasks above tier 1. With a place
  // free, even a lower one is offered.
  return isCycleFull(cycle) ? optionsAbove(membership, options) : options;
}

/** Null for places that have no such button. */
export function fightStatus(at: Situation, membership: HallQueueMembership): LineupCheck | null {
  const { shown } = at.scene;
  const { cycle } = shown;
  // Up to the sync check each obstacle hides the button, as it lies in the place or in the round.
  // The later ones show it disabled, with a reason.
  if (!cycle || !heldCycle(at.scene, cycle.cycle_id)) return null;
  if (!cycle.features?.fight_enabled || !cycle.permissions.can_fight) return null;
  if (!enabledTaskOptions(cycle).length || membership.uid === at.uid) return null;
  if (!isEligible(membership) || isFixed(membership) || membership.bought_slot) return null;
  if (hasTopCard(membership)) return null;
  if (isCycleFull(cycle) && isKept(membership, { uid: at.uid, hosts: shown.hosts })) return null;
  if (at.syncError) return refused(SYNC_FAILED);
  const own = ownPlaces(at, shown);
  if (own.active) return refused('你已在本轮主麦序中');
  if (own.standby) return refused('你已在本轮预备补排队列中');
  const { task_priority, task_key, task_value } = membership;
  // A task without a numeric tier can't be ranked, so a full round waits for the tier. A member
  // with no task at all passes, as there is nothing to compare.
  if (isCycleFull(cycle) && typeof task_priority !== 'number' && (task_key || task_value)) {
    return refused('对方任务优先级待同步，暂时无法比较');
  }
  if (!fightOptions(cycle, membership).length) return refused('没有高于对方的可选任务');
  if (at.busy) return refused(BUSY);
  return lineupJoinWindow(cycle, at.now, 'task');
}

export function upgradeTaskStatus(at: Situation, membership: HallQueueMembership): LineupCheck | null {
  const { cycle } = at.scene.shown;
  if (!cycle || !heldCycle(at.scene, cycle.cycle_id) || membership.uid !== at.uid) return null;
  if (!isEligible(membership) || isFixed(membership) || membership.is_serving) return null;
  if (membership.source_kind.toLowerCase() === 'top_card') return null;
  // Tested before the sync state, so somebody with the strongest task sees no button instead of a
  // disabled one.
  if (!upgradeOptions(membership, enabledTaskOptions(cycle)).length) return null;
  if (at.syncError) return refused(SYNC_FAILED);
  if (membership.away?.status) return refused('离场未处理，暂时不能升任务');
  return at.busy ? refused(BUSY) : taskChangeWindow(cycle, at.now);
}

export function awayReplaceStatus(at: Situation, { away }: HallQueueMembership): LineupCheck | null {
  const { cycle } = at.scene.shown;
  // Any other away state gives no button, and neither does a user without the managing right.
  if (away?.status !== 'overdue' || !cycle?.permissions.can_manage_queue) return null;
  if (!heldCycle(at.scene, cycle.cycle_id)) return refused('正在同步离场麦序，请稍后重试');
  if (at.syncError) return refused(SYNC_FAILED);
  if (away.replace_disabled_reason) return refused(awayReplaceReasonText(away.replace_disabled_reason));
  return at.busy ? refused(BUSY) : allowed;
}

/** The round that the toolbar acts on. */
export interface LineupTarget extends ShownCycle {
  label: string;
}

export function clearCheck(at: Situation, target: LineupTarget): LineupCheck {
  return cycleCheck(at, target, '清空', '清空麦序');
}

export function requeueCheck(at: Situation, target: LineupTarget): LineupCheck {
  // Runs late in `cycleCheck`, after rights, service, state and emptiness. The missing end is
  // caught first, because `overflowsWhenReopened` would find that it fits.
  return cycleCheck(at, target, '重开排麦', '重开本轮排麦', (cycle) => {
    if (!cycle.repair_close_at) return '当前轮次未配置补排截止时间';
    return overflowsWhenReopened(cycle, at.now) ? '顺延后将超出当前档期' : '';
  });
}

function cycleCheck(
  at: Situation,
  { cycle, members, standby, label }: LineupTarget,
  verb: string,
  right: string,
  reopening?: (cycle: HallQueueCycle) => string,
): LineupCheck {
  if (!cycle) return refused(`当前没有可${verb}的麦序`);
  if (!heldCycle(at.scene, cycle.cycle_id)) return refused(`正在同步可${verb}的麦序轮次`);
  if (!cycle.permissions.can_manage_queue) return refused(`你没有${right}的权限`);
  // Those standing by count too: a round with nobody but them isn't empty and can be cleared.
  const entries = [...members, ...standby];
  if (entries.some(({ is_serving }) => is_serving)) return refused('存在正在服务的成员');
  // Applies only when a `reopening` test was passed, so clearing works in any state.
  if (reopening && !['collecting', 'locked'].includes(cycle.state.toLowerCase())) {
    return refused('当前轮次不在可重开排麦阶段');
  }
  if (!entries.length) return refused(`${label}为空`);
  // An obstacle in the round itself is told before one that may pass by waiting, such as a failed
  // sync or another write.
  const reason = reopening?.(cycle) || (at.syncError && SYNC_FAILED) || (at.busy && BUSY);
  return reason ? refused(reason) : allowed;
}

/** By how much sign-up moves when it begins anew now. */
export function reopeningShift({ collection_open_at }: HallQueueCycle, now: string): number {
  // Never negative: before sign-up opens there is nothing to move. Dates that don't parse make the
  // difference NaN, which the last part turns into 0.
  return Math.max(0, Date.parse(now) - Date.parse(collection_open_at)) || 0;
}

function overflowsWhenReopened(cycle: HallQueueCycle, now: string): boolean {
  const close = Date.parse(cycle.repair_close_at ?? '');
  // The end may fall exactly on the end of coverage. Repairs until 20:50 moved by 10 minutes end
  // at 21:00 and fit a coverage until 21:00; moved by 11 they don't.
  return close + reopeningShift(cycle, now) > Date.parse(cycle.coverage_end_at);
}

/** What is lost when a round is emptied. */
export function emptyingImpact({ members, standby }: ShownCycle) {
  const entries = [...members, ...standby];
  // Each count goes over members and standby alike. The counts may overlap, as one entry can have
  // both a pending task and a card.
  const count = (fits: (entry: HallQueueMembership) => boolean) => entries.filter(fits).length;
  return {
    memberCount: entries.length,
    taskCount: count(({ task }) => task?.status === 'pending'),
    cardCount: count(hasTopCard),
  };
}
