/*
 * Keeps the state behind a finance report: the halls of a scope, the chosen hall, the filters, the
 * page on show and an overview across the halls. Mounting loads the halls, which settles the
 * chosen hall and leads to loadChanged; that compares the current questions with the keys of the
 * last ones and starts the reads. A change of scope, hall or filters first goes through
 * invalidate, which drops running reads and old answers. Lost access empties the halls and holds
 * reports back until query or selectScope lifts the block. Listeners and the state callback are
 * both told through changed.
 */
import { LatestRead } from '../../../base/Service/LatestRead';
import { ProviderListener } from '../../../base/Service/Provider';
import { addShanghaiDays } from '../../../base/Utils/calendar';
import { saveBlob } from '../../../base/Utils/saveFile';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError } from '../../core/api/HallApiError';
import { listHalls } from '../../core/listHalls';
import type { DataCenterGroup, DataScope } from '../../core/records/dataCenter';
import type {
  FinanceComparison,
  FinanceGranularity,
  FinanceReport,
  FinanceReportQuery,
  SettlementCycle,
} from '../../core/records/finance';
import { subscribeHallGroupChanges } from '../../core/signals';
import { defaultFinanceRange, validateFinanceQuery } from '../periods';
import { isAccessLoss, untilKnown } from '../settlement/access';
import { financeReportErrorText, lastPageOf } from './reportView';

/** What the report asks for. */
export interface FinanceFilters {
  startDate: string;
  endDate: string;
  cycles: SettlementCycle[];
  granularity: FinanceGranularity;
  comparison: FinanceComparison;
  compareStartDate: string;
  compareEndDate: string;
}

/** Enough to come back to the report as it was left. */
export interface FinanceReportViewState extends FinanceFilters {
  scope: DataScope;
  selectedHall: string;
  page: number;
  openMember: string;
  explained: boolean;
  peopleTop?: number;
}

/**
 * The class doesn't call listDataCenterGroups itself; the method is part of the slice because the
 * whole repository is handed to listHalls.
 */
export type FinanceRepository = Pick<
  HallApiClient,
  'listDataCenterGroups' | 'getBenefitFinanceReport' | 'exportBenefitFinanceReport'
>;

const LIMIT = 20;
const TOO_MANY_HALLS = '厅列表数量超出当前查询范围，请缩小选择后重试';

/**
 * The comparison days start out equal to the report's own days. queryFor leaves them out of the
 * request until the comparison is custom.
 */
function startingFilters(): FinanceFilters {
  const range = defaultFinanceRange();
  return {
    ...range,
    cycles: [],
    granularity: 'day',
    comparison: 'none',
    compareStartDate: range.startDate,
    compareEndDate: range.endDate,
  };
}

/** The money of halls over a range of days. Whatever changes the question drops the answers to the old one. */
export class FinanceReportVM extends ProviderListener {
  scope: DataScope;
  filters: FinanceFilters;
  /**
   * The order counts, since the first hall is the fallback choice, and so does the length: with
   * fewer than two halls no overview is asked for.
   */
  halls: DataCenterGroup[] = [];
  /**
   * '' means that no hall is chosen, and loadChanged then asks nothing.
   */
  hall = '';
  page: number;
  /** Of the chosen hall, and of all of them together. */
  report?: FinanceReport;
  /**
   * Stays undefined for a single hall, so views should read shownOverview instead.
   */
  overview?: FinanceReport;
  /** Why what was shown had to go. */
  notice = '';
  openMember: string;
  /** Whether the section of explanations is open. */
  explained: boolean;
  /** How far down the people stood when the page was left; nothing once they stand there again. */
  private peopleTop?: number;

  /**
   * These four reads report through changed, so listeners hear of their progress. accessRead has
   * no such callback: a background check reaches the screen only if it ends in loseAccess.
   */
  readonly hallsRead = new LatestRead(() => this.changed());
  readonly reportRead = new LatestRead(() => this.changed());
  readonly overviewRead = new LatestRead(() => this.changed());
  readonly exportRead = new LatestRead(() => this.changed());
  private readonly accessRead = new LatestRead();

  /** After a lost right nothing loads until the user asks for it. */
  private blocked = false;
  /** The questions that were loaded last, so that each is asked once. */
  private reportKey = '';
  private overviewKey = '';
  /**
   * JSON of the state last handed to onStateChange, kept so that an unchanged state isn't handed
   * over twice.
   */
  private told = '';
  private stopListening?: () => void;
  private stopChecking?: () => void;

  constructor(
    private readonly repository: FinanceRepository,
    private readonly initial: Partial<FinanceReportViewState> = {},
    private readonly onStateChange: (state: FinanceReportViewState) => void = () => {},
  ) {
    super();
    // Everything that isn't a filter is peeled off by name, because the remainder is spread into
    // the filters and from there into the requests. A new field of the view state that isn't a
    // filter must be taken out here too. selectedHall is set aside until loadHalls can look it up
    // in the list.
    const { scope = 'mine', page = 1, selectedHall: _, ...rest } = initial;
    const { openMember = '', explained = false, peopleTop, ...filters } = rest;
    this.scope = scope;
    this.openMember = openMember;
    this.explained = explained;
    this.peopleTop = peopleTop;
    // Pages count from 1, so a stored 0 becomes 1. Too high a page isn't caught here, as the last
    // page is unknown before the first answer.
    this.page = Math.max(1, page);
    this.filters = { ...startingFilters(), ...filters };
  }

  override didMount(): void {
    this.stopListening = subscribeHallGroupChanges((groupNo, sections) => {
      // Changes to halls that aren't listed, or to other sections, don't affect what is on screen.
      if (!sections.includes('permissions') || !this.halls.some((hall) => hall.group_no === groupNo)) return;
      // A newer change replaces the check that is still going on, so that two don't run side by
      // side.
      this.stopChecking?.();
      this.stopChecking = untilKnown(this.checkAccess);
    });
    void this.loadHalls();
  }

  override didUnMount(): void {
    // Listening ends before the reads are dropped; otherwise a signal could start a new check
    // after the clean-up.
    this.stopListening?.();
    this.stopChecking?.();
    for (const read of [this.hallsRead, this.reportRead, this.overviewRead, this.exportRead, this.accessRead])
      read.drop();
  }

  /** With one hall the overview shows that hall's own report. */
  get shownOverview(): FinanceReport | undefined {
    // loadOverview returns early for a single hall, because its question would equal the hall's
    // own report. Loading follows the same switch in isOverviewLoading.
    return this.halls.length === 1 ? this.report : this.overview;
  }

  get isOverviewLoading(): boolean {
    return this.halls.length === 1 ? this.reportRead.loading : this.overviewRead.loading;
  }

  hallName(groupNo: string): string {
    // An empty name falls back to the number as well, not just a hall that isn't listed.
    return this.halls.find((hall) => hall.group_no === groupNo)?.name || groupNo;
  }

  readonly loadHalls = async () => {
    await this.hallsRead.run(
      () => listHalls(this.repository, this.scope, TOO_MANY_HALLS),
      (halls) => {
        // Whoever comes back finds the same page and person.
        this.invalidate({ keepPlace: true });
        this.halls = halls;
        // The hall given at construction wins if it is in the list, then the first hall. An empty
        // list leaves ''. With halls g1 and g2 and a stored g3, g1 is chosen.
        const wanted = halls.find((hall) => hall.group_no === this.initial.selectedHall);
        this.hall = (wanted ?? halls[0])?.group_no ?? '';
      },
      financeReportErrorText,
    );
    // Still loading here means that a later call has taken over, and that call will go on to
    // loadChanged itself.
    if (!this.hallsRead.loading) this.loadChanged();
  };

  selectScope(scope: DataScope): void {
    if (scope === this.scope) return;
    this.invalidate();
    this.blocked = false;
    this.notice = '';
    // With the hall emptied, nothing can be asked for the old hall under the new scope. The scope
    // has to be set before loadHalls, which reads it for its request.
    this.forgetHalls();
    this.scope = scope;
    void this.loadHalls();
  }

  selectHall(groupNo: string): void {
    if (groupNo === this.hall) return;
    // The overview covers the whole list of halls, so another choice among them leaves it valid.
    this.invalidate({ keepOverview: true });
    this.hall = groupNo;
    this.loadChanged();
  }

  change(filters: Partial<FinanceFilters>): void {
    const next = { ...this.filters, ...filters };
    // The spread keeps the key order of the old filters, so equal values give equal text. Cycles
    // are compared in order: daily, monthly differs from monthly, daily and counts as a change.
    if (JSON.stringify(next) === JSON.stringify(this.filters)) return;
    this.invalidate();
    this.filters = next;
    this.loadChanged();
  }

  toggleCycle(cycle: SettlementCycle): void {
    // A new array is built instead of changing the old one, since change compares the two. From []
    // daily gives [daily], monthly then gives [daily, monthly], and daily again leaves [monthly].
    const { cycles } = this.filters;
    this.change({
      cycles: cycles.includes(cycle) ? cycles.filter((other) => other !== cycle) : [...cycles, cycle],
    });
  }

  /** "查询", and each other way to ask once more. */
  readonly query = () => {
    this.blocked = false;
    this.notice = '';
    // Clearing the stored keys is what lets loadChanged ask the very same question again.
    this.invalidate();
    this.loadChanged();
  };

  readonly reset = () => {
    // The comparison days are left out on purpose of the list: they keep their values, and alone
    // they don't make the filters count as changed.
    const { startDate, endDate, cycles, granularity, comparison } = startingFilters();
    const start = { startDate, endDate, cycles, granularity, comparison };
    const current = Object.keys(start).map((key) => this.filters[key as keyof FinanceFilters]);
    // change would return early on equal filters, so a reset that alters nothing goes through
    // query to ask afresh.
    if (JSON.stringify(current) === JSON.stringify(Object.values(start))) this.query();
    else this.change(start);
  };

  goTo(page: number): void {
    const { report } = this;
    // The page moves only when its answer arrives, so a second click during the reading is ignored
    // here instead of skipping a page.
    if (!report || this.reportRead.loading || page === this.page) return;
    // With 45 members at 20 a page the last page is 3, and goTo(4) does nothing.
    if (page < 1 || page > lastPageOf(report)) return;
    this.openMember = '';
    // The snapshot ties the new page to the data of the page on show, and makes loadReport leave
    // that page standing while it reads.
    void this.loadReport(page, report.snapshot);
  }

  toggleMember(key: string): void {
    this.openMember = this.openMember === key ? '' : key;
    this.changed();
  }

  toggleExplained(): void {
    this.explained = !this.explained;
    this.changed();
  }

  /** Called when the page is left for something that leads back to it. */
  keepPlace(peopleTop: number): void {
    this.peopleTop = peopleTop;
    this.changed();
  }

  takePlace(): number | undefined {
    const { peopleTop } = this;
    // The position is handed out once. Nobody is notified here; the emptied value goes out with
    // the next call of changed.
    this.peopleTop = undefined;
    return peopleTop;
  }

  /** The file holds what is shown: it is made of the same snapshot. */
  readonly export = async () => {
    const { report } = this;
    if (!report || this.exportRead.loading) return;
    this.reportRead.error = '';
    // The current filters and hall are still those of the report, because changing either drops
    // it.
    const query = this.queryFor([this.hall], 1, report.snapshot);
    // The report's end date is exclusive, while the file name gives the last day included: an end
    // of 2026-03-08 is written as 2026-03-07.
    const lastDay = addShanghaiDays(report.end_date, -1);
    const status = await this.read(
      this.exportRead,
      () => this.repository.exportBenefitFinanceReport(query),
      (file) => saveBlob(file, `人民币福利报表-${report.start_date}-${lastDay}.xlsx`),
    );
    // No status means that the file was saved or the export was dropped, and neither leaves an
    // error to show.
    if (status === undefined) return;
    // The failure is shown where report errors stand. It must be copied before failReport, which
    // takes its message from there.
    this.reportRead.error = this.exportRead.error;
    this.failReport(status);
  };

  /** Asks for whatever isn't the question that was asked last. */
  private loadChanged(): void {
    if (!this.blocked && !this.hallsRead.loading && this.hall) {
      // The key is built for page 1 without a snapshot, so turning pages doesn't count as a new
      // question.
      const reportKey = JSON.stringify(this.queryFor([this.hall], 1));
      if (reportKey !== this.reportKey) {
        // Stored before the answer is known: a question that fails isn't repeated until invalidate
        // clears the key.
        this.reportKey = reportKey;
        void this.loadReport(this.page);
      }
      // The '' for other scopes stops the overview here, before any request.
      const overviewKey = this.scope === 'all' ? JSON.stringify(this.queryFor(this.allHalls(), 1)) : '';
      if (overviewKey && overviewKey !== this.overviewKey) {
        this.overviewKey = overviewKey;
        void this.loadOverview();
      }
    }
    this.changed();
  }

  private async loadReport(page: number, snapshot?: string): Promise<void> {
    // Filters that don't pass the check end as an error text, without a request.
    const fault = this.faultIn([this.hall]);
    if (fault) {
      this.reportRead.error = fault;
      this.changed();
      return;
    }
    // Without a snapshot this is a new question and the old figures go at once. With one it is
    // another page of the same report, which stays until its answer comes.
    if (!snapshot) this.report = undefined;
    const status = await this.read(
      this.reportRead,
      () => this.repository.getBenefitFinanceReport(this.queryFor([this.hall], page, snapshot)),
      (report) => {
        this.report = report;
        // The page is taken from the answer, not from the request, so it agrees with the rows
        // shown.
        this.page = report.pagination.page;
        this.notice = '';
      },
    );
    if (status !== undefined) this.failReport(status);
  }

  private async loadOverview(): Promise<void> {
    // The key was stored all the same, so this early return isn't reached again for the same
    // question.
    if (this.halls.length < 2) return;
    const fault = this.faultIn(this.allHalls());
    this.overview = undefined;
    if (fault) {
      this.overviewRead.error = fault;
      this.changed();
      return;
    }
    const status = await this.read(
      this.overviewRead,
      () => this.repository.getBenefitFinanceReport(this.queryFor(this.allHalls(), 1)),
      (overview) => {
        this.overview = overview;
      },
    );
    // Other failures, a 409 included, stay as the overview's own error and leave the chosen hall's
    // report alone.
    if (status !== undefined && isAccessLoss(status)) this.loseAccess(this.overviewRead.error);
  }

  /** The status of the failure, if this reading was still wanted when it failed. */
  private async read<Answer>(
    read: LatestRead,
    ask: () => Promise<Answer>,
    take: (answer: Answer) => void,
  ): Promise<number | undefined> {
    // Filled in by the failure callback alone, so undefined stands for success as well as for a
    // reading that was dropped.
    let status: number | undefined;
    await read.run(ask, take, (failure) => {
      status = HallApiError.from(failure).status;
      return financeReportErrorText(failure);
    });
    return status;
  }

  private failReport(status: number): void {
    // The message is read as an argument, before invalidate inside loseAccess blanks it.
    if (isAccessLoss(status)) this.loseAccess(this.reportRead.error);
    if (status !== 409) return;
    // Never replaced by a newer one in silence: the user asks for it.
    this.dropReport(this.reportRead.error);
    // The next snapshot may be divided differently, so it starts at page 1. reportKey keeps its
    // value, and only clearing it, as query does, gets the question asked again.
    this.page = 1;
    this.changed();
  }

  /** People come and go all evening. Only a hall that is gone from the list takes its money off the screen. */
  private readonly checkAccess = async () => {
    // Tells untilKnown whether the check was settled. It is false when the failure leaves the
    // outcome open.
    let isKnown = true;
    await this.accessRead.refresh(
      () => listHalls(this.repository, this.scope, TOO_MANY_HALLS),
      (halls) => {
        const listed = new Set(halls.map((hall) => hall.group_no));
        // Additions are ignored: with g1 and g2 on screen, a list of g1, g2, g3 changes nothing,
        // while g2, g3 lacks g1 and clears the figures.
        if (!this.halls.every((hall) => listed.has(hall.group_no)))
          this.loseAccess('权限已变更，已清除当前人民币统计并重新验证可访问厅。');
      },
      (failure) => {
        const message = financeReportErrorText(failure);
        const error = HallApiError.from(failure);
        isKnown = !error.isOutcomeOpen;
        if (isAccessLoss(error.status)) this.loseAccess(message);
        return message;
      },
    );
    return isKnown;
  };

  private loseAccess(message: string): void {
    this.invalidate();
    this.forgetHalls();
    this.notice = message;
    // Must be set before the halls arrive, because loadHalls ends in loadChanged, which would
    // otherwise ask for a report straight away.
    this.blocked = true;
    void this.loadHalls();
  }

  private forgetHalls(): void {
    // A check begun for the old list would compare its answer with the halls of the next one,
    // perhaps of another scope.
    this.accessRead.drop();
    this.halls = [];
    this.hall = '';
  }

  private dropReport(error = '', openMember = ''): void {
    this.reportRead.drop();
    this.exportRead.drop();
    // Set after the drop, with a text that callers passed in by value, so a message can outlive
    // the report it belonged to.
    this.reportRead.error = error;
    this.report = undefined;
    this.openMember = openMember;
  }

  /**
   * By default everything goes. keepPlace saves the page, open member and scroll position for a
   * return to the report; keepOverview saves the answer across the halls.
   */
  private invalidate({ keepPlace = false, keepOverview = false } = {}): void {
    this.dropReport('', keepPlace ? this.openMember : '');
    this.reportKey = '';
    if (!keepPlace) {
      this.page = 1;
      this.peopleTop = undefined;
    }
    if (keepOverview) return;
    this.overviewRead.drop();
    this.overviewRead.error = '';
    this.overviewKey = '';
    this.overview = undefined;
  }

  private allHalls(): string[] {
    return this.halls.map((hall) => hall.group_no);
  }

  private faultIn(groupNos: string[]): string {
    const { startDate, endDate, comparison, compareStartDate, compareEndDate } = this.filters;
    // '' stands for no fault. The comparison days are checked only when they are going to be sent.
    const fault = validateFinanceQuery(startDate, endDate, groupNos);
    if (fault || comparison !== 'custom') return fault;
    // The halls were judged by the first call, so a fixed list of one is passed and the days are
    // what matters.
    return validateFinanceQuery(compareStartDate, compareEndDate, ['one']);
  }

  private queryFor(groupNos: string[], page: number, snapshot?: string): FinanceReportQuery {
    // Fields that need a condition are taken out first; spreading false or undefined adds nothing.
    // No chosen cycles therefore means no cycles field, and the comparison days go along only with
    // custom.
    const { cycles, comparison, compareStartDate, compareEndDate, ...rest } = this.filters;
    return {
      ...rest,
      groupNos,
      scope: this.scope,
      page,
      limit: LIMIT,
      ...(cycles.length > 0 && { cycles }),
      ...(comparison !== 'none' && { comparison }),
      ...(comparison === 'custom' && { compareStartDate, compareEndDate }),
      ...(snapshot && { snapshot }),
    };
  }

  private changed(): void {
    const { filters, scope, hall: selectedHall, page, openMember, explained, peopleTop } = this;
    // The hall goes out as selectedHall, the name under which the constructor takes it back.
    const state = { ...filters, scope, selectedHall, page, openMember, explained, peopleTop };
    const told = JSON.stringify(state);
    // Progress of a reading changes none of these fields, so it reaches the listeners without a
    // call of onStateChange.
    if (told !== this.told) {
      this.told = told;
      this.onStateChange(state);
    }
    this.notifyListener();
  }
}
