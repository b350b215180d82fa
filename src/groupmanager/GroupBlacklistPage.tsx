/*
 * Lists the blacklisted members in a `MemberTable` and adds or removes them through the channel
 * data source. Neither action edits the list here; `useGroupChanges` draws the page again when the
 * channel's members change, and the list is then filtered anew.
 */
import { SettingPage } from '../base/Components/ChannelSetting/SettingPage';
import type { RouteContext } from '../base/Service/Route';
import type { ChannelSettingRouteData } from '../base/Service/RouteData';
import { Row, Section } from '../base/Service/Section';
import { ZRApp } from '../base/Service/ZRApp';
import { MemberTable } from './MemberTable';
import { blacklistedOf, ordinaryMembersOf } from './members';
import { pushMemberSelect } from './pushMemberSelect';
import { useGroupChanges } from './useGroupChanges';

/** Who may neither read nor write in the group. */
export function GroupBlacklistPage({ routeContext }: { routeContext: RouteContext }) {
  const page = routeContext.routeData<ChannelSettingRouteData>();
  const { channel } = page;
  useGroupChanges(channel);
  const source = ZRApp.dataSource.channelDataSource;
  // The candidates are worked out at the click, without owner and managers. Those chosen go out in
  // one call.
  const add = () =>
    pushMemberSelect(routeContext, '选择成员', ordinaryMembersOf(page), (uids) =>
      source.blacklistAdd(channel, uids),
    );
  const properties = {
    members: blacklistedOf(page),
    addTitle: '添加黑名单',
    onAdd: add,
    // The promise is returned so that `MemberTable` can report a failure.
    remove: (uid: string) => source.blacklistRemove(channel, [uid]),
  };
  return <SettingPage sections={[new Section({ rows: [new Row({ cell: MemberTable, properties })] })]} />;
}
