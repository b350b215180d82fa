/*
 * Registers the sections of the chat settings, each with an id and, except for the first, a sort
 * number. The builders are wrapped in guards that read the route data when the settings are shown
 * and return undefined where a section doesn't fit. So one registration serves all kinds of chat,
 * and the list is decided anew for each page.
 */
import { ChannelTypeCustomerService, ChannelTypeGroup } from '../../../im/wire';
import { ChannelNotifySettingPage } from '../../Components/ChannelSetting/ChannelNotifySettingPage';
import { ChatBgSelector } from '../../Components/ChatBgSelector/ChatBgSelector';
import {
  CHANNEL_CHAT_PWD_SECTION_ID,
  CHANNEL_CHAT_PWD_SECTION_SORT,
  createChatPwdSection,
} from '../../Components/ChatPwd/chatPwdSection';
import type { RouteContext } from '../../Service/Route';
import { type ChannelSettingRouteData, isOutOfGroup } from '../../Service/RouteData';
import type { Section, SectionBuilder } from '../../Service/Section';
import { ZRApp } from '../../Service/ZRApp';
import { groupSection } from './groupSection';
import { historySection } from './historySection';
import { leaveSection } from './leaveSection';
import { membersSection } from './membersSection';
import { nicknameSection } from './nicknameSection';
import { pageSection } from './pageSection';
import { switchesSection } from './switchesSection';

type Build = (context: RouteContext, page: ChannelSettingRouteData) => Section;

/** The settings that every chat has. Features put their own between them, and find these by their ids. */
export function registerChannelSettings(): void {
  // Bound, because the method would lose its this when called as a plain function.
  const register = ZRApp.shared.channelSettingRegister.bind(ZRApp.shared);
  // Has no sort number and comes before the numbered ones. The guards nest: first whether the user
  // is out of the group, then the kind of chat.
  register('channel.subscribers', membersOnly(exceptCustomerService(membersSection)));
  register('channel.base.setting', membersOnly(groupsOnly(groupSection)), 1000);
  register('channel.base.settingMessageHistory', membersOnly(everywhere(historySection)), 1100);
  register('channel.base.setting2', membersOnly(exceptCustomerService(switchesSection)), 3000);
  // Has no guard by kind here, so the builder itself has to decide for which chats it returns a
  // section.
  register(CHANNEL_CHAT_PWD_SECTION_ID, membersOnly(createChatPwdSection), CHANNEL_CHAT_PWD_SECTION_SORT);
  register('channel.base.setting3', membersOnly(groupsOnly(nicknameSection)), 4000);
  const background = pageSection('设置当前聊天背景', ChatBgSelector, '选择背景图');
  // Not wrapped in membersOnly, so the background stays available in a group the user is no longer
  // in.
  register('channel.base.settingChatBg', groupsOnly(background), 4100);
  const notifications = pageSection('消息通知设置', ChannelNotifySettingPage, '消息通知设置');
  register('channel.base.settingNotify', membersOnly(exceptCustomerService(notifications)), 4200);
  // Also without membersOnly, so that a group one is out of can still be cleared and deleted. The
  // high number keeps it behind the others.
  register('channel.base.setting6', groupsOnly(leaveSection), 90000);
}

function membersOnly(build: SectionBuilder): SectionBuilder {
  // Checks before building, so the wrapped builder doesn't run for someone who is out of the
  // group.
  return (context) =>
    isOutOfGroup(context.routeData<ChannelSettingRouteData>()) ? undefined : build(context);
}

/**
 * Turns a test of the channel type into a guard. The guard also adapts a Build, which takes the
 * page data as its second argument, to a SectionBuilder, which gets the context alone.
 */
function where(fits: (channelType: number) => boolean) {
  return (build: Build): SectionBuilder =>
    (context) => {
      const page = context.routeData<ChannelSettingRouteData>();
      return fits(page.channel.channelType) ? build(context, page) : undefined;
    };
}

/**
 * Lets each kind through and serves just for that adaptation, as historySection expects the page
 * data.
 */
const everywhere = where(() => true);
const groupsOnly = where((type) => type === ChannelTypeGroup);
const exceptCustomerService = where((type) => type !== ChannelTypeCustomerService);
