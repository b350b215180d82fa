/*
 * Answers, for one round and one instant, whether joining, transferring, inserting, changing a
 * task or cancelling is open, and gives the sentence to show when it isn't. The window functions
 * share one pattern: state and settings are looked at, instants are parsed to milliseconds,
 * unreadable ones are refused where they matter, and then now is compared with the bounds. Nothing
 * is stored and no clock is read, so the same arguments give the same answer.
 */
import { formatBeijingTime } from '../../../base/Utils/beijingTime';
import type { HallQueueCycle, HallQueueMembership } from '../../core/records/runtime';
import { CLOSED_CYCLE_STATES, FINISHED_CYCLE_STATES, TRANSFER_CYCLE_STATES } from '../../core/runtime/lineup';

/**
 * When something may be done in a round. The page asks before it sends, the service again before it obeys: both
 * by these functions, so that they never disagree. `now` is an instant of the service's clock.
 */

export type JoinKind = 'normal' | 'task' | 'repair';

/** `reason` is a sentence for people, "" while open. */
export interface LineupCheck {
  open: boolean;
  reason: string;
}

type Cycle = HallQueueCycle | null | undefined;

export const allowed: LineupCheck = { open: true, reason: '' };
export const refused = (reason: string): LineupCheck => ({ open: false, reason });

/**
 * Besides the states that allow a transfer, a locked round still lets tasks change.
 */
const TASK_CHANGE_STATES = new Set([...TRANSFER_CYCLE_STATES, 'locked']);

/**
 * A missing or malformed instant becomes NaN. Comparisons with NaN are false, so without a check
 * by known() a bad opening time would pass for one already reached.
 */
const time = (instant: string | null | undefined) => Date.parse(instant ?? '');
const known = (...times: number[]) => times.every(Number.isFinite);
const stateOf = (cycle: HallQueueCycle) => cycle.state.toLowerCase();
const isFinished = (cycle: HallQueueCycle) => FINISHED_CYCLE_STATES.has(stateOf(cycle));

/**
 * The kinds "normal" and "task" share the sign-up window; "repair" has its own, and it may also
 * run in a closed state as long as that state isn't a finished one.
 */
export function lineupJoinWindow(cycle: Cycle, now: string, kind: JoinKind = 'normal'): LineupCheck {
  if (!cycle) return refused('当前没有可排麦轮次');
  const repair = kind === 'repair';
  if (isFinished(cycle) || (!repair && CLOSED_CYCLE_STATES.has(stateOf(cycle)))) {
    return refused('本轮排麦已结束');
  }
  if (repair && !cycle.repair_close_at) return refused('本轮未开放补排');
  const word = repair ? '补排' : '排麦';
  // Repairs open at the very instant sign-up closes. With sign-up from 10:00 to 12:00 and repairs
  // until 13:00, 12:00 sharp refuses a normal join and allows a repair.
  const opening = repair ? cycle.collection_close_at : cycle.collection_open_at;
  const closing = repair ? cycle.repair_close_at : cycle.collection_close_at;
  const [at, open, close, end] = [now, opening, closing, cycle.coverage_end_at].map(time);
  if (!known(at, open, close, end)) return refused('暂时无法确认排麦时限');
  if (at < open) return refused(`${word}将于 ${formatBeijingTime(opening)} 开放`);
  if (at < Math.min(close, end)) return allowed;
  // The earlier bound is the one named: with closing at 12:00 and coverage ending at 11:30, a try
  // at 11:40 is told 11:30.
  return refused(`${word}已于 ${formatBeijingTime(end < close ? cycle.coverage_end_at : closing)} 截止`);
}

export function lineupTransferWindow(cycle: Cycle, now: string): LineupCheck {
  if (!cycle) return refused('当前没有可转麦序轮次');
  // Closed states are asked about first to give them their own sentence; whatever else isn't a
  // transfer state gets the general one.
  if (CLOSED_CYCLE_STATES.has(stateOf(cycle))) return refused('本轮普通报名已结束，不能转麦序');
  if (!TRANSFER_CYCLE_STATES.has(stateOf(cycle))) return refused('当前轮次状态不可转麦序');
  const { collection_open_at, collection_close_at, coverage_end_at } = cycle;
  const [at, open, close, end] = [now, collection_open_at, collection_close_at, coverage_end_at].map(time);
  if (!known(at, open, close, end)) return refused('暂时无法确认转麦序时限');
  if (at < open) return refused(`转麦序将于 ${formatBeijingTime(collection_open_at)} 开放`);
  if (at < Math.min(close, end)) return allowed;
  return refused(
    `转麦序已于 ${formatBeijingTime(close <= end ? collection_close_at : coverage_end_at)} 截止`,
  );
}

/**
 * Inserting begins when sign-up closes and ends at the insert deadline or the end of coverage,
 * whichever is earlier. Only an explicit false switches it off; an absent insert_enabled doesn't.
 */
export function lineupInsertWindow(cycle: Cycle, now: string): LineupCheck {
  if (!cycle) return refused('当前没有可插队轮次');
  if (cycle.insert_enabled === false) return refused('当前轮次未开启插队');
  const { insert_deadline_at, collection_close_at, coverage_end_at } = cycle;
  if (!insert_deadline_at) return refused('插队截止规则待同步');
  if (isFinished(cycle)) return refused('本轮排麦已结束');
  const [at, close, deadline, end] = [now, collection_close_at, insert_deadline_at, coverage_end_at].map(
    time,
  );
  // The end of coverage isn't required here: if it is unreadable, the comparison below is false
  // and the insert deadline alone decides.
  if (!known(close, deadline, at)) return refused('暂时无法确认插队时限');
  if (at < close) return refused(`排麦尚未截止，请在 ${formatBeijingTime(collection_close_at)} 前直接排麦`);
  const last = end < deadline ? coverage_end_at : insert_deadline_at;
  return at < time(last) ? allowed : refused(`插队已于 ${formatBeijingTime(last)} 截止`);
}

/** When a place may change its task. */
export function taskChangeWindow(cycle: Cycle, now: string): LineupCheck {
  if (!cycle || !TASK_CHANGE_STATES.has(stateOf(cycle))) return refused('当前轮次不能修改任务档位');
  const [at, open, end] = [now, cycle.collection_open_at, cycle.coverage_end_at].map(time);
  if (!known(at, open, end)) return refused('暂时无法确认任务修改时限');
  if (at < open || at >= end) return refused('当前不在任务档位可修改时段');
  // The task deadline binds only when the round asks for it; otherwise changes stay open until
  // coverage ends.
  if (!cycle.stop_task_update_after_deadline) return allowed;
  const deadline = time(cycle.task_update_deadline_at);
  if (!known(deadline)) return refused('任务档位截止规则待同步');
  return at < deadline ? allowed : refused('补排和插队均已截止，任务档位已锁定');
}

/** Whether this place may still be given up; who may do it is asked elsewhere. */
export function lineupCancelWindow(
  cycle: HallQueueCycle,
  membership: HallQueueMembership,
  now: string,
  managesAnother: boolean,
): LineupCheck {
  // A standby place skips the deadlines and policies below and can be given up until coverage
  // ends. An unreadable time makes its comparison false and so refuses.
  const [at, end] = [now, cycle.coverage_end_at].map(time);
  if (membership.state.toLowerCase() === 'standby') {
    return at < end && !isFinished(cycle) ? allowed : refused('本轮预备补排已结束');
  }
  if (isFinished(cycle)) return refused('本轮排麦已结束');
  if (!known(at, end)) return refused('暂时无法确认取消时限');
  if (at >= end) return refused('本轮排麦已结束');
  // Whoever manages another's place is bound only by the round's end, not by the cancel deadline
  // or policy.
  if (managesAnother) return allowed;
  // One sign of a task is enough to pick the task settings over the normal ones.
  const withTask = membership.entry_kind === 'task' || !!membership.task || !!membership.task_value;
  const sort = withTask ? 'task' : 'normal';
  const late = (deadline: string) => refused(`已超过 ${formatBeijingTime(deadline)} 的取消截止时间`);
  const explicit = cycle[`${sort}_cancel_deadline_at`];
  if (explicit) {
    if (!known(time(explicit))) return refused('暂时无法确认取消时限');
    // An explicit deadline outranks the policy and includes its own instant: at 12:00:00 sharp a
    // 12:00 deadline still allows, while the fallback to the close of sign-up below already
    // refuses.
    return at <= time(explicit) ? allowed : late(explicit);
  }
  const policy = cycle[`${sort}_cancel_policy`];
  if (policy === 'never') return refused('群设置不允许取排');
  if (policy === 'until_cycle_end') return allowed;
  const close = time(cycle.collection_close_at);
  if (!known(close)) return refused('暂时无法确认取消时限');
  return at < close ? allowed : late(cycle.collection_close_at);
}

/** Sign-up has closed, and the round still takes repairs. */
export function isRepairPhase(cycle: Cycle, now: string): boolean {
  // An unreadable time on either side compares as false, so the phase counts as not begun.
  return !!cycle?.repair_close_at && time(now) >= time(cycle.collection_close_at);
}

/** A repair sign-up owes a task by now. */
export function isLateRepair(cycle: Cycle, now: string): boolean {
  return !!cycle?.repair_task_at && !!cycle.late_repair_task_value && time(now) >= time(cycle.repair_task_at);
}
