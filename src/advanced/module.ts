/*
 * Adds a switch for read receipts to a chat's settings. `init` registers the section's builder,
 * which gets the page's context and decides from the chat whether there is a section at all.
 */
import { switchRow } from '../base/Components/List/switchRow';
import { ChannelSettingManager } from '../base/Service/ChannelSettingManager';
import type { FeatureModule } from '../base/Service/Module';
import type { RouteContext } from '../base/Service/Route';
import { type ChannelSettingRouteData, isOutOfGroup } from '../base/Service/RouteData';
import { Section } from '../base/Service/Section';
import { ZRApp } from '../base/Service/ZRApp';
import { ChannelTypeCustomerService } from '../im/wire';

/** Read receipts, which each user asks for chat by chat. */
export class AdvancedModule implements FeatureModule {
  id(): string {
    return 'AdvancedModule';
  }

  init(): void {
    ZRApp.shared.channelSettingRegister('channel.setting.recepit', receiptSection, 3100);
  }
}

function receiptSection(context: RouteContext): Section | undefined {
  const page = context.routeData<ChannelSettingRouteData>();
  const { channel, channelInfo } = page;
  // No section for customer service chats, nor for a group that `isOutOfGroup` rules out.
  if (channel.channelType === ChannelTypeCustomerService || isOutOfGroup(page)) return undefined;
  const save = (on: boolean) => ChannelSettingManager.shared.receipt(on, channel);
  // Only the number 1 shows as on; without channel info the switch stands at off. The row gets
  // both the saving and the page's refresh as callbacks.
  return new Section({
    subtitle: '消息回执开启后，发送的聊天信息会提示已读未读情况',
    rows: [switchRow('消息回执', channelInfo?.orgData.receipt === 1, save, () => page.refresh())],
  });
}
