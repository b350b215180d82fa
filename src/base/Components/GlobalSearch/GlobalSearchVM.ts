import { im } from '../../../im';
import { Channel, type ChannelInfo } from '../../../im/Channel';
import type { Requests } from '../../../im/requests';
import { ChannelTypePerson } from '../../../im/wire';
import { hidesContent } from '../../Service/ChatPwdLock';
import { ProviderListener } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';
import { logFailure } from '../../Utils/Failure';
import { toast } from '../Look/toast';
import { loadGlobalFavoriteSearchPreview } from './favoriteSearchPreview';
import { type MessageHit, readReply, type SearchResult } from './searchHits';
import { shouldRequestGlobalSearch } from './searchPolicy';
import { channelTabs, contentTypesOf, globalTabs, type SearchTab, type SearchTabKey } from './searchTabs';

/** One search: what is typed, the open tab, and the pages found so far. */
export class GlobalSearchVM extends ProviderListener {
  /** As typed. */
  keyword = '';
  selectedTabKey: SearchTabKey = 'all';
  /** The last page received. */
  page = 1;
  readonly limit = 20;
  searchResult?: SearchResult;
  /** What the keyword before this one found: it is shown until the new answer comes, so that nothing flickers. */
  private staleResult?: SearchResult;
  /** An input method is at work: its half words aren't searched for. */
  isComposing = false;
  searchLoading = false;
  /** A next page is being fetched. */
  loadMoreing = false;
  /** The last page is there. */
  loadFinish = false;
  /** The last request failed. */
  failed = false;
  /** Raised by whatever makes the answers under way stale. */
  requestVersion = 0;

  constructor(
    /** Searches this chat alone. */
    readonly channel?: Channel,
    private readonly searchWhenEmpty = true,
  ) {
    super();
  }

  get searchInChannel(): boolean {
    return !!this.channel;
  }

  get searchTitle(): string {
    const title = this.channel && im.channelManager.getChannelInfo(this.channel)?.title;
    return title ? `与“${title}”的聊天记录` : '';
  }

  get tabList(): SearchTab[] {
    return this.searchInChannel ? channelTabs : globalTabs;
  }

  get shownResult(): SearchResult | undefined {
    return this.searchResult ?? this.staleResult;
  }

  /** Those of chats that aren't locked. */
  get shownMessages(): MessageHit[] {
    const messages = this.shownResult?.messages ?? [];
    return this.searchInChannel ? messages : messages.filter(({ channel }) => isOpen(channel));
  }

  override didMount(): void {
    im.channelManager.addListener(this.onChannelInfo);
    this.searchAgain();
  }

  override didUnMount(): void {
    im.channelManager.removeListener(this.onChannelInfo);
    this.requestVersion += 1;
    this.isComposing = false;
  }

  handleInputChange(text: string): void {
    if (text === this.keyword) return;
    this.keyword = text;
    this.searchAgain();
  }

  startComposition(): void {
    this.isComposing = true;
    this.requestVersion += 1;
  }

  finishComposition(text: string): void {
    if (!this.isComposing) {
      this.handleInputChange(text);
      return;
    }
    this.isComposing = false;
    this.keyword = text;
    this.searchAgain();
  }

  onTabClick(key: SearchTabKey): void {
    this.selectedTabKey = key;
    this.reset();
    this.requestSearch(1);
  }

  loadMore(): void {
    const busy = this.searchLoading || this.loadMoreing || this.isComposing;
    if (busy || this.loadFinish || !this.searchResult) return;
    this.loadMoreing = true;
    this.requestSearch(this.page + 1);
  }

  /** Starts from the first page. */
  searchAgain(): void {
    const wanted = shouldRequestGlobalSearch(this.keyword, this.searchWhenEmpty);
    this.reset(wanted ? this.shownResult : undefined);
    if (wanted && !this.isComposing) this.requestSearch(1);
  }

  private reset(staleResult?: SearchResult): void {
    this.requestVersion += 1;
    this.page = 1;
    this.loadFinish = false;
    this.loadMoreing = false;
    this.searchLoading = false;
    this.failed = false;
    this.searchResult = undefined;
    this.staleResult = staleResult;
    this.notifyListener();
  }

  private async requestSearch(page: number): Promise<void> {
    this.requestVersion += 1;
    const version = this.requestVersion;
    const { keyword, limit, channel, selectedTabKey: tab } = this;
    this.searchLoading = true;
    this.failed = false;
    this.notifyListener();
    try {
      const [reply, favorites] = await Promise.all([
        ZRApp.apiClient.post('search/global', {
          keyword,
          page,
          limit,
          content_type: contentTypesOf(tab),
          channel_id: channel?.channelID,
          channel_type: channel?.channelType,
          only_message: channel && 1,
        } satisfies Requests['search/global']),
        !channel && tab === 'all' && page === 1
          ? loadGlobalFavoriteSearchPreview(ZRApp.dataSource.commonDataSource, keyword)
          : undefined,
      ]);
      if (version !== this.requestVersion) return;
      const result = readReply(reply);
      this.loadFinish = result.messages.length < limit;
      this.searchResult = this.searchResult
        ? { ...this.searchResult, messages: joinPages(this.searchResult.messages, result.messages) }
        : { ...result, favorites: favorites?.items ?? [], favorites_has_more: !!favorites?.hasMore };
      this.page = page;
    } catch (failure) {
      if (version !== this.requestVersion) return;
      logFailure('搜索失败', failure);
      toast.error('搜索失败，请稍后重试');
      this.failed = true;
    }
    this.loadMoreing = false;
    this.searchLoading = false;
    this.notifyListener();
  }

  /** Names and locks are drawn as soon as they are known. */
  private readonly onChannelInfo = ({ channel }: ChannelInfo) => {
    const { channelID: id, channelType: type } = channel;
    const concerns = this.shownResult?.messages.some(
      ({ from_uid, channel: chat }) =>
        (type === ChannelTypePerson && from_uid === id) ||
        (chat.channel_id === id && chat.channel_type === type),
    );
    if (concerns || channel.isEqual(this.channel)) this.notifyListener();
  };
}

/** A message that arrived since the first page moves the last ones of it into the next page. */
function joinPages(shown: MessageHit[], next: MessageHit[]): MessageHit[] {
  const ids = new Set(shown.map(({ message_idstr }) => message_idstr));
  return [...shown, ...next.filter(({ message_idstr }) => !ids.has(message_idstr))];
}

/** Nothing of a chat may be seen before it is known whether it is locked. */
function isOpen({ channel_id, channel_type }: MessageHit['channel']): boolean {
  const channel = new Channel(channel_id, channel_type);
  if (ZRApp.loginInfo.chatPwd) im.channelManager.needChannelInfo(channel);
  return !hidesContent(channel);
}
