import type { Version } from './common';
import type { HallBoughtSlot } from './runtime';

/** What is done to the places of a round, with what each of it sends. */
interface LineupWrites {
  join: { entry_kind: string; task_value: string; target_uid: string };
  cancel: { membership_version: Version };
  clear: object;
  requeue: object;
  /** With an away it takes the place of somebody who is overdue. */
  transfer: {
    source_membership_version: Version;
    target_uid: string;
    away_no?: string;
    away_version?: Version;
  };
  fight: { target_membership_version: Version; task_key: string };
  upgrade: { membership_version: Version; task_key: string };
  insert: {
    task_key: string;
    target_uid?: string;
    target_membership_id?: string;
    target_membership_version?: Version;
  };
  buy: { slot: HallBoughtSlot; task_key: string; target_uid: string };
  remind: { membership_ids: string[]; all: boolean };
}

export type LineupWriteName = keyof LineupWrites;

/** All of it is based on the list as its sender saw it. */
export type LineupWrite<Name extends LineupWriteName> = { expected_version: Version } & LineupWrites[Name];

/** What members do with their own tasks and leaves, and with top cards. */
export interface MemberWrites {
  passTasks: { task_value: string; tasks_version: Version };
  revokeProgress: { progress_version: Version };
  helpTask: { task_value: string; task_version: Version };
  card: { card_version: Version };
  comeBack: { away_version: Version };
}
