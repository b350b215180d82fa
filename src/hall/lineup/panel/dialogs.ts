import type { HallQueueCycle, HallQueueMembership } from '../../core/records/runtime';
import type { emptyingImpact } from '../rules/checks';

/** A round emptied, or opened anew, as it stood when the question was asked. */
export interface CycleQuestion {
  kind: 'clear' | 'requeue';
  cycleId: string;
  queueVersion: string;
  label: string;
  range: string;
  impact: ReturnType<typeof emptyingImpact>;
  /** When sign-up would run. */
  nextCollection?: string;
}

/** A question before a write. One is asked at a time. */
export type Confirmation =
  | { kind: 'cancel'; cycle: HallQueueCycle; membership: HallQueueMembership }
  | { kind: 'pass'; membership: HallQueueMembership }
  | CycleQuestion;

/** A place that is handed on, as it stood when it was chosen. */
export interface TransferRecord {
  mode: 'transfer' | 'away_replace';
  cycleId: string;
  membershipId: string;
  membershipVersion: string;
  away?: { no: string; version: string };
}

/** A task chosen against a place of the round on show. */
export interface TaskAgainst {
  membership: HallQueueMembership;
  cycleId: string;
  option: string;
}

/** What is chosen in a dialog over the panel. One is open at a time. */
export type LineupDialog =
  | { kind: 'task'; option: string }
  | { kind: 'proxy'; cycleId: string; keyword: string; member: string; option: string }
  | {
      kind: 'transfer';
      /** None while the place to hand on is still to be chosen. */
      record?: TransferRecord;
      beganAtSource: boolean;
      keyword: string;
      target: string;
    }
  | ({ kind: 'fight' } & TaskAgainst)
  | ({ kind: 'upgrade'; requestId: string } & TaskAgainst);

export type DialogOf<Kind extends LineupDialog['kind']> = Extract<LineupDialog, { kind: Kind }>;
