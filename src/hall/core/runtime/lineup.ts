import { remainingHundredths } from '../../../base/Utils/hundredths';
import type {
  HallGear,
  HallQueueCycle,
  HallQueueMembership,
  HallRuntimePermissions,
} from '../records/runtime';
import { hallTopCardType } from './topCards';

// States are lower-cased before they are looked up here.

/** Those who no longer hold a place. */
export const TERMINAL_MEMBERSHIP_STATES = new Set([
  'cancelled',
  'completed',
  'expired',
  'removed',
  'replaced',
  'transferred',
]);
/** Rounds in which nothing can be done any more. */
export const FINISHED_CYCLE_STATES = new Set(['cancelled', 'closed', 'completed', 'expired', 'settled']);
/** Rounds that take no ordinary sign-up; a locked one still takes repairs. */
export const CLOSED_CYCLE_STATES = new Set([...FINISHED_CYCLE_STATES, 'locked']);
/** Rounds in which a place can be handed on. */
export const TRANSFER_CYCLE_STATES = new Set(['scheduled', 'collecting', 'serving']);

/** For a round made from what an older service sends, which knows no permissions. */
export const DEFAULT_HALL_CYCLE_PERMISSIONS: HallRuntimePermissions = {
  role: 'member',
  is_current_host: false,
  can_view_queue: true,
  can_queue_self: true,
  can_manage_queue: false,
  can_fight: false,
  can_help_task: false,
  can_view_all_reports: false,
  can_manage_top_cards: false,
  can_manage_hosts: false,
};

export function activeMemberships(cycle: HallQueueCycle | null | undefined): HallQueueMembership[] {
  return (cycle?.memberships ?? []).filter(({ state }) => {
    const name = state.toLowerCase();
    return name !== 'standby' && !TERMINAL_MEMBERSHIP_STATES.has(name);
  });
}

export function standbyMemberships(cycle: HallQueueCycle | null | undefined): HallQueueMembership[] {
  return (cycle?.standby_memberships ?? []).filter(
    ({ state }) => !TERMINAL_MEMBERSHIP_STATES.has(state.toLowerCase()),
  );
}

/** The order of a lineup. */
export function compareMemberships(a: HallQueueMembership, b: HallQueueMembership): number {
  return a.position - b.position || a.membership_id.localeCompare(b.membership_id);
}

/** Adds what only the entry of the same number in the gear knows: its task and its top card. */
export function mergeGearEntryDetails(
  memberships: HallQueueMembership[],
  gear: HallGear | null | undefined,
): HallQueueMembership[] {
  return memberships.map((member) => {
    const entry = gear?.entries?.find(
      ({ entry_no, queue_type }) => entry_no === member.membership_no && queue_type !== 'host',
    );
    const state = member.is_serving ? 'serving' : member.state;
    const task = member.task ?? (member.entry_kind === 'task' ? entry?.task : undefined);
    const named = member.top_card_type?.trim() || entry?.top_card_type?.trim();
    const card = hallTopCardType(named)?.type ?? '';
    if (state === member.state && !task && card === (member.top_card_type ?? '')) return member;
    return { ...member, state, ...(task && { task }), top_card_type: card || undefined };
  });
}

/** "5" as "5.0", "2.50" as "2.5"; whatever is no number stays as it is. */
export function formatTaskValueText(value: string): string {
  const [, whole, fraction = ''] = /^(\d+)(?:\.(\d+))?$/.exec(value.trim()) ?? [];
  return whole === undefined ? value : `${whole}.${fraction.replace(/0+$/, '') || '0'}`;
}

/** 2 as "2.0", 2.25 as "2.25". */
export function formatTaskValueNumber(value: number): string {
  return value.toFixed(2).replace(/0$/, '');
}

export function buySlotLabel(slot: string): string {
  return { buy8: '买8', buy9: '买9' }[slot] ?? slot;
}

/** What is left of a member's task, in hundredths. */
export function remainingTaskHundredths({ task, task_value }: HallQueueMembership): number {
  return remainingHundredths(task?.task_value || task_value || 0, task?.completed_value || 0);
}
