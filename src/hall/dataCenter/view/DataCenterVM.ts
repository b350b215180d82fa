/*
 * Keeps the filter of one hall's statistics, reads the table and the overview for it, and exports
 * the table as a file. Each change of the filter writes its fields first and then starts the
 * reads, because the request is built from those fields at that moment. Definitions, table,
 * overview and hall record have separate reads, so one can fail and be retried without the others.
 * Listeners are told through two callbacks, an urgent one for typing and a deferred one for
 * answers and dialogs.
 */
import { startTransition } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import { LatestRead } from '../../../base/Service/LatestRead';
import { ProviderListener } from '../../../base/Service/Provider';
import {
  dateTimeRangeToInstants,
  type PeriodPreset,
  presetDateRange,
  shanghaiToday,
} from '../../../base/Utils/calendar';
import { everyMinute } from '../../../base/Utils/everyMinute';
import { saveBlob } from '../../../base/Utils/saveFile';
import { HallApiClient } from '../../core/api/HallApiClient';
import { hallRequestErrorText } from '../../core/api/HallApiError';
import { PagedList } from '../../core/PagedList';
import type {
  DataCenterGearOption,
  DataCenterGroup,
  DataCenterQuery,
  DataCenterRow,
  DataCenterTable,
  DataScope,
  MetricDefinition,
} from '../../core/records/dataCenter';
import { hallList } from '../HallListVM';
import { exportRangeFault, exportReason } from './exportRules';

export type TableView = 'detail' | 'summary';

/** Days and clock times of Beijing. */
export interface PickedRange {
  startDate: string;
  endDate: string;
  startTime: string;
  endTime: string;
  preset: PeriodPreset | 'custom';
}

export const presetRange = (preset: PeriodPreset, today: string): PickedRange => ({
  ...presetDateRange(preset, today),
  startTime: '00:00',
  endTime: '23:59',
  preset,
});

/**
 * The scope decides how the page begins: one's own numbers as sums of the month, everybody's day
 * by day for the week.
 */
const defaults: Record<DataScope, { view: TableView; preset: PeriodPreset }> = {
  mine: { view: 'summary', preset: 'month' },
  all: { view: 'detail', preset: 'week' },
};

const LIMIT = 10;

export type DataCenterDialog = 'halls' | 'time' | 'hosts' | 'manual';

/** The numbers of one hall. Whatever changes the question drops the answers to the old one. */
export class DataCenterVM extends ProviderListener {
  /**
   * View and range have no initial value here; the constructor fills both through takeDefaults.
   */
  view!: TableView;
  range!: PickedRange;
  page = 1;
  /** In the search field; it counts once it has been applied. */
  search = '';
  keyword = '';
  hosts: string[] = [];

  definitions: MetricDefinition[] = [];
  /**
   * Kept per view. A missing entry means that no answer is there yet or that the read failed,
   * while a table without items is a real, empty answer.
   */
  tables: Partial<Record<TableView, DataCenterTable>> = {};
  /** Of the last answer, also while another page of it is on its way. */
  pagination?: DataCenterTable['pagination'];
  overview?: DataCenterTable;
  /** The row whose facts are open. */
  row?: { of: DataCenterRow; manage: boolean };
  dialog?: DataCenterDialog;

  /**
   * Must stay above the reads: class fields are set up in order, and the reads are handed this
   * callback when they are created.
   */
  private readonly changed = () => this.notifyListener();
  /** Answers bring whole tables. Like the dialogs, they are drawn piece by piece, so that nothing waits for them. */
  private readonly answered = () => startTransition(this.changed);
  readonly definitionsRead = new LatestRead(this.answered);
  readonly tableRead = new LatestRead(this.answered);
  readonly overviewRead = new LatestRead(this.answered);
  private readonly groupRead = new LatestRead(this.changed);
  /** Who hosted in the applied range. */
  readonly gears = new PagedList<DataCenterGearOption>(({ gear_id }) => gear_id, this.changed);
  /**
   * Doubles as the busy flag: an export is running exactly as long as a controller is held here.
   */
  private exporting?: AbortController;
  private stopClock = () => {};

  constructor(
    public group: DataCenterGroup,
    public scope: DataScope,
    readonly repository: HallApiClient = new HallApiClient(),
  ) {
    super();
    this.takeDefaults();
  }

  override didMount(): void {
    // At midnight the range loses its name.
    this.stopClock = everyMinute(this.changed);
    hallList.choose(this.group, this.scope);
    this.loadDefinitions();
    this.loadTable();
    this.loadOverview();
  }

  override didUnMount(): void {
    this.stopClock();
    const { definitionsRead, tableRead, overviewRead, groupRead } = this;
    for (const read of [definitionsRead, tableRead, overviewRead, groupRead, this.gears.read]) read.drop();
    // An export still on its way is aborted, so no file is saved once the page has closed.
    this.stopExport();
  }

  /**
   * Correcting facts takes both the scope of everybody and the role of owner or manager; a manager
   * looking at their own numbers may not.
   */
  get mayManage(): boolean {
    return this.scope === 'all' && (this.group.role === 'owner' || this.group.role === 'manager');
  }

  /** Midnight may pass while the page is open. */
  get today(): string {
    return shanghaiToday();
  }

  /** What the range is called now: after midnight "今日" is another day than the one that is shown. */
  get preset(): PickedRange['preset'] {
    const { preset, startDate, endDate } = this.range;
    if (preset === 'custom') return preset;
    const now = presetDateRange(preset, this.today);
    return now.startDate === startDate && now.endDate === endDate ? preset : 'custom';
  }

  get name(): string {
    return this.group.name || this.group.group_no;
  }

  get table(): DataCenterTable | undefined {
    return this.tables[this.view];
  }

  /**
   * At least one page, even without rows or before the first answer. With 41 rows at 10 a page it
   * is 5.
   */
  get pages(): number {
    const { total = 0, limit = LIMIT } = this.pagination ?? {};
    return Math.max(1, Math.ceil(total / limit));
  }

  /**
   * Built anew at each access from the applied fields. The text in the search field has no part in
   * it until applySearch copies it to the keyword.
   */
  get query(): DataCenterQuery {
    const { startDate, endDate, startTime, endTime } = this.range;
    return {
      scope: this.scope,
      keyword: this.keyword.trim(),
      hostUids: this.hosts,
      metricKeys: [],
      ...dateTimeRangeToInstants(startDate, endDate, startTime, endTime),
    };
  }

  get isExporting(): boolean {
    return !!this.exporting;
  }

  // Reading

  readonly loadDefinitions = (): void => {
    const { group_no } = this.group;
    const take = ({ items }: { items: MetricDefinition[] }) => {
      this.definitions = items;
    };
    const ask = () => this.repository.getDataCenterMetricDefinitions(group_no);
    void this.definitionsRead.run(ask, take, hallRequestErrorText);
  };

  readonly loadTable = (): void => {
    // View, page and filter are taken down now, so the answer is filed under the view it was asked
    // for, even if another one is selected meanwhile.
    const { view, page, query, group } = this;
    this.tables = { ...this.tables, [view]: undefined };
    const paged = { ...query, page, limit: LIMIT };
    const ask = () =>
      view === 'summary'
        ? this.repository.getDataCenterSummaries(group.group_no, paged)
        : this.repository.getDataCenterDailyDetails(group.group_no, paged);
    const take = (table: DataCenterTable) => {
      this.tables = { ...this.tables, [view]: table };
      this.pagination = table.pagination;
    };
    void this.tableRead.run(ask, take, hallRequestErrorText).then((taken) => {
      // Rows have gone meanwhile, and with them this page.
      if (taken && this.page > this.pages) this.goTo(this.pages);
    });
  };

  readonly loadOverview = (): void => {
    this.overview = undefined;
    const { group_no } = this.group;
    // Asks for sums whatever view is open, and for a single row. It doesn't depend on the table's
    // page, so turning pages leaves the overview standing.
    const query = { ...this.query, page: 1, limit: 1 };
    const take = (overview: DataCenterTable) => {
      this.overview = overview;
    };
    const ask = () => this.repository.getDataCenterSummaries(group_no, query);
    void this.overviewRead.run(ask, take, hallRequestErrorText);
  };

  /** After every change of the filter, and after each correction. */
  readonly refreshAll = (): void => {
    // The running export was asked for with the old filter, so its file would no longer match the
    // page.
    this.stopExport();
    this.row = undefined;
    this.page = 1;
    // Both views are emptied, not just the open one, since the filter applies to both.
    this.tables = {};
    this.pagination = undefined;
    this.loadTable();
    this.loadOverview();
  };

  /**
   * "刷新数据" also asks anew what the hall is called and who the reader is in it. Whoever may not see everybody any
   * more still finds it among their own.
   */
  readonly refreshData = (): void => {
    const { group_no } = this.group;
    this.loadDefinitions();
    // The hall number serves as the keyword here, and the answer may hold several halls; takeGroup
    // picks the one whose number is equal.
    const ask = () =>
      this.repository.listDataCenterGroups({
        scope: 'mine',
        keyword: group_no,
        hallEnabled: true,
        limit: 50,
      });
    void this.groupRead.run(ask, ({ items }) => this.takeGroup(items), hallRequestErrorText);
    // Doesn't wait for the hall record: the statistics are asked for by the hall number, which a
    // fresher record shares.
    this.askAnew();
  };

  /** A fresher record of the hall that is shown, if there is one. */
  takeGroup(halls: DataCenterGroup[]): void {
    const fresh = halls.find(({ group_no }) => group_no === this.group.group_no);
    if (fresh) this.group = fresh;
  }

  /**
   * Repeats just the reads that failed; answers that did arrive stay as they are.
   */
  readonly retry = (): void => {
    if (this.tableRead.error) this.loadTable();
    if (this.definitionsRead.error) this.loadDefinitions();
    if (this.overviewRead.error) this.loadOverview();
  };

  // What is asked for

  selectScope(scope: DataScope): void {
    if (scope === this.scope) return;
    this.scope = scope;
    // Sets view, range and page back to those of the new scope, which must be assigned before.
    // Keyword and hosts are carried over.
    this.takeDefaults();
    hallList.choose(this.group, scope);
    this.refreshAll();
  }

  selectView(view: TableView): void {
    if (view === this.view) return;
    this.stopExport();
    this.view = view;
    this.page = 1;
    // Otherwise the total of the other view would stand under this one until the answer comes. The
    // overview doesn't depend on the view and isn't read again.
    this.pagination = undefined;
    this.loadTable();
  }

  /**
   * Choosing the same hall again only takes over its record and reads the first page. Another hall
   * also clears keyword, hosts and definitions, which belong to the old one, while scope, view and
   * range stay.
   */
  selectHall(hall: DataCenterGroup): void {
    const isOther = hall.group_no !== this.group.group_no;
    this.dialog = undefined;
    this.group = hall;
    this.page = 1;
    hallList.choose(hall, this.scope);
    if (!isOther) {
      this.loadTable();
      return;
    }
    this.search = '';
    this.keyword = '';
    this.hosts = [];
    this.gears.clear();
    this.definitions = [];
    this.loadDefinitions();
    this.refreshAll();
  }

  /**
   * Leaves the pagination in place, so the page bar remains visible while the page loads. The
   * number isn't checked here.
   */
  goTo(page: number): void {
    this.page = page;
    this.loadTable();
  }

  type(search: string): void {
    this.search = search;
    this.changed();
  }

  readonly applySearch = (): void => {
    this.keyword = this.search;
    this.askAnew();
  };

  /** "本周" goes as far as the day on which it is asked for. */
  private askAnew(): void {
    const { preset } = this.range;
    if (preset !== 'custom') this.range = presetRange(preset, this.today);
    this.refreshAll();
  }

  applyRange(range: PickedRange): void {
    this.dialog = undefined;
    this.range = range;
    this.refreshAll();
  }

  applyHosts(hosts: string[]): void {
    this.dialog = undefined;
    this.hosts = hosts;
    this.refreshAll();
  }

  /**
   * Scope and view stay as they are; the range goes back to the preset of the current scope.
   */
  readonly reset = (): void => {
    this.search = '';
    this.keyword = '';
    this.hosts = [];
    this.range = presetRange(defaults[this.scope].preset, this.today);
    this.refreshAll();
  };

  /** Dialogs are large, too. */
  open(dialog?: DataCenterDialog): void {
    this.dialog = dialog;
    startTransition(this.changed);
  }

  /**
   * Without a row it closes the open one. The wish to manage is dropped when the reader may not,
   * whatever the caller passes.
   */
  openRow(of?: DataCenterRow, manage = false): void {
    this.row = of && { of, manage: manage && this.mayManage };
    startTransition(this.changed);
  }

  /**
   * Only the time range narrows the choice of hosts; keyword and hosts already chosen don't, so
   * others can still be added.
   */
  readonly loadGears = (): void => {
    const { startAt, endAt } = this.query;
    const { group_no } = this.group;
    void this.gears.open((cursor) =>
      this.repository.getDataCenterFilterOptions(group_no, { startAt, endAt, cursor, limit: 100 }),
    );
  };

  // The table as a file

  readonly export = async (): Promise<void> => {
    if (this.exporting || !this.table?.items.length) return;
    // Taken down before the first wait: query, view and the dates in the file name stay together
    // even if the filter changes during the export.
    const { query, range, view, group } = this;
    const fault = exportRangeFault(query, this.today);
    if (fault) {
      toast.warning(fault);
      return;
    }
    const running = new AbortController();
    this.exporting = running;
    this.changed();
    const kind = view === 'summary' ? 'summary' : 'daily_detail';
    try {
      const file = await this.repository.exportDataCenter(group.group_no, kind, query, running.signal);
      // The answer may arrive although the export was stopped; then nothing is saved and no error
      // is shown.
      if (running.signal.aborted) return;
      // An empty file is treated as a failure and reported by the catch below.
      if (!(file instanceof Blob) || !file.size) throw new Error('服务端未返回有效的导出文件');
      saveBlob(file, `数据汇总-${this.name}-${range.startDate}-${range.endDate}.csv`);
    } catch (failure) {
      if (!running.signal.aborted) toast.error(`导出失败：${exportReason(failure)}`);
    } finally {
      // After a stop, a newer export may already hold the field; the old one must not clear it.
      if (this.exporting === running) {
        this.exporting = undefined;
        this.changed();
      }
    }
  };

  /**
   * Clears the field at once, so a new export can start before the aborted one has settled.
   */
  private stopExport(): void {
    this.exporting?.abort();
    this.exporting = undefined;
  }

  /**
   * Neither reads nor tells listeners; the caller does that where it is needed.
   */
  private takeDefaults(): void {
    const { view, preset } = defaults[this.scope];
    this.view = view;
    this.range = presetRange(preset, this.today);
    this.page = 1;
  }
}
