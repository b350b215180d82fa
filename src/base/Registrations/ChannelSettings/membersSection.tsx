/*
 * Shows the members of a chat in one row and lets some of them be removed. Removal opens a
 * selectable list on a page with a finish button, and the last selection is what gets sent.
 */
import type { Channel, Subscriber } from '../../../im/Channel';
import { SubscriberList } from '../../Components/ChannelSetting/SubscriberList';
import { Subscribers } from '../../Components/ChannelSetting/Subscribers';
import { pushFinishPage } from '../../Service/pushFinishPage';
import type { RouteContext } from '../../Service/Route';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { Row, Section } from '../../Service/Section';
import { ZRApp } from '../../Service/ZRApp';

export function membersSection(context: RouteContext, { channel }: ChannelSettingRouteData): Section {
  const properties = { context, channel, onRemove: () => removeMembers(context, channel) };
  return new Section({ rows: [new Row({ cell: Subscribers, properties })] });
}

function removeMembers(context: RouteContext, channel: Channel): void {
  // Shared by the two callbacks below: choose replaces it on each change, and the finish step
  // reads it when pressed.
  let uids: string[] = [];
  const choose = (members: Subscriber[]) => {
    uids = members.map(({ uid }) => uid);
    // Blocks finishing while nobody is chosen, so no request goes out with an empty list. Two
    // chosen members give disable(false).
    context.disable(uids.length === 0);
  };
  pushFinishPage(
    context,
    <SubscriberList channel={channel} canSelect onSelect={choose} />,
    () => ZRApp.dataSource.channelDataSource.removeSubscribers(channel, uids),
    '删除群成员',
  );
}
