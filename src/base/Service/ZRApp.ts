import mitt, { type Emitter } from 'mitt';
import type { ReactElement } from 'react';
import { im } from '../../im';
import { ConnectStatus } from '../../im/api';
import { Channel } from '../../im/Channel';
import { Listeners } from '../../im/Listeners';
import type { Message } from '../../im/Message';
import { ChannelTypeGroup, ChannelTypePerson, ContentType } from '../../im/wire';
import { subscribeThemeMode } from '../Components/Look/themeMode';
import { logFailure } from '../Utils/Failure';
import { StorageService } from '../Utils/StorageService';
import { APIClient } from './APIClient';
import { avatarPath, avatarTag, renewAvatarTag } from './AvatarAddress';
import { avatarCacheSession } from './AvatarCache';
import { EndpointCategory, MessageContentTypeConst, MessageReasonCode } from './Const';
import { type ConversationProviderAPI, DataSource } from './DataSource/DataSource';
import { browserOf, systemOf } from './Device';
import { DefaultEmojiService } from './EmojiService';
import { EndpointManager } from './Endpoint';
import { type ChatMenus, EndpointCommon } from './EndpointCommon';
import { type FriendApply, FriendApplyCache } from './FriendApply';
import type { GlobalModalHost } from './GlobalModalHost';
import { LoginInfo } from './LoginInfo';
import { MenusManager } from './Menus';
import { MessageManager } from './MessageManager';
import { type FeatureModule, ModuleManager } from './Module';
import { ProhibitwordsService } from './ProhibitwordsService';
import { ProviderListener } from './Provider';
import { ContextRouteManager, type RouteContext, RouteManager } from './Route';
import { type Section, type SectionBuilder, SectionManager } from './Section';
import { ThemeMode, ZRConfig } from './ZRConfig';
import { ZRRemoteConfig } from './ZRRemoteConfig';

/** Events of the application-wide bus; features add their own. */
export type AppEvents = {
  'friend-applys-unread-count': number;
  /** Selects the sidebar menu of that id. */
  'main:navigate-menu': string;
  [event: string | symbol]: unknown;
};

export type MessageDeleteListener = (message: Message, newLastMessage?: Message) => void;

/** Contents that only the service makes, and rows that never travel: it refuses them from a client. */
const serviceOnlyTypes = [
  ...range(MessageContentTypeConst.historySplit, MessageContentTypeConst.time),
  ...range(ContentType.systemFirst, ContentType.systemLast),
  ...range(ContentType.callFirst, ContentType.callLast),
  ContentType.hallEvent,
];

const notificationsKey = 'NotificationIsClose';
/** By then another page is there. */
const RELOADED_MS = 1000;

/**
 * The application: its statics are the registries and services that everything reaches, its one instance
 * runs the start-up. Nearly every file imports this one, so it may import leaves and registries only.
 */
export class ZRApp extends ProviderListener {
  static readonly shared = new ZRApp();
  static readonly route = RouteManager.shared;
  static readonly routeLeft = new ContextRouteManager();
  static readonly routeRight = new ContextRouteManager();
  static readonly menus = MenusManager.shared;
  static readonly apiClient = APIClient.shared;
  static readonly config = new ZRConfig();
  static readonly remoteConfig = new ZRRemoteConfig();
  /** Empty until start-up has loaded it. See there which of its methods a change belongs to. */
  static readonly loginInfo = new LoginInfo();
  static readonly endpoints = new EndpointCommon(ZRApp.shared, ZRApp.routeRight);
  /** Set by the data-source module, before any feature starts. */
  static conversationProvider: ConversationProviderAPI;
  static readonly messageManager = new MessageManager();
  static readonly emojiService = DefaultEmojiService.shared;
  static readonly sectionManager = new SectionManager();
  static readonly dataSource = new DataSource();
  static readonly endpointManager = EndpointManager.shared;
  static readonly mittBus: Emitter<AppEvents> = mitt<AppEvents>();

  static {
    ZRApp.route.onView = (view) => ZRApp.shared.restContent(view);
    subscribeThemeMode(() => ZRApp.shared.notifyListener());
  }

  readonly messageDeleteListeners = new Listeners<Parameters<MessageDeleteListener>>();
  /** Content types that may be added to the favourites. */
  supportFavorites: number[] = [
    ContentType.text,
    MessageContentTypeConst.image,
    MessageContentTypeConst.smallVideo,
    MessageContentTypeConst.file,
    MessageContentTypeConst.voice,
    MessageContentTypeConst.mergeForward,
  ];
  /** Content types whose messages can't be forwarded. */
  notSupportForward: number[] = serviceOnlyTypes;
  /** The conversation in the right pane. */
  openChannel?: Channel;
  /** The view last pushed by path. */
  content?: ReactElement;
  /** The application-wide dialogs, while the main page is shown. */
  baseContext?: GlobalModalHost;

  /** Addresses of the connection, the next one first. */
  wsaddrs: string[] = [];
  private addrUsed = false;
  /** What has failed and waits for the next connection. */
  private readonly missed: (() => void)[] = [];

  deviceId = '';
  deviceName = '';
  deviceModel = '';

  /** Desktop notifications are switched off, in all windows. */
  get notificationIsClose(): boolean {
    return StorageService.shared.getItem(notificationsKey) === '1';
  }
  set notificationIsClose(close: boolean) {
    StorageService.shared.keep(notificationsKey, close ? '1' : '');
    this.notifyListener();
  }

  /** Called once, after all modules have been registered. */
  startup(): void {
    ZRApp.loginInfo.load();
    window.addEventListener('storage', (event) => {
      ZRApp.loginInfo.followChatPwd();
      if (ZRApp.loginInfo.isEndedBy(event)) this.loginExpired();
      if (ZRApp.loginInfo.isBegunBy(event)) window.location.reload();
      if (event.key === this.friendApplys.countKey) this.friendApplysChanged();
      if (event.key === notificationsKey) this.notifyListener();
    });
    this.deviceId = this.getDeviceIdFromStorage();
    this.deviceName = this.getOSAndVersion();
    this.deviceModel = this.getBrandsFromUserAgent();
    console.log('设备：', this.deviceName, this.deviceModel);
    if (StorageService.shared.getItem('theme-mode') === '1') ZRApp.config.themeMode = ThemeMode.dark;
    im.provider.connectAddrCallback = (callback) => this.giveConnectAddress(callback);
    ZRApp.endpoints.addOnLogin(() => this.startMain());
    if (this.isLogined()) this.startMain();
    im.connectManager.addConnectStatusListener((status, reason) => this.onConnectStatus(status, reason));
    ZRApp.remoteConfig.startRequestConfig();
  }

  /** What needs a login. Nothing waits for it, and each part may fail by itself. */
  startMain(): void {
    this.connectIM();
    this.insist('联系人同步失败', () => ZRApp.dataSource.contactsSync());
    this.insist('违禁词同步失败', () => ProhibitwordsService.shared.sync());
    this.insist('获取设备信息失败', async () => {
      const path = `/user/devices/${encodeURIComponent(this.deviceId)}`;
      const device = await ZRApp.apiClient.get<{ id?: string } | undefined>(path);
      if (device?.id) im.config.clientMsgDeviceId = device.id;
    });
  }

  connectIM(): void {
    im.config.uid = ZRApp.loginInfo.uid;
    im.config.token = ZRApp.loginInfo.token;
    im.connectManager.connect();
  }

  registerModule(module: FeatureModule): void {
    ModuleManager.shared.register(module);
  }

  restContent(view: ReactElement): void {
    this.content = view;
    this.notifyListener();
  }

  isLogined(): boolean {
    return ZRApp.loginInfo.isLogined();
  }

  /** The user logs out, here and wherever else this login is used. */
  logout(): void {
    ZRApp.apiClient
      .post('user/logout', undefined, { keepalive: true })
      .catch((failure) => logFailure('退出登录未能通知服务', failure));
    this.endLogin(() => ZRApp.loginInfo.logout());
  }

  /** This page's login has ended elsewhere: a 401, a kicked connection, or a logout in another tab. */
  loginExpired(): void {
    // Requests under way are refused too; the first refusal has already reloaded the page.
    if (!this.isLogined()) return;
    this.endLogin(() => ZRApp.loginInfo.expire());
  }

  private endLogin(end: () => void): void {
    const { token } = ZRApp.loginInfo;
    end();
    // As the page is left, the open chat still tells what was read and half written: now, since without a connection it
    // would wait with what was read.
    ZRApp.apiClient.config.tokenCallback = () => token;
    window.dispatchEvent(new Event('pagehide'));
    // What still arrives is nobody's to read.
    im.connectManager.disconnect();
    const { style } = document.body;
    window.location.reload();
    // On a dead line the old page stays until the browser gives up, and whoever comes next could read it.
    setTimeout(() => {
      style.visibility = 'hidden';
    }, RELOADED_MS);
  }

  getDeviceIdFromStorage(): string {
    const stored = StorageService.shared.getItem('deviceId');
    if (stored) return stored;
    const created = this.generateUUID();
    StorageService.shared.keep('deviceId', created);
    return created;
  }

  /** `crypto.randomUUID` is missing on plain HTTP. */
  generateUUID(): string {
    const bytes = crypto.getRandomValues(new Uint8Array(16));
    bytes[6] = (bytes[6] & 0x0f) | 0x40;
    bytes[8] = (bytes[8] & 0x3f) | 0x80;
    const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
    return hex.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');
  }

  getOSAndVersion(): string {
    return systemOf(navigator.userAgent);
  }

  getBrandsFromUserAgent(): string {
    return browserOf(navigator.userAgent);
  }

  // Sections and menus

  channelSettingRegister(id: string, handler: SectionBuilder, sort?: number): void {
    ZRApp.sectionManager.register(EndpointCategory.channelSetting, id, handler, sort);
  }
  channelSettings(context: RouteContext): Section[] {
    return ZRApp.sectionManager.sections(EndpointCategory.channelSetting, context);
  }

  channelManageRegister(id: string, handler: SectionBuilder): void {
    ZRApp.sectionManager.register(EndpointCategory.channelManage, id, handler);
  }
  channelManages(context: RouteContext): Section[] {
    return ZRApp.sectionManager.sections(EndpointCategory.channelManage, context);
  }

  userInfoRegister(id: string, handler: SectionBuilder, sort?: number): void {
    ZRApp.sectionManager.register(EndpointCategory.userInfo, id, handler, sort);
  }
  userInfos(context: RouteContext): Section[] {
    return ZRApp.sectionManager.sections(EndpointCategory.userInfo, context);
  }

  chatMenusRegister(
    id: string,
    handler: (param?: unknown) => ChatMenus | null | undefined,
    sort?: number,
  ): void {
    ZRApp.endpointManager.setMethod(id, handler, { category: EndpointCategory.chatMenusPopover, sort });
  }
  chatMenus(param?: unknown): ChatMenus[] {
    return ZRApp.endpointManager.invokes(EndpointCategory.chatMenusPopover, param);
  }

  // Avatars

  /** Address of a channel's picture; it changes whenever the picture may have. "" when there is none. */
  avatarChannel(channel?: Channel | null): string {
    const path = channel ? avatarPath(channel) : '';
    return path && ZRApp.dataSource.commonDataSource.getImageURL(path);
  }
  avatarUser(uid: string): string {
    return this.avatarChannel(new Channel(uid, ChannelTypePerson));
  }
  avatarGroup(groupNo: string): string {
    return this.avatarChannel(new Channel(groupNo, ChannelTypeGroup));
  }
  avatarOrg(orgId: string): string {
    return `${ZRApp.apiClient.config.apiURL}organizations/${encodeURIComponent(orgId)}/logo`;
  }

  getChannelAvatarTag(channel?: Channel): string {
    return avatarTag(channel);
  }
  /** The picture has changed. To draw it again as well, use `refreshUserAvatar` or `refreshGroupAvatar`. */
  changeChannelAvatarTag(channel?: Channel): void {
    renewAvatarTag(channel);
  }
  myUserAvatarChange(): void {
    renewAvatarTag(new Channel(ZRApp.loginInfo.uid, ChannelTypePerson));
  }

  // Friend requests

  getFriendApplysKey(): string {
    return this.friendApplys.key;
  }
  /** The requests cached on this device, newest first. */
  getFriendApplys(): FriendApply[] {
    return this.friendApplys.list();
  }
  /** Adds the request, or replaces the one of the same user, and tells the views. */
  addFriendApply(request: FriendApply): void {
    this.friendApplys.put(request, true);
    ZRApp.endpointManager.invokes(EndpointCategory.friendApplyDataChange);
  }
  /** Replaces the request of the same user, if there is one, and tells nobody. */
  updateFriendApply(request: FriendApply): void {
    this.friendApplys.put(request, false);
  }

  /** Brings the red count up to date; after a failure it stays as it was until the next connection. */
  async setFriendApplysUnreadCount(): Promise<void> {
    if (!this.isLogined()) return;
    await this.insist('获取好友申请数量失败', async () => {
      const { count } = await ZRApp.apiClient.get<{ count: number }>('/user/reddot/friendApply');
      ZRApp.mittBus.emit('friend-applys-unread-count', count);
      this.friendApplys.unreadCount = count;
      this.friendApplysChanged();
    });
  }
  getFriendApplysUnreadCount(): number {
    return this.isLogined() ? this.friendApplys.unreadCount : 0;
  }
  /** Takes the red count away at once, then on the service; rejects when that fails. */
  async friendApplyMarkAllReaded(): Promise<void> {
    if (!this.isLogined()) return;
    this.friendApplys.unreadCount = 0;
    this.friendApplysChanged();
    await ZRApp.apiClient.delete('/user/reddot/friendApply');
  }

  /** Badges stand in the sidebar and among the contacts. */
  private friendApplysChanged(): void {
    ZRApp.menus.refresh();
    ZRApp.endpointManager.invokes(EndpointCategory.friendApplyDataChange);
  }

  // Deleted messages

  addMessageDeleteListener(listener: MessageDeleteListener): void {
    this.messageDeleteListeners.add(listener);
  }
  removeMessageDeleteListener(listener: MessageDeleteListener): void {
    this.messageDeleteListeners.remove(listener);
  }
  notifyMessageDeleteListener(message: Message, newLastMessage?: Message): void {
    this.messageDeleteListeners.tell(message, newLastMessage);
  }

  private get friendApplys(): FriendApplyCache {
    return new FriendApplyCache(ZRApp.loginInfo.uid);
  }

  /** Without an address the callback isn't called, and the client asks again later. */
  private async giveConnectAddress(callback: (address: string) => void): Promise<void> {
    if (this.wsaddrs.length === 0) {
      try {
        const addresses = await ZRApp.dataSource.commonDataSource.imConnectAddrs();
        this.wsaddrs = addresses.filter(Boolean);
      } catch (failure) {
        logFailure('获取连接地址失败', failure);
      }
    }
    if (this.wsaddrs.length === 0) return;
    this.addrUsed = true;
    callback(this.wsaddrs[0]);
  }

  /** After a failure it is done again with the next connection: the page may have started without a network. */
  private async insist(failureText: string, task: () => Promise<unknown>): Promise<void> {
    try {
      await task();
    } catch (failure) {
      logFailure(failureText, failure);
      this.missed.push(() => this.insist(failureText, task));
    }
  }

  private onConnectStatus(status: ConnectStatus, reasonCode?: number): void {
    const connected = status === ConnectStatus.Connected;
    const missed = connected ? this.missed.splice(0) : [];
    for (const again of missed) again();
    // Then pictures will have failed, too.
    if (missed.length > 0) avatarCacheSession.renew();
    if (avatarCacheSession.connectionChanged(connected) || missed.length > 0) this.notifyListener();
    if (status === ConnectStatus.ConnectKick || reasonCode === MessageReasonCode.reasonAuthFail) {
      console.warn('连接被服务端终止', reasonCode);
      this.loginExpired();
    } else if (status === ConnectStatus.Disconnect && this.addrUsed && this.wsaddrs.length > 1) {
      this.wsaddrs = [...this.wsaddrs.slice(1), this.wsaddrs[0]];
      this.addrUsed = false;
      console.log('连接失败！切换地址->', this.wsaddrs);
    }
  }
}

function range(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, index) => first + index);
}
