/*
 * Narrows a list of conversations to those that belong under one tab, judging by channel type and,
 * for the favourites, by a set of group ids as well.
 */
import { ChannelTypeGroup, ChannelTypePerson } from '../../../im/wire';
import type { ConversationWrap } from '../../Service/Model';

export type ConversationFilter = 'all' | 'person' | 'guild' | 'hall-favorite';

/** The conversations that a filter tab shows, in their order. */
export function filterConversations(
  conversations: ConversationWrap[],
  filter: ConversationFilter,
  hallFavoriteGroupNos: ReadonlySet<string> = new Set(),
): ConversationWrap[] {
  const isGroup = ({ channel }: ConversationWrap) => channel.channelType === ChannelTypeGroup;
  if (filter === 'person') {
    return conversations.filter(({ channel }) => channel.channelType === ChannelTypePerson);
  }
  if (filter === 'guild') return conversations.filter(isGroup);
  if (filter === 'hall-favorite') {
    // Both checks are needed, since a person's channel can have the same id as a favourite group.
    return conversations.filter((one) => isGroup(one) && hallFavoriteGroupNos.has(one.channel.channelID));
  }
  // This is the caller's own array and not a copy, unlike the filtered results, so sorting it in
  // place would reorder the source.
  return conversations;
}
