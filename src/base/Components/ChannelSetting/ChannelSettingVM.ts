/*
 * Keeps the data of a settings page in step with the channel manager. Mounting reads what is
 * already known, listens for changes and requests the info. Answers and events both lead to the
 * two reload methods, which copy the manager's state into the one `routeData` record and notify
 * the view.
 */
import { im } from '../../../im';
import { type Channel, type ChannelInfo, Subscriber } from '../../../im/Channel';
import { ChannelTypeCustomerService, ChannelTypePerson } from '../../../im/wire';
import { GroupRole, SubscriberStatus } from '../../Service/Const';
import type { ConversationContext } from '../../Service/ConversationContext';
import { ProviderListener } from '../../Service/Provider';
import type { ChannelSettingRouteData } from '../../Service/RouteData';
import { ZRApp } from '../../Service/ZRApp';

/** What the sections and sub-pages of one settings page read; the same record as long as the page is there. */
class PageData implements ChannelSettingRouteData {
  channelInfo?: ChannelInfo;
  /**
   * Members of normal status only; in a chat between two, just the partner.
   */
  subscribers: Subscriber[] = [];
  subscriberOfMe?: Subscriber;
  /**
   * Members of every status; stays unset in a chat between two.
   */
  subscriberAll?: Subscriber[];
  conversationContext?: ConversationContext;
  refresh = () => {};

  constructor(readonly channel: Channel) {}

  /**
   * Also false while the user isn't found among the members, for example before they are loaded.
   */
  get isManagerOrCreatorOfMe(): boolean {
    const role = this.subscriberOfMe?.role;
    return role === GroupRole.owner || role === GroupRole.manager;
  }
}

/** Loads what the settings of one chat are built from, and follows its changes. */
export class ChannelSettingVM extends ProviderListener {
  readonly routeData: ChannelSettingRouteData;
  loadError = '';
  channelInfoLoading = false;
  private disposed = false;
  /** Number of the newest request; answers of older ones are ignored. */
  private channelInfoRequest = 0;

  constructor(readonly channel: Channel) {
    super();
    this.routeData = new PageData(channel);
  }

  get title(): string {
    if (this.channel.channelType === ChannelTypeCustomerService) return '聊天信息';
    // A count that is missing or zero falls back on the loaded members: without one, three members
    // give `聊天信息（3）`. Where `subscriberAll` is unset, `subscribers` is counted.
    const { channelInfo, subscribers, subscriberAll = subscribers } = this.routeData;
    return `聊天信息（${channelInfo?.orgData.member_count || subscriberAll.length}）`;
  }

  override didMount(): void {
    this.disposed = false;
    this.reloadSubscribers();
    // A chat between two has no member list to follow; its partner comes from the channel's info.
    if (this.channel.channelType !== ChannelTypePerson) {
      im.channelManager.addSubscriberChangeListener(this.onMembers);
    }
    im.channelManager.addListener(this.onInfo);
    // Info that is already known is shown at once, while the request below renews it.
    this.reloadChannelInfo();
    this.requestChannelInfo();
  }

  override didUnMount(): void {
    this.disposed = true;
    // Makes an answer still on its way outdated: request 1 finds the number 2 and changes nothing.
    this.channelInfoRequest += 1;
    im.channelManager.removeSubscriberChangeListener(this.onMembers);
    im.channelManager.removeListener(this.onInfo);
  }

  async requestChannelInfo(): Promise<void> {
    if (this.disposed || this.channelInfoLoading) return;
    this.channelInfoRequest += 1;
    const request = this.channelInfoRequest;
    this.channelInfoLoading = true;
    this.loadError = '';
    this.notifyListener();
    // Meant for a request that succeeds but leaves no info; one that throws replaces the text.
    let failure = '聊天信息暂未就绪，请重试';
    try {
      await im.channelManager.fetchChannelInfo(this.channel);
    } catch {
      failure = '聊天信息加载失败，请重试';
    }
    // Stands before any change, so an outdated answer touches neither the loading state nor the
    // data.
    if (request !== this.channelInfoRequest) return;
    this.channelInfoLoading = false;
    // The answer itself isn't used: the info is read back from the manager, the same way as after
    // an event.
    this.reloadChannelInfo();
    // What was known before keeps the page usable.
    if (this.routeData.channelInfo) return;
    this.loadError = failure;
    this.notifyListener();
  }

  reloadSubscribers(): void {
    if (this.disposed || this.channel.channelType === ChannelTypePerson) return;
    const all = im.channelManager.getSubscribes(this.channel);
    const page = this.routeData;
    page.subscriberAll = all;
    page.subscribers = all.filter(({ status }) => status === SubscriberStatus.normal);
    // Searched among the normal members only, so a user of another status has no role here and
    // doesn't count as manager or owner.
    page.subscriberOfMe = page.subscribers.find(({ uid }) => uid === ZRApp.loginInfo.uid);
    this.notifyListener();
  }

  reloadChannelInfo(): void {
    if (this.disposed) return;
    const info = im.channelManager.getChannelInfo(this.channel);
    this.routeData.channelInfo = info;
    if (info) {
      // Info can also arrive through the listener after a failed request, which then no longer
      // matters.
      this.loadError = '';
      if (this.channel.channelType === ChannelTypePerson) this.routeData.subscribers = [partnerOf(info)];
    }
    this.notifyListener();
  }

  /**
   * Kept as a field, so that unmounting removes the very function that mounting added.
   */
  private readonly onMembers = (changed: Channel) => {
    if (changed.isEqual(this.channel)) this.reloadSubscribers();
  };

  /**
   * The manager tells of other channels too, so they are compared, by `isEqual` because the event
   * brings its own object.
   */
  private readonly onInfo = ({ channel }: ChannelInfo) => {
    if (channel.isEqual(this.channel)) this.reloadChannelInfo();
  };
}

/** The other person of a chat between two, as a member. */
function partnerOf({ channel, title }: ChannelInfo): Subscriber {
  // The title serves as both name and remark, so a section shows the same text whichever it reads.
  return Object.assign(new Subscriber(), {
    uid: channel.channelID,
    name: title,
    remark: title,
    avatar: ZRApp.shared.avatarUser(channel.channelID),
    role: GroupRole.normal,
    status: SubscriberStatus.normal,
  });
}
