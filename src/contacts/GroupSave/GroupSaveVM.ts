import { ProviderListener } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { logFailure } from '../../base/Utils/Failure';
import { im } from '../../im';
import type { ChannelInfo } from '../../im/Channel';
import { ChannelTypeGroup } from '../../im/wire';

/** The groups that the user has saved to the contacts. */
export class GroupSaveVM extends ProviderListener {
  groups: ChannelInfo[] = [];
  loading = true;
  /** Why there is no list at all; one that is there stays when it can't be read again. */
  loadError = '';
  private readSequence = 0;

  override didMount(): void {
    this.request();
    im.channelManager.addListener(this.onChannelInfo);
  }

  override didUnMount(): void {
    im.channelManager.removeListener(this.onChannelInfo);
  }

  async request(): Promise<void> {
    this.readSequence += 1;
    const sequence = this.readSequence;
    let error = '';
    try {
      const groups = await ZRApp.dataSource.channelDataSource.groupSaveList();
      if (sequence === this.readSequence) this.groups = groups;
    } catch (failure) {
      error = '保存的群聊加载失败';
      logFailure(error, failure);
    }
    if (sequence !== this.readSequence) return;
    this.loading = false;
    this.loadError = this.groups.length ? '' : error;
    this.notifyListener();
  }

  /** Another name, or a group that has been saved or dropped. */
  private readonly onChannelInfo = ({ channel, orgData }: ChannelInfo) => {
    const isListed = this.groups.some((group) => group.channel.isEqual(channel));
    if (isListed || (channel.channelType === ChannelTypeGroup && orgData.save === 1)) this.request();
  };
}
