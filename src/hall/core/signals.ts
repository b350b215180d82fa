import { ZRApp } from '../../base/Service/ZRApp';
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

export const HALL_THANKS_IDENTITY_EVENT = 'zr-hall:thanks-identity';
const LONGEST_UID = 100;
let thanksIdentity: { account: string; uid: string } | undefined;

/** Remembers, for the account that is logged in, who sends thanks: nobody else's are believed. */
export function setHallThanksIdentity(systemUid: string | null | undefined): void {
  if (!systemUid || systemUid.length > LONGEST_UID) return;
  const account = ZRApp.loginInfo.activeUID;
  if (thanksIdentity?.account === account && thanksIdentity.uid === systemUid) return;
  thanksIdentity = { account, uid: systemUid };
  window.dispatchEvent(new CustomEvent(HALL_THANKS_IDENTITY_EVENT));
}

/** Empty until the service has named it. */
export function getHallThanksIdentity(): string {
  return thanksIdentity?.account === ZRApp.loginInfo.activeUID ? thanksIdentity.uid : '';
}

/** Opens the tools of one group. */
export const HALL_OPEN_TOOLS_EVENT = 'zr-hall:open-tools';
/** Something was done in several groups at once. */
export const HALL_BATCH_COMPLETED_EVENT = 'zr-hall:batch-action-completed';

export interface HallBatchCompleted {
  groupNos: string[];
  action: string;
}
