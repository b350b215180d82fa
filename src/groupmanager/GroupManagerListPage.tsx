/*
 * Lists the owner and managers, adds managers from the ordinary members and dismisses them one at
 * a time. It follows no changes by itself: as a row of `GroupManagePage` it relies on the redraw
 * of that page.
 */
import { GroupRole } from '../base/Service/Const';
import type { RouteContext } from '../base/Service/Route';
import type { ChannelSettingRouteData } from '../base/Service/RouteData';
import { ZRApp } from '../base/Service/ZRApp';
import { MemberTable } from './MemberTable';
import { managersOf, ordinaryMembersOf } from './members';
import { pushMemberSelect } from './pushMemberSelect';

/** The owner, and the managers whom the owner names and dismisses. */
export function GroupManagerListPage({ routeContext }: { routeContext: RouteContext }) {
  const page = routeContext.routeData<ChannelSettingRouteData>();
  const { channel } = page;
  const source = ZRApp.dataSource.channelDataSource;
  const add = () =>
    pushMemberSelect(routeContext, '选择管理员', ordinaryMembersOf(page), (uids) =>
      source.managerAdd(channel, uids),
    );
  // The owner is in this list too, so the role check keeps the remove action off the owner's row.
  return (
    <MemberTable
      members={managersOf(page)}
      addTitle="添加管理员"
      onAdd={add}
      canRemove={({ role }) => role === GroupRole.manager}
      remove={(uid) => source.managerRemove(channel, [uid])}
    />
  );
}
