import { useEffect, useReducer } from 'react';
import { im } from '../im';
import type { Channel } from '../im/Channel';

/** Draws the view again whenever members or infos of chats change; gives the way to do so at any time. */
export function useRedraw(channel: Channel): () => void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const follow = (changed: Channel) => changed.isEqual(channel) && redraw();
    im.channelManager.addSubscriberChangeListener(follow);
    im.channelManager.addListener(redraw);
    return () => {
      im.channelManager.removeSubscriberChangeListener(follow);
      im.channelManager.removeListener(redraw);
    };
  }, [channel]);
  return redraw;
}
