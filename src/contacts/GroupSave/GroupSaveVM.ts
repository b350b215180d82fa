import { LatestRead } from '../../base/Service/LatestRead';
import { ProviderListener } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { im } from '../../im';
import type { ChannelInfo } from '../../im/Channel';
import { ChannelTypeGroup } from '../../im/wire';

/** The groups that the user has saved to the contacts. */
export class GroupSaveVM extends ProviderListener {
  groups: ChannelInfo[] = [];
  readonly reading = new LatestRead(() => this.notifyListener());

  override didMount(): void {
    this.request();
    im.channelManager.addListener(this.onChannelInfo);
  }

  override didUnMount(): void {
    this.reading.drop();
    im.channelManager.removeListener(this.onChannelInfo);
  }

  /** A list that is there stays when it can't be read again. */
  request(): Promise<boolean> {
    const ask = () => ZRApp.dataSource.channelDataSource.groupSaveList();
    const take = (groups: ChannelInfo[]) => {
      this.groups = groups;
    };
    const failed = () => '保存的群聊加载失败';
    return this.groups.length ? this.reading.refresh(ask, take, failed) : this.reading.run(ask, take, failed);
  }

  /** Another name, or a group that has been saved or dropped. */
  private readonly onChannelInfo = ({ channel, orgData }: ChannelInfo) => {
    const isListed = this.groups.some((group) => group.channel.isEqual(channel));
    if (isListed || (channel.channelType === ChannelTypeGroup && orgData.save === 1)) this.request();
  };
}
