import type { ComponentType } from 'react';
import type { RouteContext } from '../../base/Service/Route';
import type { ChannelSettingRouteData } from '../../base/Service/RouteData';
import { Row, Section, type SectionBuilder, type SectionDecorator } from '../../base/Service/Section';
import { ZRApp } from '../../base/Service/ZRApp';
import { ChannelTypeGroup } from '../../im/wire';
import type { HallBasicSettingsProps } from './basic/HallBasicSettings';

/** The sections of other modules that stand within the hall's basic settings. */
export const HALL_BASIC_SETTING_SECTIONS = [
  'channel.base.settingMessageHistory',
  'channel.base.setting2',
  'channel.setting.chatpwd',
  'channel.setting.recepit',
  'channel.base.setting3',
  'channel.base.setting5',
  'channel.base.settingChatBg',
  'channel.base.settingNotify',
];

const SORT = 1000;

/** Only the settings of groups; other pages keep their section as it is. */
export function decorateGroupSection(sectionId: string, id: string, decorator: SectionDecorator): void {
  const decorate: SectionDecorator = (context, section) => {
    const { channel } = context.routeData<ChannelSettingRouteData>();
    return channel.channelType === ChannelTypeGroup ? decorator(context, section) : section;
  };
  ZRApp.sectionManager.registerDecorator(sectionId, id, decorate, SORT);
}

/** A section of the settings of groups, with one row of its own look. */
export function registerGroupSetting(
  id: string,
  cell: ComponentType<{ context: RouteContext }>,
  sort: number,
): void {
  const build: SectionBuilder = (context) => {
    const { channel } = context.routeData<ChannelSettingRouteData>();
    if (channel.channelType !== ChannelTypeGroup) return undefined;
    return new Section({ rows: [new Row({ cell, properties: { context } })] });
  };
  ZRApp.shared.channelSettingRegister(id, build, sort);
}

/**
 * Gathers the sections of a group's settings in one row. It takes the place of the first of them, which the page
 * builds before all others; by the time it is drawn, they have been put into its lists.
 */
export function gatherBasicSettings(cell: ComponentType<HallBasicSettingsProps>): void {
  const gathered = new WeakMap<RouteContext, { basic: Section[]; management: Section[] }>();

  decorateGroupSection('channel.base.setting', 'hall.basic-setting', (context, section) => {
    const sections = { basic: [section], management: [] };
    gathered.set(context, sections);
    const properties = {
      context,
      basicSections: sections.basic,
      managementSections: sections.management,
    };
    const { title, subtitle } = section;
    return new Section({ title, subtitle, rows: [new Row({ cell, properties })] });
  });

  const take = (list: 'basic' | 'management'): SectionDecorator => {
    return (context, section) => {
      const sections = gathered.get(context);
      if (!sections) return section;
      sections[list].push(section);
    };
  };
  for (const id of HALL_BASIC_SETTING_SECTIONS) {
    decorateGroupSection(id, `hall.basic-setting.${id}`, take('basic'));
  }
  decorateGroupSection('channel.setting.groupmanager', 'hall.group-management', take('management'));
}
