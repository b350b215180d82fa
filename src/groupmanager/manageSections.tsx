/*
 * Builds the sections of the group management page from the route context. The switches share
 * `groupSwitch`, which reads their state from the channel's info and saves through
 * `ChannelSettingManager`; the others push a page, ask in a dialog or show a table in place.
 * Transfer and disbanding go back to the root page only after the server call has succeeded,
 * because the pages in between would show a role or a group that no longer holds.
 */
import type { IndexTableItem } from '../base/Components/IndexTable/itemIndex';
import { UserSelect } from '../base/Components/IndexTable/UserSelect';
import { ListItem } from '../base/Components/List/ListItem';
import { ListItemButton, ListItemButtonType } from '../base/Components/List/ListItemButton';
import { ListItemTip } from '../base/Components/List/ListItemTip';
import { switchRow } from '../base/Components/List/switchRow';
import { dialog } from '../base/Components/Look/dialog';
import { ChannelSettingManager } from '../base/Service/ChannelSettingManager';
import { type RouteContext, RouteContextConfig } from '../base/Service/Route';
import type { ChannelSettingRouteData } from '../base/Service/RouteData';
import { Row, Section } from '../base/Service/Section';
import { ZRApp } from '../base/Service/ZRApp';
import type { Channel } from '../im/Channel';
import { GroupBlacklistPage } from './GroupBlacklistPage';
import { GroupManagerListPage } from './GroupManagerListPage';
import { heirsOf, toItem } from './members';

const settings = ChannelSettingManager.shared;

/** A switch that holds for everybody, under the name that the group's info has it by. */
function groupSwitch(
  context: RouteContext,
  title: string,
  field: string,
  save: (on: boolean, channel: Channel) => Promise<void>,
): Row {
  // `refresh` is called through this object at the time of a change and not taken from it here, so
  // the redraw that `GroupManagePage` puts there is the one that runs.
  const page = context.routeData<ChannelSettingRouteData>();
  // Only the number 1 counts as on; missing info, a missing field, 0 and even `true` show the
  // switch as off.
  const isOn = page.channelInfo?.orgData[field] === 1;
  return switchRow(
    title,
    isOn,
    (on) => save(on, page.channel),
    () => page.refresh(),
  );
}

/** Says what the switch above it does. */
const note = (tip: string) => new Row({ cell: ListItemTip, properties: { tip } });

export function inviteSection(context: RouteContext): Section {
  return new Section({
    rows: [
      groupSwitch(context, '群聊邀请确认', 'invite', (on, channel) => settings.invite(on, channel)),
      note('启用后，群成员需要群主或管理员确认才能邀请朋友进群。扫描二维码进群将同时停用。'),
    ],
  });
}

export function muteSection(context: RouteContext): Section {
  return new Section({
    title: '成员设置',
    rows: [
      groupSwitch(context, '全员禁言', 'forbidden', (on, channel) => settings.forbidden(on, channel)),
      note('全员禁言启用后，只允许群主和管理员发言。'),
    ],
  });
}

export function friendsSection(context: RouteContext): Section {
  const save = (on: boolean, channel: Channel) => settings.forbiddenAddFriend(on, channel);
  return new Section({
    rows: [groupSwitch(context, '禁止群成员互加好友', 'forbidden_add_friend', save)],
  });
}

export function transferSection(context: RouteContext): Section {
  // The members are read at the click, not when the section is built, so the choice is from the
  // list as it is then.
  const choose = () => {
    const page = context.routeData<ChannelSettingRouteData>();
    const { fileHelperUID, systemUID } = ZRApp.config;
    // Leaves out the user and the two configured accounts. Managers remain, since `heirsOf`
    // filters by uid and not by role.
    const heirs = heirsOf(page, [ZRApp.loginInfo.uid, fileHelperUID, systemUID]);
    context.push(
      <UserSelect
        cantMulit
        users={heirs.map(toItem)}
        onSelect={([heir]) => askToTransfer(context, page.channel, heir)}
      />,
      new RouteContextConfig({ title: '选择新的群主' }),
    );
  };
  return new Section({
    rows: [new Row({ cell: ListItem, properties: { title: '群主管理权转让', onClick: choose } })],
  });
}

/**
 * `id` is the member's uid and `name` the name in the group, as `toItem` set them.
 */
function askToTransfer(context: RouteContext, channel: Channel, { id, name }: IndexTableItem): void {
  dialog.confirm({
    // It can't be taken back, and the next row is near.
    title: `转让给“${name}”？`,
    content: '你将自动放弃群主身份',
    // If the transfer fails, the await throws, the pages stay open and the rejection goes to the
    // dialog.
    onOk: async () => {
      await ZRApp.dataSource.channelDataSource.channelTransferOwner(channel, id);
      context.popToRoot();
    },
  });
}

export function blacklistSection(context: RouteContext): Section {
  // The page gets this same context, from which it reads its route data and pushes the member
  // choice.
  const open = () =>
    context.push(
      <GroupBlacklistPage routeContext={context} />,
      new RouteContextConfig({ title: '群黑名单' }),
    );
  return new Section({
    rows: [new Row({ cell: ListItem, properties: { title: '群黑名单', onClick: open } })],
  });
}

export function managersSection(context: RouteContext): Section {
  // The list is the row's cell itself, so it is drawn within the page and not behind an item to
  // click.
  return new Section({
    title: '群主、管理员',
    rows: [new Row({ cell: GroupManagerListPage, properties: { routeContext: context } })],
  });
}

export function disbandSection(context: RouteContext): Section {
  const { channel } = context.routeData<ChannelSettingRouteData>();
  const disband = () =>
    dialog.confirm({
      content: '解散群聊后，群成员和群主都将被移除群聊。',
      danger: true,
      // The order matters: the conversation is closed last, and a failed request leaves both the
      // pages and the conversation as they were.
      onOk: async () => {
        // The id has to stay one path segment; a `/` in it becomes `%2F`.
        await ZRApp.apiClient.delete(`groups/${encodeURIComponent(channel.channelID)}/disband`);
        context.popToRoot();
        ZRApp.endpoints.closeConversation(channel);
      },
    });
  const properties = { title: '解散群聊', type: ListItemButtonType.warn, onClick: disband };
  return new Section({ rows: [new Row({ cell: ListItemButton, properties })] });
}
