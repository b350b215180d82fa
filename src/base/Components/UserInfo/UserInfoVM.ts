import { im } from '../../../im';
import { Channel, type ChannelInfo, type Subscriber } from '../../../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../../../im/wire';
import { GroupRole, UserRelation } from '../../Service/Const';
import { Convert } from '../../Service/Convert';
import { ProviderListener } from '../../Service/Provider';
import type { RouteContext } from '../../Service/Route';
import type { UserInfoRouteData } from '../../Service/RouteData';
import type { Section } from '../../Service/Section';
import { ZRApp } from '../../Service/ZRApp';
import { failureMessage, logFailure } from '../../Utils/Failure';

/** One user's profile, as the card and the contact's page show it. */
export class UserInfoVM extends ProviderListener {
  /** The chat that the card was opened from; in a group both people have member records. */
  fromChannelInfo?: ChannelInfo;
  fromSubscriberOfUser?: Subscriber;
  subscriberOfMy?: Subscriber;
  channelInfo?: ChannelInfo;
  /** Why there is no profile to show. */
  loadError = '';
  readonly channel: Channel;
  protected mounted = false;
  private readonly codeGiven: boolean;
  private profileRead?: Promise<void>;

  constructor(
    readonly uid: string,
    readonly fromChannel?: Channel,
    /** What a friend request must carry. Without one the profile brings it, if the user may be asked. */
    public vercode = '',
  ) {
    super();
    this.channel = new Channel(uid, ChannelTypePerson);
    this.codeGiven = !!vercode;
  }

  override didMount(): void {
    this.mounted = true;
    this.reloadSubscribers();
    ZRApp.shared.changeChannelAvatarTag(this.channel);
    if (this.inGroup) im.channelManager.addSubscriberChangeListener(this.onMembers);
    im.channelManager.addListener(this.onChannelInfo);
    this.reloadFromChannelInfo();
    this.loadProfile();
  }

  override didUnMount(): void {
    this.mounted = false;
    im.channelManager.removeSubscriberChangeListener(this.onMembers);
    im.channelManager.removeListener(this.onChannelInfo);
  }

  reloadSubscribers(): void {
    if (!this.inGroup) return;
    this.fromSubscriberOfUser = im.channelManager.getSubscribe(this.fromChannel!, this.uid);
    this.subscriberOfMy = im.channelManager.getSubscribe(this.fromChannel!, ZRApp.loginInfo.uid);
    this.notifyListener();
  }

  reloadFromChannelInfo(): void {
    if (!this.fromChannel) return;
    this.fromChannelInfo = im.channelManager.getChannelInfo(this.fromChannel);
    this.notifyListener();
  }

  /** Reads the profile for a card that has none yet; a failure takes its place. */
  async loadProfile(): Promise<void> {
    this.loadError = '';
    this.notifyListener();
    try {
      await this.refreshProfileInfo();
    } catch (failure) {
      this.loadError = failureMessage(failure, '用户资料加载失败，请重试');
      this.notifyListener();
    }
  }

  /** Brings the profile up to date; whoever asks during a reading shares it. */
  refreshProfileInfo(): Promise<void> {
    this.profileRead ??= this.reloadChannelInfo().finally(() => {
      this.profileRead = undefined;
    });
    return this.profileRead;
  }

  async reloadChannelInfo(): Promise<void> {
    const profile = await ZRApp.apiClient.get(`users/${encodeURIComponent(this.uid)}`, {
      param: { group_no: this.fromChannel?.channelID ?? '' },
    });
    this.channelInfo = Convert.userToChannelInfo(profile);
    this.loadError = '';
    if (!this.codeGiven) this.vercode = profile.vercode || '';
    this.notifyListener();
  }

  /** The registered sections, for which the context now carries this profile. */
  sections(context: RouteContext): Section[] {
    this.giveRouteData(context);
    return ZRApp.shared.userInfos(context);
  }

  giveRouteData(context: RouteContext): void {
    const data: UserInfoRouteData = {
      uid: this.uid,
      channelInfo: this.channelInfo,
      fromChannel: this.fromChannel,
      fromSubscriberOfUser: this.fromSubscriberOfUser,
      isSelf: this.isSelf(),
      refresh: () => this.notifyListener(),
    };
    context.setRouteData(data);
  }

  relation(): UserRelation {
    return this.channelInfo?.orgData.follow ?? UserRelation.stranger;
  }

  displayName(): string {
    return this.remark || this.channelNickname || this.nickname;
  }

  get nickname(): string {
    return this.channelInfo?.title ?? '';
  }

  get remark(): string {
    return this.channelInfo?.orgData.remark ?? '';
  }

  get channelNickname(): string {
    return this.fromSubscriberOfUser?.remark ?? '';
  }

  /** The group in which the person was found, if it was one. */
  get groupName(): string | undefined {
    return this.inGroup ? this.fromChannelInfo?.title : undefined;
  }

  /** The public account number. */
  get shortNo(): string {
    return this.channelInfo?.orgData.short_no ?? '';
  }

  hasRemark(): boolean {
    return !!this.remark;
  }

  hasChannelNickname(): boolean {
    return !!this.channelNickname;
  }

  showNickname(): boolean {
    return this.hasRemark() || this.hasChannelNickname();
  }

  showChannelNickname(): boolean {
    return this.hasRemark() && this.hasChannelNickname();
  }

  shouldShowShort(): boolean {
    return !!this.shortNo;
  }

  isSelf(): boolean {
    return this.uid === ZRApp.loginInfo.uid;
  }

  myIsManagerOrCreator(): boolean {
    const role = this.subscriberOfMy?.role;
    return role === GroupRole.manager || role === GroupRole.owner;
  }

  /** A profile that is already shown could not be brought up to date. */
  protected refreshFailed(failure: unknown): void {
    logFailure('用户资料读取失败', failure);
  }

  private get inGroup(): boolean {
    return this.fromChannel?.channelType === ChannelTypeGroup;
  }

  private readonly onMembers = (channel: Channel) => {
    if (channel.isEqual(this.fromChannel)) this.reloadSubscribers();
  };

  private readonly onChannelInfo = ({ channel }: ChannelInfo) => {
    if (!channel.isEqual(this.channel)) return;
    this.refreshProfileInfo().catch((failure) => {
      if (this.mounted) this.refreshFailed(failure);
    });
  };
}
