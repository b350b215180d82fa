import type { Channel, Subscriber } from '../../../im/Channel';
import { ProviderListener } from '../../Service/Provider';
import { ZRApp } from '../../Service/ZRApp';
import { logFailure } from '../../Utils/Failure';
import { toast } from '../Look/toast';

/** The page slides in first. */
const FIRST_REQUEST_DELAY_MS = 250;

/** A group's members, read from the service page by page. */
export class SubscriberListVM extends ProviderListener {
  /** Loaded so far, in the service's order. */
  subscribers: Subscriber[] = [];
  readonly limit = 50;
  /** The last page loaded. */
  currPage = 1;
  hasMore = true;
  keyword = '';
  loading = false;
  /** Whether a page has arrived for this keyword. */
  hasLoaded = false;
  /** The last request failed, which the user has been told. */
  failed = false;
  private disposed = false;
  /** Number of the newest request; answers of older ones are ignored. */
  private requestSequence = 0;
  private initialRequest?: ReturnType<typeof setTimeout>;

  constructor(readonly channel: Channel) {
    super();
  }

  override didMount(): void {
    this.disposed = false;
    this.delyRequestSubscribers();
  }

  override didUnMount(): void {
    this.disposed = true;
    this.giveUp();
  }

  delyRequestSubscribers(): void {
    clearTimeout(this.initialRequest);
    this.initialRequest = setTimeout(() => this.requestSubscribers(), FIRST_REQUEST_DELAY_MS);
  }

  async requestSubscribers(page = this.currPage): Promise<void> {
    if (this.disposed || this.loading) return;
    clearTimeout(this.initialRequest);
    this.requestSequence += 1;
    const sequence = this.requestSequence;
    const { keyword, limit } = this;
    const { uid } = ZRApp.loginInfo;
    const isCurrent = () => sequence === this.requestSequence && uid === ZRApp.loginInfo.uid;
    this.loading = true;
    this.failed = false;
    this.notifyListener();
    try {
      const query = { page, limit, keyword };
      const members = await ZRApp.dataSource.channelDataSource.subscribers(this.channel, query);
      if (!isCurrent()) return;
      this.hasMore = members.length >= limit;
      this.subscribers = page === 1 ? members : withNew(this.subscribers, members);
      this.currPage = page;
      this.hasLoaded = true;
    } catch (failure) {
      if (!isCurrent()) return;
      this.failed = true;
      logFailure('群成员加载失败', failure);
      toast.error('群成员加载失败，请重试');
    } finally {
      if (sequence === this.requestSequence) {
        this.loading = false;
        this.notifyListener();
      }
    }
  }

  loadMoreSubscribersIfNeed(): void {
    if (this.disposed || this.loading || !this.hasMore) return;
    this.requestSubscribers(this.hasLoaded ? this.currPage + 1 : 1);
  }

  search(keyword: string): void {
    if (this.disposed) return;
    this.giveUp();
    this.currPage = 1;
    this.subscribers = [];
    this.hasMore = true;
    this.hasLoaded = false;
    this.keyword = keyword;
    this.requestSubscribers(1);
  }

  private giveUp(): void {
    clearTimeout(this.initialRequest);
    this.requestSequence += 1;
    this.loading = false;
  }
}

/** Somebody who joined or left meanwhile moves others from one page to the next. */
function withNew(loaded: Subscriber[], page: Subscriber[]): Subscriber[] {
  const known = new Set(loaded.map(({ uid }) => uid));
  return [...loaded, ...page.filter(({ uid }) => !known.has(uid))];
}
