import { im } from '../../../im';
import { ConnectStatus } from '../../../im/api';
import { Channel, ChannelInfo } from '../../../im/Channel';
import { Conversation, ConversationAction } from '../../../im/Conversation';
import { MessageText } from '../../../im/contents/MessageText';
import type { Message } from '../../../im/Message';
import { ChannelTypeGroup } from '../../../im/wire';
import {
  type HallFavoriteChange,
  type HallFavoriteGroup,
  HallFavoriteGroupService,
} from '../../Hall/HallFavoriteGroups';
import { ensureNewChatBackground, migrateExistingChatBackgrounds } from '../../Service/ChatBg';
import { clearChat } from '../../Service/clearChat';
import { ConversationWrap } from '../../Service/Model';
import { ProhibitwordsService } from '../../Service/ProhibitwordsService';
import { ProviderListener } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';
import { afterPaint } from '../../Utils/afterPaint';
import { failureMessage, logFailure } from '../../Utils/Failure';
import { compareConversations } from './conversationOrder';

const LIST_AGAIN_MS = 5000;
/** A line may swallow an answer. Then another one is asked for, and the first to come counts. */
const NO_ANSWER_MS = 30_000;
/** Of a service that goes on refusing. */
const LONGEST_PAUSE_MS = 60_000;
/** A page that starts may miss its first connection: the next one is there in a second. */
const FIRST_CONNECTION_MS = 2000;

/** The chat page: all conversations in their order, and the favourite hall groups. */
export class ChatVM extends ProviderListener {
  /** Each change of a conversation puts a new wrap around it, which is how its row knows. */
  conversations: ConversationWrap[] = [];
  /** The whole list has arrived once: conversations that come later are new ones, and before it there are only some. */
  conversationBaselineComplete = false;
  /** The last answer to a request for the whole list was none. */
  conversationsFailed = false;

  hallFavoriteGroups: HallFavoriteGroup[] = [];
  hallFavoritesLoading = false;
  /** Why the favourites could not be had; empty when they could. */
  hallFavoritesError = '';
  /** Counts changes, so that a list that was asked for before one doesn't undo it. */
  hallFavoriteChangeVersion = 0;

  private readonly hallFavoriteRows = new Map<string, ConversationWrap>();
  private stopHallFavorites?: () => void;
  private cancelDrawing?: () => void;
  private listAgain?: ReturnType<typeof setTimeout>;
  private listPause = LIST_AGAIN_MS;
  private sayUnconnected?: ReturnType<typeof setTimeout>;
  private addPopover = false;
  private globalSearch = false;

  /** The menu that starts new chats is open. */
  get showAddPopover(): boolean {
    return this.addPopover;
  }
  set showAddPopover(show: boolean) {
    this.addPopover = show;
    this.notifyListener();
  }

  get showGlobalSearch(): boolean {
    return this.globalSearch;
  }
  set showGlobalSearch(show: boolean) {
    this.globalSearch = show;
    this.notifyListener();
  }

  get hallFavoriteGroupNos(): Set<string> {
    return new Set(this.hallFavoriteGroups.map(({ groupNo }) => groupNo));
  }

  override didMount(): void {
    this.stopHallFavorites = HallFavoriteGroupService.shared.subscribe(this.onHallFavorite);
    this.reloadHallFavoriteGroups();
    this.reloadIfConnected();
    im.connectManager.addConnectStatusListener(this.onConnectStatus);
    im.conversationManager.addConversationListener(this.onConversation);
    im.channelManager.addListener(this.onChannelInfo);
    ZRApp.shared.addMessageDeleteListener(this.onMessageDeleted);
  }

  override didUnMount(): void {
    this.stopHallFavorites?.();
    this.cancelDrawing?.();
    clearTimeout(this.listAgain);
    clearTimeout(this.sayUnconnected);
    im.connectManager.removeConnectStatusListener(this.onConnectStatus);
    im.conversationManager.removeConversationListener(this.onConversation);
    im.channelManager.removeListener(this.onChannelInfo);
    ZRApp.shared.removeMessageDeleteListener(this.onMessageDeleted);
  }

  // Conversations

  /** By a press: it shows that it loads. */
  retryConversationList(): void {
    this.conversationsFailed = false;
    this.notifyListener();
    this.reloadRequestConversationList();
  }

  /** Never rejects: after a failure the list stays as it was, and is asked for again after a while. */
  async reloadRequestConversationList(): Promise<void> {
    clearTimeout(this.listAgain);
    this.listAgain = setTimeout(() => this.reloadIfConnected(), NO_ANSWER_MS);
    try {
      const conversations = await im.conversationManager.sync();
      clearTimeout(this.listAgain);
      this.conversationsFailed = false;
      this.listPause = LIST_AGAIN_MS;
      migrateExistingChatBackgrounds(conversations.map(({ channel }) => channel));
      this.conversationBaselineComplete = true;
      this.conversations = this.sortConversations(conversations.map(toRow));
    } catch (failure) {
      logFailure('会话列表同步失败', failure);
      this.conversationsFailed = true;
      clearTimeout(this.listAgain);
      this.listAgain = setTimeout(() => this.reloadIfConnected(), this.listPause);
      this.listPause = Math.min(2 * this.listPause, LONGEST_PAUSE_MS);
    }
    this.notifyListener();
    ZRApp.menus.refresh();
  }

  /** Each new connection brings the list by itself. */
  private reloadIfConnected(): void {
    if (im.connectManager.status === ConnectStatus.Connected) this.reloadRequestConversationList();
  }

  /** In place. */
  sortConversations(conversations = this.conversations): ConversationWrap[] {
    return conversations.sort(compareConversations);
  }

  findConversation(channel: Channel): ConversationWrap | undefined {
    return this.conversations.find((one) => one.channel.isEqual(channel));
  }

  removeConversation(channel: Channel): void {
    this.conversations = this.conversations.filter((one) => !one.channel.isEqual(channel));
    this.notifyListener();
  }

  /** Rejects when the service refuses; then nothing has changed. */
  async clearMessages(channel: Channel): Promise<void> {
    if (this.findConversation(channel)) await clearChat(channel);
  }

  // Favourite hall groups

  async reloadHallFavoriteGroups(): Promise<void> {
    const version = this.hallFavoriteChangeVersion;
    this.hallFavoritesLoading = true;
    this.hallFavoritesError = '';
    this.notifyListener();
    try {
      const favorites = await HallFavoriteGroupService.shared.list(true);
      if (version === this.hallFavoriteChangeVersion) this.hallFavoriteGroups = favorites;
    } catch (failure) {
      this.hallFavoritesError = failureMessage(failure, '排档收藏加载失败');
    }
    this.hallFavoritesLoading = false;
    this.notifyListener();
  }

  isHallFavorite(groupNo: string): boolean {
    return this.hallFavoriteGroups.some((favorite) => favorite.groupNo === groupNo);
  }

  /** Resolves with whether the group is a favourite now. */
  async toggleHallFavorite(groupNo: string): Promise<boolean> {
    const remove = this.isHallFavorite(groupNo);
    if (remove) await HallFavoriteGroupService.shared.remove(groupNo);
    else await HallFavoriteGroupService.shared.add(groupNo);
    return !remove;
  }

  /** One for each favourite, in their order, also when there is no conversation with the group yet. */
  hallFavoriteConversations(): ConversationWrap[] {
    const groups = this.conversations.filter(({ channel }) => channel.channelType === ChannelTypeGroup);
    const byNo = new Map(groups.map((one) => [one.channel.channelID, one]));
    return this.hallFavoriteGroups.map((favorite) => byNo.get(favorite.groupNo) ?? this.standIn(favorite));
  }

  private standIn({ groupNo, name }: HallFavoriteGroup): ConversationWrap {
    const known = this.hallFavoriteRows.get(groupNo);
    if (known) return known;
    const channel = new Channel(groupNo, ChannelTypeGroup);
    if (!im.channelManager.getChannelInfo(channel)) {
      const title = name || groupNo;
      const logo = `groups/${encodeURIComponent(groupNo)}/avatar`;
      const orgData = { displayName: title, isStandIn: true };
      const info = Object.assign(new ChannelInfo(), { channel, title, logo, orgData });
      im.channelManager.setChannleInfoForCache(info);
      im.channelManager.fetchChannelInfo(channel).catch(() => {
        // What the favourite says is enough to show it.
      });
    }
    const row = new ConversationWrap(new Conversation(channel));
    this.hallFavoriteRows.set(groupNo, row);
    return row;
  }

  // What happens meanwhile

  private readonly onConversation = (conversation: Conversation, action: ConversationAction) => {
    const { channel } = conversation;
    im.channelManager.needChannelInfo(channel);
    if (action === ConversationAction.add) {
      this.conversations = [toRow(conversation), ...this.conversations];
      // One that was closed comes back to its place.
      if (im.channelManager.getChannelInfo(channel)?.top) {
        conversation.extra.top = 1;
        this.sortConversations();
      }
      if (this.conversationBaselineComplete) ensureNewChatBackground(channel);
      this.drawSoon();
    } else if (action === ConversationAction.update) {
      const index = this.conversations.findIndex((one) => one.channel.isEqual(channel));
      if (index >= 0) this.conversations[index] = toRow(conversation);
      this.sortConversations();
      this.drawSoon();
    } else {
      this.removeConversation(channel);
    }
  };

  /**
   * In the open chat a message shows first: a new order of a long list would keep it from the next frame.
   * Messages that come in a rush are drawn together.
   */
  private drawSoon(): void {
    this.cancelDrawing ??= afterPaint(() => {
      this.cancelDrawing = undefined;
      this.notifyListener();
    });
  }

  private readonly onChannelInfo = ({ channel, top }: ChannelInfo) => {
    const conversation = this.findConversation(channel);
    const pinned = top ? 1 : 0;
    if (!conversation || conversation.extra.top === pinned) return;
    conversation.extra.top = pinned;
    this.sortConversations();
    this.notifyListener();
  };

  private readonly onMessageDeleted = (message: Message, newLastMessage?: Message) => {
    const conversation = im.conversationManager.findConversation(message.channel);
    if (conversation?.lastMessage?.clientMsgNo !== message.clientMsgNo) return;
    conversation.lastMessage = newLastMessage;
    im.conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  };

  private readonly onConnectStatus = (status: ConnectStatus) => {
    if (status === ConnectStatus.Connected) {
      clearTimeout(this.sayUnconnected);
      this.sayUnconnected = undefined;
      this.reloadRequestConversationList();
    } else if (status === ConnectStatus.Disconnect && !this.conversationBaselineComplete) {
      // The list is only asked for once connected, so nobody else would say that it isn't coming.
      this.sayUnconnected ??= setTimeout(() => {
        this.sayUnconnected = undefined;
        this.conversationsFailed = true;
        this.notifyListener();
      }, FIRST_CONNECTION_MS);
    }
  };

  private readonly onHallFavorite = ({ groupNo, favorited, favorite }: HallFavoriteChange) => {
    this.hallFavoriteChangeVersion += 1;
    this.hallFavoritesError = '';
    const others = this.hallFavoriteGroups.filter((one) => one.groupNo !== groupNo);
    this.hallFavoriteGroups = favorited && favorite ? [favorite, ...others] : others;
    this.notifyListener();
  };
}

function toRow(conversation: Conversation): ConversationWrap {
  const content = conversation.lastMessage?.shownContent;
  if (content instanceof MessageText && content.text) {
    content.text = ProhibitwordsService.shared.filter(content.text);
  }
  return new ConversationWrap(conversation);
}
