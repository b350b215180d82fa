/*
 * Draws a switch for each key of `channelNotifyKeys`, in a section with its note. The page keeps
 * no state of its own: each drawing reads the values from the service, and a change written there
 * comes back through the subscription, which redraws the page.
 */
import { useCallback } from 'react';
import type { Channel } from '../../../im/Channel';
import {
  type ChannelNotifyKey,
  channelNotifyKeys,
  channelNotifyTitles,
  getChannelNotify,
  setChannelNotify,
  subscribeChannelNotify,
} from '../../Service/ChannelNotify';
import { Row, Section } from '../../Service/Section';
import { useRedraw } from '../../Utils/useRedraw';
import { ListItemSwitch } from '../List/ListItemSwitch';
import { toast } from '../Look/toast';
import { SettingPage } from './SettingPage';

/**
 * As a record over the key type, this doesn't compile when a new key has no note.
 */
const notes: Record<ChannelNotifyKey, string> = {
  sound: '声音暂未接入实际提醒。',
  effect: '特效控制本设备的群内全屏装扮。',
};

/** What this device does when something happens in the chat. */
export function ChannelNotifySettingPage({ channel }: { channel: Channel }) {
  // `useCallback` keeps the function the same while the channel object stays, so a redraw gives no
  // cause to subscribe anew. Changes of other chats are ignored.
  const follow = useCallback(
    (changed: () => void) => subscribeChannelNotify((one) => one.isEqual(channel) && changed()),
    [channel],
  );
  useRedraw(follow);

  const change = (key: ChannelNotifyKey, on: boolean) => {
    // A failed write needs no undoing here, as the switch is drawn from the service's value.
    try {
      setChannelNotify(channel, key, on);
    } catch {
      toast.error('通知设置保存失败，请重试');
    }
  };
  const sections = channelNotifyKeys.map((key) => {
    const title = channelNotifyTitles[key];
    const properties = {
      title,
      checked: getChannelNotify(channel, key),
      onCheck: (on: boolean) => change(key, on),
    };
    const rows = [new Row({ cell: ListItemSwitch, properties })];
    return Object.assign(new Section({ rows, subtitle: notes[key] }), { id: key });
  });
  return <SettingPage sections={sections} />;
}
