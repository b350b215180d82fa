import { formatHundredths } from '../../../base/Utils/hundredths';
import type { HallCycleRuntimeContext, HallQueueMembership, HallTask } from '../../core/records/runtime';
import { pickHallBinding } from '../../core/runtime/bindings';
import { formatTaskValueNumber, remainingTaskHundredths } from '../../core/runtime/lineup';

/** Somebody's task that the reader may help with. */
export interface HallPendingHelpTask {
  /** Changes with the task. */
  key: string;
  bindingLabel: string;
  membership: HallQueueMembership;
  task: HallTask;
}

const labels = { serving: '当前服务场次', booking: '下一排麦场次' } as const;

/** Those of the round now served, then those of the next one; each task once. */
export function collectPendingHelpTasks(context: HallCycleRuntimeContext | undefined): HallPendingHelpTask[] {
  const found = new Map<string, HallPendingHelpTask>();
  for (const which of ['serving', 'booking'] as const) {
    const cycle = pickHallBinding(context, which)?.cycle;
    if (!cycle?.permissions.can_help_task) continue;
    for (const membership of [...cycle.memberships, ...cycle.standby_memberships]) {
      const { task } = membership;
      if (task?.status !== 'pending' || found.has(task.task_id)) continue;
      const key = `${cycle.cycle_id}:${task.task_id}:${task.version}`;
      found.set(task.task_id, { key, bindingLabel: labels[which], membership, task });
    }
  }
  return [...found.values()];
}

const presets = [50, 100, 200, 300, 500];

/** Values to help with by one press: some usual ones, and all that is left. */
export function helpPresets(membership: HallQueueMembership): string[] {
  const left = remainingTaskHundredths(membership);
  const values = new Set([...presets, left].filter((value) => value > 0 && value <= left));
  return [...values].sort((a, b) => a - b).map(formatHundredths);
}

/** "5.00" as "5.0", "5.25" as it is. */
export function formatTaskValueDisplay(value: string | number): string {
  const number = String(value).trim() ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? formatTaskValueNumber(number) : String(value);
}
