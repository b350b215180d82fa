import { toast } from '../base/Components/Look/toast';
import { UserRelation } from '../base/Service/Const';
import { LatestRead } from '../base/Service/LatestRead';
import { markMomentsFeedRead } from '../base/Service/MomentsPreferences';
import { ProviderListener } from '../base/Service/Provider';
import { hasUnsent } from '../base/Service/unsent';
import { ZRApp } from '../base/Service/ZRApp';
import { im } from '../im';
import type { ChannelInfo } from '../im/Channel';
import { ChannelTypePerson } from '../im/wire';
import { toMomentsApiError } from './api/MomentsApiError';
import { PAGE_SIZE, sharedMomentsRepository } from './api/MomentsRepository';
import { type MomentRecord, mergeMomentsByNo } from './model/records';
import { renewTimeline, type Timeline } from './model/timeline';
import { followContacts } from './state/followContacts';
import { momentsUIStore } from './state/uiStore';

/** The moments of all friends, or of one person, page by page. */
export class TimelineVM extends ProviderListener {
  timeline: Timeline = { items: [], pageIndex: 0, hasMore: false };
  readonly reading = new LatestRead(() => this.notifyListener());
  /** What is being read, or failed, is a further page. */
  private readsMore = false;
  private stops: (() => void)[] = [];

  constructor(
    /** Empty for the moments of all. */
    private readonly uid: string,
  ) {
    super();
  }

  get items(): MomentRecord[] {
    return this.timeline.items;
  }

  /** Before the first answer there is nothing to tell either. */
  get loading(): boolean {
    return !this.readsMore && (this.reading.loading || (!this.timeline.pageIndex && !this.reading.error));
  }

  get loadingMore(): boolean {
    return this.readsMore && this.reading.loading;
  }

  override didMount(): void {
    this.stops = [momentsUIStore.onRefresh(() => this.load(true)), followContacts(this.followFriends)];
    im.channelManager.addListener(this.followPerson);
    this.load();
  }

  override didUnMount(): void {
    for (const stop of this.stops) stop();
    im.channelManager.removeListener(this.followPerson);
    this.reading.drop();
  }

  /** Reads the first page. What is shown stays until then; with `keepOlder` also what lies beyond that page. */
  load(keepOlder = false): Promise<boolean> {
    // There somebody may be writing a comment.
    return this.read(1, (first) => (keepOlder || hasUnsent() ? renewTimeline(this.timeline, first) : first));
  }

  loadMore(): Promise<boolean> {
    const { pageIndex } = this.timeline;
    // Where some were deleted, others have moved up, onto the page that was read last.
    const isShort = this.items.length < pageIndex * PAGE_SIZE;
    return this.read(
      pageIndex + 1,
      (page) => ({ ...page, items: mergeMomentsByNo(this.items, page.items) }),
      isShort,
    );
  }

  /** Repeats what has failed. */
  retry(): Promise<boolean> {
    return this.readsMore ? this.loadMore() : this.load();
  }

  readonly replace = (moment: MomentRecord): void => {
    this.setItems(this.items.map((one) => (one.momentNo === moment.momentNo ? moment : one)));
  };

  readonly remove = (momentNo: string): void => {
    this.setItems(this.items.filter((one) => one.momentNo !== momentNo));
  };

  /** Makes sure that the list has the moment, at its top when it lies further back. Tells whether it does. */
  async bring(momentNo: string): Promise<boolean> {
    if (this.items.some((one) => one.momentNo === momentNo)) return true;
    try {
      const moment = await sharedMomentsRepository.detail(momentNo);
      this.setItems(mergeMomentsByNo([moment], this.items));
      return true;
    } catch (failure) {
      toast.error(toMomentsApiError(failure).message);
      return false;
    }
  }

  /** As soon as one of two friends has blocked the other, neither sees the other's moments. */
  private readonly followPerson = ({ channel, orgData }: ChannelInfo): void => {
    if (channel.channelType !== ChannelTypePerson) return;
    if (orgData.status === UserRelation.blacklist || orgData.be_blacklist) this.removeOf([channel.channelID]);
  };

  /** Former friends stay among the contacts as what they are now. */
  private readonly followFriends = (): void => {
    const former = ZRApp.dataSource.contactsList.filter(({ follow }) => follow !== UserRelation.friend);
    this.removeOf(former.map(({ uid }) => uid));
  };

  private removeOf(uids: string[]): void {
    const left = this.items.filter(({ publisher }) => !uids.includes(publisher));
    if (left.length < this.items.length) this.setItems(left);
  }

  private setItems(items: MomentRecord[]): void {
    this.timeline = { ...this.timeline, items };
    this.notifyListener();
  }

  private read(pageIndex: number, merge: (page: Timeline) => Timeline, withLast = false): Promise<boolean> {
    this.readsMore = pageIndex > 1;
    const list = (pageIndex: number) => sharedMomentsRepository.list({ pageIndex, uid: this.uid });
    return this.reading.run(
      async () => {
        const last = withLast ? (await list(pageIndex - 1)).items : [];
        const page = await list(pageIndex);
        return { ...page, items: [...last, ...page.items] };
      },
      (page) => {
        this.timeline = merge(page);
        if (this.uid) return;
        markMomentsFeedRead();
        ZRApp.menus.refresh();
      },
      (failure) => {
        const error = toMomentsApiError(failure);
        if (error.isGone) this.timeline = { items: [], pageIndex: 0, hasMore: false };
        return error.message || '朋友圈加载失败';
      },
    );
  }
}
