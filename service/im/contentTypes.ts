import { ContentType } from '../../src/im/wire.ts';

/** Hall business events. */
const HALL_EVENT = 10_200;

/**
 * Types that only the service writes: commands, system messages, results of calls, hall events and the rows
 * that a page draws for itself. From a client they would be forgeries.
 */
export function isServiceOnly(type: number): boolean {
  return (
    type < 0 ||
    type === ContentType.command ||
    (type >= ContentType.systemFirst && type <= ContentType.systemLast) ||
    (type >= 9989 && type <= 9999) ||
    type === HALL_EVENT
  );
}

export const SystemMessage = {
  addMembers: 1002,
  removeMembers: 1003,
  groupChanged: 1005,
  newOwner: 1008,
  joinApproval: 1009,
} as const;
