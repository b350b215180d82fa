import type { ConversationWrap } from '../../Service/Model';

/** More than any time in seconds, so that pinned conversations stand first. */
const PINNED = 1e12;

const orderKey = ({ timestamp, extra }: ConversationWrap) => timestamp + (extra.top === 1 ? PINNED : 0);

/** Pinned conversations first, each kind the newest first; equal ones keep their places. */
export function compareConversations(a: ConversationWrap, b: ConversationWrap): number {
  return orderKey(b) - orderKey(a);
}
