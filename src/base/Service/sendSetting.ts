import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import { Setting } from '../../im/Message';

/** What every message to this chat carries: whether the user asks to know who read it. */
export function sendSetting(channel: Channel): Setting {
  const setting = new Setting();
  setting.receiptEnabled = im.channelManager.getChannelInfo(channel)?.orgData.receipt === 1;
  return setting;
}
