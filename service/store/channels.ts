import { ChannelTypeGroup } from '../../src/im/wire.ts';

/**
 * The service's own key of a chat. Two people who talk share one, though each sees the other as its
 * channel id.
 */
export function channelKey(viewer: string, id: string, type: number): string {
  if (type === ChannelTypeGroup) return groupKey(id);
  return `${type}:${viewer < id ? `${viewer},${id}` : `${id},${viewer}`}`;
}

export const groupKey = (groupNo: string) => `${ChannelTypeGroup}:${groupNo}`;

export function channelType(key: string): number {
  return Number(key.slice(0, key.indexOf(':')));
}

/** The number of the group whose chat this is; nothing for a chat between two. */
export function groupOfChannel(key: string): string | undefined {
  return key.startsWith(`${ChannelTypeGroup}:`) ? key.slice(2) : undefined;
}

/** The two of a chat that isn't a group's; the same one twice when somebody writes to themselves. */
export function people(key: string): [string, string] {
  return key.slice(2).split(',') as [string, string];
}

/** The channel id under which `viewer` knows the chat. */
export function channelID(viewer: string, key: string): string {
  const group = groupOfChannel(key);
  if (group !== undefined) return group;
  const [one, other] = people(key);
  return one === viewer ? other : one;
}
