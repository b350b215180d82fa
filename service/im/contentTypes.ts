import { ContentType } from '../../src/im/wire.ts';

/**
 * Types that only the service writes: commands, system messages, results of calls, hall events and the rows
 * that a page draws for itself. From a client they would be forgeries.
 */
export function isServiceOnly(type: number): boolean {
  return (
    type < 0 ||
    type === ContentType.command ||
    (type >= ContentType.systemFirst && type <= ContentType.systemLast) ||
    (type >= ContentType.callFirst && type <= ContentType.callLast) ||
    type === ContentType.hallEvent
  );
}
