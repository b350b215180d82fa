/** Asks the hall tools to act on several groups at once. */
export const HALL_BATCH_ACTION_EVENT = 'zr-hall:batch-action';
/** Asks the hall tools of one group to act, as its chat's header does. */
export const HALL_QUICK_ACTION_EVENT = 'zr-hall:quick-action';
/** The hall tools of a group say whether the user may leave the lineup for a while. */
export const HALL_LEAVE_CAPABILITY_EVENT = 'zr-hall:leave-capability';
/** Starts the guide through a group's chat. */
export const HALL_GUIDE_OPEN_EVENT = 'zr-hall:guide-open';

export interface HallBatchAction {
  action: 'batch-queue' | 'batch-away' | 'batch-report';
  targets: { groupNo: string; name: string; avatar: string }[];
}

export type HallAction = 'thanks' | 'report' | 'tasks' | 'leave' | 'reminders';

export interface HallQuickAction {
  groupNo: string;
  action: HallAction;
  source: string;
}

export interface HallLeaveCapability {
  groupNo: string;
  /** The tools know the state of the lineup. */
  known: boolean;
  canLeave: boolean;
  /** Why not. */
  reason: string;
}

export function dispatchHallBatchAction(detail: HallBatchAction): void {
  window.dispatchEvent(new CustomEvent(HALL_BATCH_ACTION_EVENT, { detail }));
}

/** Whoever answers prevents the default, which is to say that nobody could yet. */
export function dispatchHallQuickAction(detail: HallQuickAction): void {
  window.dispatchEvent(new CustomEvent(HALL_QUICK_ACTION_EVENT, { detail, cancelable: true }));
}
