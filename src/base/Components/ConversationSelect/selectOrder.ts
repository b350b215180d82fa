import type { ConversationWrap } from '../../Service/Model';

/** Seconds by which a pinned conversation counts as newer: after some days it gives way to what is in use. */
const PINNED_LEAD = 1_000_000;

const orderKey = ({ timestamp, channelInfo }: ConversationWrap) =>
  timestamp + (channelInfo?.top ? PINNED_LEAD : 0);

/** The newest first; equal ones keep their places. */
export function sortConversations(conversations: ConversationWrap[]): ConversationWrap[] {
  return conversations.toSorted((a, b) => orderKey(b) - orderKey(a));
}
