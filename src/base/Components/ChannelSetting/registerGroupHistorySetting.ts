/*
 * Extends an existing settings section when it is built: for groups, a tip and the history switch
 * are added after the rows already there, and other chats get the section back as it was.
 */
import { ChannelTypeGroup } from '../../../im/wire';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { Row, Section, type SectionManager } from '../../Service/Section';
import { ListItemTip } from '../List/ListItemTip';
import { GroupHistorySetting } from './GroupHistorySetting';

/** Puts the history switch of groups below the one that keeps members from making friends. */
export function registerGroupHistorySetting(sections: SectionManager): void {
  const section = 'channel.setting.manage.prohibitAddFriend';
  sections.registerDecorator(section, 'base.group-history-setting', (context, built) => {
    if (context.routeData<ChannelSettingRouteData>().channel.channelType !== ChannelTypeGroup) return built;
    const { title, subtitle, rows = [] } = built;
    const tip = '开启后，全成员无法通过该群添加好友。';
    const more = [
      new Row({ cell: ListItemTip, properties: { tip } }),
      new Row({ cell: GroupHistorySetting, properties: { context } }),
    ];
    // A new section is returned with the rows copied, so the one passed in stays unchanged.
    return new Section({ title, subtitle, rows: [...rows, ...more] });
  });
}
