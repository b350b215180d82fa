import { useCallback } from 'react';
import { useRedraw } from '../base/Utils/useRedraw';
import { im } from '../im';
import type { Channel } from '../im/Channel';

/** Draws the view again whenever members or infos of chats change; gives the way to do so at any time. */
export function useGroupChanges(channel: Channel): () => void {
  const follow = useCallback(
    (changed: () => void) => {
      const onMembers = (one: Channel) => one.isEqual(channel) && changed();
      im.channelManager.addSubscriberChangeListener(onMembers);
      im.channelManager.addListener(changed);
      return () => {
        im.channelManager.removeSubscriberChangeListener(onMembers);
        im.channelManager.removeListener(changed);
      };
    },
    [channel],
  );
  return useRedraw(follow);
}
