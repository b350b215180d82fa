/*
 * Keeps the filters and the pages read so far, in `feed` or in `old` according to `source.isFeed`.
 * Nothing is read on construction: `show` sets the source and starts the first read. A change of
 * filter ends in `reload`, which empties both lists and asks for the first page, while `loadMore`
 * goes on from the cursor that the last page left. Reads of both forms go through the one
 * `reading`, so a newer read takes the place of an older one whichever list it fills.
 */
import { LatestRead } from '../../../base/Service/LatestRead';
import { ProviderListener } from '../../../base/Service/Provider';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { hallRequestErrorText } from '../../core/api/HallApiError';
import type { CursorPage } from '../../core/records/common';
import type { LegacyReport, ReportFeedItem } from '../../core/records/reports';

const PAGE = 20;
const KEYWORD_MS = 250;

/** Where the records come from, by what the hall's running state says. */
export interface ReportRecordSource {
  /** Why there is nothing to read yet. */
  unready: string;
  /** The common list of both forms; else only the old form. */
  isFeed: boolean;
  /** Everybody's, not only one's own. */
  seesAll: boolean;
}

type Repository = Pick<HallApiClient, 'getReportSubmissionFeed' | 'getCurrentReports'>;

/** The records of one group, page by page, by the filters as they are now. */
export class ReportRecordsVM extends ProviderListener {
  keyword = '';
  /** "statistic:{id}", "legacy:{type}" or "" for all. */
  typeID = '';
  /** Filters of the old form. */
  status = '';
  oldType = '';
  feed: ReportFeedItem[] = [];
  old: LegacyReport[] = [];
  hasMore = false;
  readonly reading = new LatestRead(() => this.notifyListener());
  private source: ReportRecordSource = { unready: '', isFeed: true, seesAll: false };
  /**
   * Where the next page begins. "" stands for the first page and goes out as undefined.
   */
  private cursor = '';
  /**
   * Set while a typed keyword waits. `loading` and `chooseType` test it, so `reload` must put it
   * back to undefined; clearing the timeout alone would leave `loading` true.
   */
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly groupNo: string,
    private readonly repository: Repository,
  ) {
    super();
  }

  override didUnMount(): void {
    clearTimeout(this.timer);
    this.reading.drop();
  }

  /**
   * The pause counts as loading, or `loadMore` could read the first page during it and the timer
   * would then read it again.
   */
  get loading(): boolean {
    return this.reading.loading || this.timer !== undefined;
  }

  show(source: ReportRecordSource): void {
    this.source = source;
    this.reload();
  }

  /** Waits until the typing pauses. */
  search(keyword: string): void {
    this.keyword = keyword;
    // Without `seesAll` the service gets no keyword, so a new read would bring the same rows; the
    // listeners are only told that the keyword changed.
    if (this.source.seesAll) this.reloadAfter(KEYWORD_MS);
    else this.notifyListener();
  }

  chooseType(typeID: string): void {
    this.typeID = typeID;
    // A waiting keyword and the new type go out in one request: typed at 0 ms and chosen at 200
    // ms, they are read at 450 ms.
    if (this.timer === undefined) this.reload();
    else this.reloadAfter(KEYWORD_MS);
  }

  filterOld(filter: { status?: string; oldType?: string }): void {
    // A key that is left out keeps its filter: `{ status: 'active' }` doesn't touch `oldType`.
    Object.assign(this, filter);
    this.reload();
  }

  /**
   * An arrow field, since `setTimeout` gets it without its object.
   */
  readonly reload = () => {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.clear();
    void this.load('');
  };

  readonly loadMore = () => {
    if (!this.loading) void this.load(this.cursor);
  };

  private reloadAfter(ms: number): void {
    clearTimeout(this.timer);
    // The read under way belongs to the old filters, and its rows must not land in the emptied
    // lists.
    this.reading.drop();
    this.clear();
    this.timer = setTimeout(this.reload, ms);
    this.notifyListener();
  }

  private clear(): void {
    this.feed = [];
    this.old = [];
    this.cursor = '';
    this.hasMore = false;
  }

  private load(cursor: string): Promise<boolean> {
    const { unready, isFeed } = this.source;
    if (unready) {
      this.reading.drop();
      this.reading.error = unready;
      this.notifyListener();
      return Promise.resolve(false);
    }
    // Runs only when a page is accepted, so a dropped answer can't move the cursor. An explicit
    // `has_more` wins; without it, a cursor "n" means more and no cursor means the end.
    const take = <Item>(page: CursorPage<Item>): Item[] => {
      this.cursor = page.next_cursor ?? '';
      this.hasMore = page.has_more ?? !!this.cursor;
      return page.items ?? [];
    };
    if (!isFeed) {
      return this.reading.run(
        () => this.readOld(cursor),
        (page) => {
          this.old = [...this.old, ...take(page)];
        },
        hallRequestErrorText,
      );
    }
    return this.reading.run(
      () => this.readFeed(cursor),
      (page) => {
        this.feed = [...this.feed, ...take(page)];
      },
      hallRequestErrorText,
    );
  }

  private readFeed(cursor: string): Promise<CursorPage<ReportFeedItem>> {
    const { typeID, keyword, source } = this;
    // "legacy:all_mic" gives "legacy" and "all_mic". The rest is joined again, so an ID may hold
    // colons itself; "" sends an empty `statistic_type_id`.
    const [kind, ...id] = typeID.split(':');
    return this.repository.getReportSubmissionFeed(this.groupNo, {
      cursor: cursor || undefined,
      limit: PAGE,
      [kind === 'legacy' ? 'legacy_report_type' : 'statistic_type_id']: id.join(':'),
      keyword: source.seesAll ? keyword : '',
    });
  }

  private readOld(cursor: string): Promise<CursorPage<LegacyReport>> {
    return this.repository.getCurrentReports(this.groupNo, {
      scope: this.source.seesAll ? 'all' : 'mine',
      status: this.status || undefined,
      reportType: this.oldType || undefined,
      cursor: cursor || undefined,
      limit: PAGE,
    });
  }
}
