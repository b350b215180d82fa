import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import type { Requests } from '../../im/requests';
import { toast } from '../Components/Look/toast';
import { failureMessage } from '../Utils/Failure';
import { ZRApp } from './ZRApp';

/**
 * Writes a chat's settings to the service. The promises never reject: a failure has been shown to the user
 * by then, and the caller ends its spinner and draws the unchanged state.
 */
export class ChannelSettingManager {
  static readonly shared = new ChannelSettingManager();

  mute(on: boolean, channel: Channel): Promise<void> {
    return this.write({ mute: flag(on) }, channel);
  }
  top(on: boolean, channel: Channel): Promise<void> {
    return this.write({ top: flag(on) }, channel);
  }
  saveToContacts(on: boolean, channel: Channel): Promise<void> {
    return this.write({ save: flag(on) }, channel);
  }
  /** Members need a manager's approval to invite others. */
  invite(on: boolean, channel: Channel): Promise<void> {
    return this.write({ invite: flag(on) }, channel);
  }
  remark(text: string, channel: Channel): Promise<void> {
    return this.write({ remark: text }, channel);
  }
  chatPwdOn(on: boolean, channel: Channel): Promise<void> {
    return this.write({ chat_pwd_on: flag(on) }, channel);
  }
  receipt(on: boolean, channel: Channel): Promise<void> {
    return this.write({ receipt: flag(on) }, channel);
  }
  /** Only owner and managers may speak. */
  forbidden(on: boolean, channel: Channel): Promise<void> {
    return this.write({ forbidden: flag(on) }, channel);
  }
  forbiddenAddFriend(on: boolean, channel: Channel): Promise<void> {
    return this.write({ forbidden_add_friend: flag(on) }, channel);
  }

  private async write(fields: Requests['groups/:no/setting'], channel: Channel): Promise<void> {
    try {
      await ZRApp.dataSource.channelDataSource.updateSetting(fields, channel);
      // Whoever waits for this draws what is known of the chat, which must be the new state by then.
      await im.channelManager.fetchChannelInfo(channel).catch(() => {});
    } catch (failure) {
      toast.error(failureMessage(failure, '设置保存失败，请重试'));
    }
  }
}

const flag = (on: boolean) => (on ? 1 : 0);
