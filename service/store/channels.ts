import { ChannelTypeGroup, ChannelTypePerson } from '../../src/im/wire.ts';

/**
 * The service's own key of a chat. Both people of a person chat share one, though each sees the other as
 * its channel id.
 */
export function channelKey(viewer: string, id: string, type: number): string {
  if (type !== ChannelTypePerson) return `${type}:${id}`;
  return `1:${viewer < id ? `${viewer},${id}` : `${id},${viewer}`}`;
}

export const groupKey = (groupNo: string) => `${ChannelTypeGroup}:${groupNo}`;

export function channelType(key: string): number {
  return Number(key.slice(0, key.indexOf(':')));
}

/** The two people of a person chat; the same one twice when somebody writes to themselves. */
export function people(key: string): [string, string] {
  return key.slice(2).split(',') as [string, string];
}

/** The channel id under which `viewer` knows the chat. */
export function channelID(viewer: string, key: string): string {
  if (channelType(key) !== ChannelTypePerson) return key.slice(key.indexOf(':') + 1);
  const [one, other] = people(key);
  return one === viewer ? other : one;
}
