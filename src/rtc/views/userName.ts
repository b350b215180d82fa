import { useEffect } from 'react';
import { useRedraw } from '../../base/Utils/useRedraw';
import { im } from '../../im';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';

/** The name under which this page knows somebody by now. */
export function callUserName(uid: string): string {
  if (!uid) return '未知用户';
  return im.channelManager.getChannelInfo(new Channel(uid, ChannelTypePerson))?.title || uid;
}

/** Asks for people who aren't known yet, and draws the view again when their names come. */
export function useUserNames(uids: string[]): void {
  const redraw = useRedraw();
  const key = uids.join();
  useEffect(() => {
    const wanted = key.split(',').filter(Boolean);
    const listener = ({ channel }: { channel: Channel }) => {
      if (channel.channelType === ChannelTypePerson && wanted.includes(channel.channelID)) redraw();
    };
    im.channelManager.addListener(listener);
    for (const uid of wanted) {
      const channel = new Channel(uid, ChannelTypePerson);
      if (!im.channelManager.getChannelInfo(channel)) im.channelManager.needChannelInfo(channel);
    }
    return () => im.channelManager.removeListener(listener);
  }, [key, redraw]);
}
