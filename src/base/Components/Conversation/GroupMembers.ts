import { im } from '../../../im';
import { Channel, type Subscriber } from '../../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../../im/wire';
import { displayName } from '../../Messages/senderName';
import { ZRApp } from '../../Service/ZRApp';
import { logFailure } from '../../Utils/Failure';
import { SuperGroup } from '../../Utils/SuperGroup';

const SUPER_GROUP_PAGE = { page: 1, limit: 100 };

/** The members of a chat, followed while it is open; nobody in a chat of two. */
export class GroupMembers {
  all: Subscriber[] = [];
  /** Whom the user can mention. */
  others: Subscriber[] = [];

  /** `changed` gets the members who have another name now. */
  constructor(
    private readonly channel: Channel,
    private readonly changed: (renamed: Set<string>) => void,
  ) {}

  start(): void {
    if (this.channel.channelType !== ChannelTypeGroup) return;
    im.channelManager.addSubscriberChangeListener(this.onChange);
    this.reload();
    this.load().catch((failure) => logFailure('群成员同步失败', failure));
  }

  stop(): void {
    im.channelManager.removeSubscriberChangeListener(this.onChange);
  }

  reload(): void {
    const before = new Map(this.all.map((member) => [member.uid, nameOf(member)]));
    // Who wasn't known as a member was shown by their own name.
    const shown = ({ uid }: Subscriber) =>
      before.get(uid) ?? displayName(im.channelManager.getChannelInfo(new Channel(uid, ChannelTypePerson)));
    this.all = im.channelManager.getSubscribes(this.channel);
    this.others = this.all.filter(({ uid }) => uid !== ZRApp.loginInfo.uid);
    const renamed = this.all.filter((member) => shown(member) !== nameOf(member));
    this.changed(new Set(renamed.map(({ uid }) => uid)));
  }

  private async load(): Promise<void> {
    const { channelManager } = im;
    const { channel } = this;
    const info = channelManager.getChannelInfo(channel) ?? (await channelManager.fetchChannelInfo(channel));
    if (info.orgData.group_type !== SuperGroup) return channelManager.syncSubscribes(channel);
    const page = await ZRApp.dataSource.channelDataSource.subscribers(channel, SUPER_GROUP_PAGE);
    // Whoever isn't on the first page is a member all the same.
    const own = channelManager.getSubscribe(channel, ZRApp.loginInfo.uid);
    const isMissing = own && !page.some(({ uid }) => uid === own.uid);
    channelManager.setSubscribesForCache(channel, isMissing ? [...page, own] : page);
    channelManager.notifySubscriberChangeListeners(channel);
  }

  private readonly onChange = (channel: Channel) => {
    if (channel.isEqual(this.channel)) this.reload();
  };
}

function nameOf({ remark, name }: Subscriber): string {
  return remark || name;
}
