/*
 * Adds an entry to the channel settings that opens `GroupManagePage`, and registers the sections
 * of that page. A builder that returns undefined gives no section, and access is narrowed that way
 * twice: `manageSection` shows the entry only to the owner and managers of a group, and `forOwner`
 * keeps transfer, manager list and disbanding for the owner.
 */
import { ListItem } from '../base/Components/List/ListItem';
import { GroupRole } from '../base/Service/Const';
import type { FeatureModule } from '../base/Service/Module';
import { type RouteContext, RouteContextConfig } from '../base/Service/Route';
import type { ChannelSettingRouteData } from '../base/Service/RouteData';
import { Row, Section, type SectionBuilder } from '../base/Service/Section';
import { ZRApp } from '../base/Service/ZRApp';
import { ChannelTypeGroup } from '../im/wire';
import { GroupManagePage } from './GroupManagePage';
import {
  blacklistSection,
  disbandSection,
  friendsSection,
  inviteSection,
  managersSection,
  muteSection,
  transferSection,
} from './manageSections';

/** What owner and managers do with their groups. */
export class GroupManagerModule implements FeatureModule {
  id(): string {
    return 'GroupManagerModule';
  }

  init(): void {
    ZRApp.shared.channelSettingRegister('channel.setting.groupmanager', manageSection, 2000);

    // They appear in this order.
    const register = (name: string, build: SectionBuilder) =>
      ZRApp.shared.channelManageRegister(`channel.setting.manage.${name}`, build);
    // The short name gets the common prefix, so this one is registered as
    // `channel.setting.manage.invite`.
    register('invite', inviteSection);
    register('transfer', forOwner(transferSection));
    register('mute', muteSection);
    register('prohibitAddFriend', friendsSection);
    register('blacklist', blacklistSection);
    register('managerlist', forOwner(managersSection));
    register('disband', forOwner(disbandSection));
  }
}

/**
 * Wraps a builder so that the role is checked at each build and not once at registration, when no
 * channel is at hand. A user whose own membership is not loaded counts as not the owner.
 */
function forOwner(build: SectionBuilder): SectionBuilder {
  return (context) => {
    const { subscriberOfMe } = context.routeData<ChannelSettingRouteData>();
    return subscriberOfMe?.role === GroupRole.owner ? build(context) : undefined;
  };
}

function manageSection(context: RouteContext): Section | undefined {
  const { channel, isManagerOrCreatorOfMe } = context.routeData<ChannelSettingRouteData>();
  if (channel.channelType !== ChannelTypeGroup || !isManagerOrCreatorOfMe) return undefined;
  // The settings page's context is passed on, so the sections work on the same route data.
  const open = () =>
    context.push(
      <GroupManagePage channel={channel} context={context} />,
      new RouteContextConfig({ title: '群管理' }),
    );
  return new Section({
    rows: [new Row({ cell: ListItem, properties: { title: '群管理', onClick: open } })],
  });
}
