/*
 * Builds the switches for mute, sidebar notifications and pinning, with two more for groups. Their
 * states come from the channel info, apart from the notification switches, which read their own
 * store, and the hall favourite row, which gets nothing but the channel. Changes to mute, pin and
 * contacts go through ChannelSettingManager, and the page is refreshed so that the rows are built
 * from the new values.
 */
import type { Channel } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { ListItemSwitch } from '../../Components/List/ListItemSwitch';
import { switchRow } from '../../Components/List/switchRow';
import { toast } from '../../Components/Look/toast';
import { HallFavoriteSettingSwitch } from '../../Hall/HallFavoriteSettingSwitch';
import {
  type ChannelNotifyKey,
  channelNotifyTitles,
  getChannelNotify,
  getChannelSidebarNotifyKeys,
  setChannelNotify,
} from '../../Service/ChannelNotify';
import { ChannelSettingManager } from '../../Service/ChannelSettingManager';
import type { RouteContext } from '../../Service/Route';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { Row, Section } from '../../Service/Section';

/** The user's own switches of a chat. */
export function switchesSection(_context: RouteContext, page: ChannelSettingRouteData): Section {
  const { channel, channelInfo } = page;
  const settings = ChannelSettingManager.shared;
  // An arrow function, so that refresh keeps page as its this when the rows call it.
  const refresh = () => page.refresh();

  const rows: Row[] = [
    switchRow('消息免打扰', !!channelInfo?.mute, (on) => settings.mute(on, channel), refresh),
    ...getChannelSidebarNotifyKeys(channel).map((key) => notifyRow(channel, key, refresh)),
    switchRow('置顶聊天', !!channelInfo?.top, (on) => settings.top(on, channel), refresh),
  ];
  if (channel.channelType === ChannelTypeGroup) {
    // Without channelInfo the whole chain gives undefined, and the switch stands at off.
    const isSaved = channelInfo?.orgData.save === 1;
    rows.push(
      switchRow('保存到通讯录', isSaved, (on) => settings.saveToContacts(on, channel), refresh),
      new Row({ cell: HallFavoriteSettingSwitch, properties: { channel } }),
    );
  }
  return new Section({ rows });
}

/** Kept on this device, so there is nothing to wait for. */
function notifyRow(channel: Channel, key: ChannelNotifyKey, refresh: () => void): Row {
  const change = (on: boolean) => {
    // setChannelNotify works synchronously, so a plain catch is enough to report a failed write.
    try {
      setChannelNotify(channel, key, on);
    } catch {
      toast.error('通知设置保存失败，请重试');
    }
    // Runs after a failure as well, so the switch is drawn again from the stored value and doesn't
    // stay where the user put it.
    refresh();
  };
  const properties = {
    title: channelNotifyTitles[key],
    checked: getChannelNotify(channel, key),
    onCheck: change,
  };
  return new Row({ cell: ListItemSwitch, properties });
}
