import { SettingPage } from '../base/Components/ChannelSetting/SettingPage';
import type { RouteContext } from '../base/Service/Route';
import type { ChannelSettingRouteData } from '../base/Service/RouteData';
import { ZRApp } from '../base/Service/ZRApp';
import type { Channel } from '../im/Channel';
import { useGroupChanges } from './useGroupChanges';

/** What owner and managers set for a whole group. Features register its sections. */
export function GroupManagePage({ channel, context }: { channel: Channel; context: RouteContext }) {
  // Its sections read the settings page's data, but this page is what they change.
  context.routeData<ChannelSettingRouteData>().refresh = useGroupChanges(channel);
  return <SettingPage sections={ZRApp.shared.channelManages(context)} />;
}
