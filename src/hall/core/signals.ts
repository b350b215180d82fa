import { Listeners } from '../../im/Listeners';

// What concerns one group, told to whichever screens are open.

/** Called with the group at every command about its running hall; may be called without one for all groups. */
export const hallRuntimeListeners = new Set<(groupNo?: string) => void>();

type GroupChangeListener = (groupNo: string, sections: string[]) => void;
const groupChangeListeners = new Set<GroupChangeListener>();

/** Hears which sections of a group have changed: "guild", "room_profile", "benefit_rules", "permissions". */
export function subscribeHallGroupChanges(listener: GroupChangeListener): () => void {
  groupChangeListeners.add(listener);
  return () => {
    groupChangeListeners.delete(listener);
  };
}

/** Reaches everybody who listened at the start, also those that another listener takes out on the way. */
export function emitHallGroupChange(groupNo: string, sections: string[]): void {
  for (const listener of [...groupChangeListeners]) listener(groupNo, sections);
}

const guildSummaryListeners = new Listeners<[groupNo?: string]>();

/** Hears that the guild facts of a group, or of all groups, have to be read again. */
export function subscribeHallGuildSummary(listener: (groupNo?: string) => void): () => void {
  return guildSummaryListeners.add(listener);
}

export function tellHallGuildSummary(groupNo?: string): void {
  guildSummaryListeners.tell(groupNo);
}

/** Opens the tools of one group. */
export const HALL_OPEN_TOOLS_EVENT = 'zr-hall:open-tools';
/** Something was done in several groups at once. */
export const HALL_BATCH_COMPLETED_EVENT = 'zr-hall:batch-action-completed';

export interface HallBatchCompleted {
  groupNos: string[];
  action: string;
}
