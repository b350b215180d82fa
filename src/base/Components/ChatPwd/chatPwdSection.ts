/*
 * Builds the settings section with the switch that locks a group's chat; other channel types get
 * no section. Switching on needs a chat password in the login info, otherwise a warning appears
 * and nothing is written. The setting goes through ChannelSettingManager, and the row gets a
 * callback that refreshes the page.
 */
import { ChannelTypeGroup } from '../../../im/wire';
import { ChannelSettingManager } from '../../Service/ChannelSettingManager';
import { unlockChatPwd } from '../../Service/ChatPwdLock';
import type { RouteContext } from '../../Service/Route';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { Section } from '../../Service/Section';
import { ZRApp } from '../../Service/ZRApp';
import { switchRow } from '../List/switchRow';
import { toast } from '../Look/toast';

export const CHANNEL_CHAT_PWD_SECTION_ID = 'channel.setting.chatpwd';
export const CHANNEL_CHAT_PWD_SECTION_SORT = 3060;

/** Locks a group's chat with the chat password. */
export function createChatPwdSection(context: RouteContext): Section | undefined {
  const page = context.routeData<ChannelSettingRouteData>();
  const { channel, channelInfo } = page;
  if (channel.channelType !== ChannelTypeGroup) return undefined;

  const save = async (on: boolean) => {
    // Only switching on is refused, so a lock can be removed without a chat password.
    if (on && !ZRApp.loginInfo.chatPwd) {
      toast.warning('请先在「设置」-「账号」中设置聊天密码');
      return;
    }
    // Before the service tells of the lock, which would close the chat that is being looked at.
    if (on) unlockChatPwd(channel);
    await ChannelSettingManager.shared.chatPwdOn(on, channel);
  };
  // Missing channel info or a value other than 1 counts as off.
  const isOn = channelInfo?.orgData.chat_pwd_on === 1;
  return new Section({ rows: [switchRow('聊天密码', isOn, save, () => page.refresh())] });
}
